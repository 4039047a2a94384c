/** Chromium 150's time for "insertText" grows with the square of the lines: 3,000 take half a minute. */
const mostTypedLines = 100;

/**
 * Puts a text into the field as if it were typed, so that undo takes it back. Returns false when the field
 * can't take the focus, because it is hidden or switched off.
 */
export function typeInto(field: HTMLTextAreaElement, start: number, end: number, text: string): boolean {
  field.focus();
  if (document.activeElement !== field) return false;
  field.setSelectionRange(start, end);
  if (text.split("\n").length <= mostTypedLines) return document.execCommand("insertText", false, text);
  const escaped = text.replaceAll("&", "&amp;").replaceAll("<", "&lt;");
  return document.execCommand("insertHTML", false, escaped);
}
