/** Puts a dictated text in place of a selection, with blanks to the words beside it. */
export function insertAtCaret(text: string, start: number, end: number, insertion: string) {
  const before = text.slice(0, start);
  const after = text.slice(end);
  const lead = /\S$/.test(before) ? " " : "";
  const padded = `${lead}${insertion}${/^\S/.test(after) ? " " : ""}`;
  return { text: before + padded + after, padded, caret: start + lead.length + insertion.length };
}
