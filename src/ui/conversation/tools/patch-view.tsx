/*
 * Shows the text of a patch line by line, each styled by what it starts with. The text is cut to a
 * number of lines first, and only the part that CutText hands back is split and sorted into kinds.
 */
import { joinClasses } from "../../base/join-classes.ts";
import { CutText } from "./cut-text.tsx";
import styles from "./patch-view.module.css";
import { showWithoutGaps } from "./show-hidden-characters.ts";

const maxLines = 400;

export interface PatchViewProps {
  readonly text: string;
  readonly root?: string | undefined;
}

export function PatchView({ text, root }: PatchViewProps) {
  return (
    <div className={joinClasses("selectable", styles.patch)} dir="ltr">
      <CutText text={text} maxLines={maxLines}>
        {(shown) => (
          <div className={styles.lines}>
            {shown.split("\n").map((line, index) => {
              // The kind doubles as the name of a CSS class, so each value of lineKind needs its
              // match in the style sheet.
              const kind = lineKind(line);
              // Only header lines lose the root; changed lines keep their content, even if it
              // holds that path.
              const shownLine = kind === "meta" && root ? line.replace(`${root}/`, "") : line;
              return (
                // biome-ignore lint/suspicious/noArrayIndexKey: the lines of a patch stay where they are
                <div key={index} className={styles[kind]}>
                  {showWithoutGaps(shownLine) || " "}
                </div>
              );
            })}
          </div>
        )}
      </CutText>
    </div>
  );
}

function lineKind(line: string): "meta" | "hunk" | "added" | "removed" | "context" {
  if (line.startsWith("***")) return "meta";
  if (line.startsWith("@@")) return "hunk";
  if (line.startsWith("+")) return "added";
  return line.startsWith("-") ? "removed" : "context";
}
