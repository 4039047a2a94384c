import styles from "./code-block.module.css";

const linesPerPiece = 100;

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
