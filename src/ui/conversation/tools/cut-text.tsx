/*
 * Shortens a text to a number of lines and characters, and leaves drawing it to the caller's
 * `children` function.
 */
import { type ReactNode, useState } from "react";
import { Button } from "../../base/controls/button.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./cut-text.module.css";

export interface CutTextProps {
  readonly text: string;
  readonly maxLines: number;
  readonly maxCharacters?: number;
  readonly children: (shown: string) => ReactNode;
}

/** Shows the start of a long text, says how much follows, and shows that too when asked. */
export function CutText({
  text,
  maxLines,
  maxCharacters = Number.POSITIVE_INFINITY,
  children,
}: CutTextProps) {
  const { t } = useLocale();
  const [isWhole, setIsWhole] = useState(false);
  const start = text.slice(0, maxCharacters).split("\n").slice(0, maxLines).join("\n");
  if (isWhole || start.length === text.length) return children(text);
  // Counts the lines not yet begun. Cutting `a\nb\nc\nd` after 2 lines gives 2. A cut inside a
  // line leaves a rest that is no new line, hence the minus 1; if that makes 0, the button shows
  // "…".
  const count = text.slice(start.length + 1).split("\n").length - (text[start.length] === "\n" ? 0 : 1);
  return (
    <>
      {children(start)}
      <Button look="link" className={styles.more} aria-expanded={false} onClick={() => setIsWhole(true)}>
        {count > 0 ? t("core.git.moreLines", { count }) : "…"}
      </Button>
    </>
  );
}
