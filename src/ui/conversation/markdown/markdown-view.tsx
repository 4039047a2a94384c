import { memo, type ReactNode } from "react";
import { CodeBlock } from "./code-block.tsx";
import { KeepSelection } from "./keep-selection.tsx";
import styles from "./markdown-view.module.css";
import { type MarkdownBlock, splitMarkdown } from "./split-markdown.ts";
import { ContinuedList, MoreRows, TextBlock } from "./text-block.tsx";

/** An answer or a plan of an agent. Raw markup in it stays text. */
export const MarkdownView = memo(function MarkdownView({ text }: { readonly text: string }) {
  return (
    <div className={styles.markdown} dir="ltr">
      <KeepSelection>{drawBlocks(splitMarkdown(text))}</KeepSelection>
    </div>
  );
});

function drawBlocks(blocks: readonly MarkdownBlock[]): readonly ReactNode[] {
  const drawn: ReactNode[] = [];
  let rows: ReactNode[] = [];
  // From the end, as a table holds the rows that follow it. Blocks are only ever added there, so that their
  // places can be their keys.
  for (const [index, block] of [...blocks.entries()].reverse()) {
    if (block.kind === "rows") {
      rows.unshift(<TextBlock key={index} text={block.text} only="rows" />);
      continue;
    }
    drawn.unshift(<Block key={index} block={block} rows={rows.length > 0 ? rows : null} />);
    rows = [];
  }
  return drawn;
}

function Block({ block, rows }: { readonly block: MarkdownBlock; readonly rows: ReactNode }) {
  switch (block.kind) {
    case "code":
      return <CodeBlock text={block.text} language={block.language} />;
    case "notes":
      return <TextBlock text={block.text} only="notes" />;
    case "items":
      return (
        <ContinuedList value={block.start}>
          <TextBlock text={block.text} />
        </ContinuedList>
      );
    default:
      return (
        <MoreRows value={rows}>
          <TextBlock text={block.text} />
        </MoreRows>
      );
  }
}
