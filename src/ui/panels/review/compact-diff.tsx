import styles from "./file-block.module.css";
import { WhenNear } from "./when-near.tsx";

export const diffLinePx = 18;
const linesPerChunk = 60;
/** Longer lines, such as minified code, are cut; the diff editor shows the rest. */
const maxLineLength = 1_000;

const lineLooks: Partial<Record<string, string>> = {
  "+": styles.added,
  "-": styles.removed,
  "\\": styles.meta,
};

/** The lines of a hunk. They wrap, so that nothing is accepted that lay out of sight. */
export function CompactDiff({ lines }: { readonly lines: readonly string[] }) {
  const starts = Array.from({ length: Math.ceil(lines.length / linesPerChunk) }, (_, n) => n * linesPerChunk);
  return (
    <div className={styles.lines} dir="ltr">
      {starts.map((start) => {
        const chunk = lines.slice(start, start + linesPerChunk);
        return (
          <WhenNear key={start} estimatedHeight={chunk.length * diffLinePx} isEager={start === 0}>
            <Lines lines={chunk} />
          </WhenNear>
        );
      })}
    </div>
  );
}

function Lines({ lines }: { readonly lines: readonly string[] }) {
  return lines.map((line, index) => (
    // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a hunk stay where they are
    <div key={index} className={lineLooks[line.charAt(0)] ?? styles.context}>
      {line.length > maxLineLength ? `${line.slice(0, maxLineLength)}…` : line || " "}
    </div>
  ));
}
