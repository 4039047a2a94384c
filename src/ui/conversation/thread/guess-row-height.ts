import type { ThreadRow } from "./thread-rows.ts";

const lineHeight = 22;
const charactersPerLine = 95;

/** Until a row has been on the page, so that the scroll bar tells roughly where one is. */
export function guessRowHeight(row: ThreadRow): number {
  if (row.kind === "turn-end") return row.images.length > 0 ? 260 : 56;
  if (row.kind !== "item") return 30;
  const { item } = row;
  switch (item.kind) {
    case "user":
      return 60 + linesOf(item.text) * lineHeight;
    case "assistant":
      return item.text.trim() === "" ? 0 : 40 + linesOf(item.text) * lineHeight;
    case "notice":
      return item.tone === "info" ? 40 : 80;
    default:
      return 30;
  }
}

/** Looks at the length alone: every row is guessed before the first one is shown. */
const linesOf = (text: string) => Math.ceil(text.length / charactersPerLine) + 1;
