import { memo } from "react";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./code-block.module.css";
import { CodeText } from "./code-text.tsx";
import { CopyButton } from "./copy-button.tsx";

const linesPerPiece = 100;

export interface CodeBlockProps {
  readonly text: string;
  /** Empty when the block names none. */
  readonly language: string;
}

export const CodeBlock = memo(function CodeBlock({ text, language }: CodeBlockProps) {
  const { t } = useLocale();
  return (
    <div className={styles.block}>
      <div className={styles.head}>
        <span>{language || t("panel.thread.codeFallback")}</span>
        <CopyButton getText={() => text} />
      </div>
      <pre className={styles.code} dir="ltr">
        {language === "" ? <CodeText text={text} /> : <LongCode text={text} />}
      </pre>
    </div>
  );
});

/** Long code is laid out in pieces: while it grows, only its last piece is. */
export function LongCode({ text }: { readonly text: string }) {
  const lines = text.split("\n");
  if (lines.length <= linesPerPiece) return <code>{text}</code>;
  const pieces = [];
  for (let start = 0; start < lines.length; start += linesPerPiece) {
    pieces.push(
      <span key={start} className={styles.piece}>
        {lines.slice(start, start + linesPerPiece).join("\n")}
      </span>,
    );
  }
  return <code>{pieces}</code>;
}
