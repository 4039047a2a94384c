/** Chromium 150's time for this grows with the square of the lines: 3,000 take half a minute. */
const mostTypedLines = 100;

/**
 * Puts a text into the field as if it were typed, so that undo takes it back, unless it is long; the caret then
 * stands behind it. Returns false when the field can't take the focus, because it is hidden or switched off.
 */
export function typeInto(field: HTMLTextAreaElement, start: number, end: number, text: string): boolean {
  field.focus();
  if (document.activeElement !== field) return false;
  if (text.split("\n").length > mostTypedLines) {
    field.setRangeText(text, start, end, "end");
    field.dispatchEvent(new InputEvent("input", { bubbles: true, inputType: "insertText" }));
    return true;
  }
  field.setSelectionRange(start, end);
  return document.execCommand("insertText", false, text);
}
