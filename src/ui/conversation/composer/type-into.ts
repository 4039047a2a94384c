/**
 * Puts a text into the field as if it were typed, so that undo takes it back; the caret then stands behind it.
 * Returns false when the field can't take the focus, because it is hidden or switched off.
 */
export function typeInto(field: HTMLTextAreaElement, start: number, end: number, text: string): boolean {
  field.focus();
  if (document.activeElement !== field) return false;
  field.setSelectionRange(start, end);
  return document.execCommand("insertText", false, text);
}
