/** Returns whether the text was copied; callers show their own notice. */
export async function copyToClipboard(text: string): Promise<boolean> {
  // A missing `navigator.clipboard`, as on an insecure page, throws here too and leads to the
  // fallback.
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copyThroughField(text);
  }
}

function copyThroughField(text: string): boolean {
  const field = document.createElement("textarea");
  // Noted before the selection below, which can move the focus.
  const focused = document.activeElement;
  field.value = text;
  field.readOnly = true;
  field.style.cssText = "position: fixed; opacity: 0; pointer-events: none";
  document.body.append(field);
  // The copy command takes the current selection, so the field must be in the document and
  // selected first.
  field.select();
  try {
    return document.execCommand("copy");
  } catch {
    return false;
  } finally {
    field.remove();
    if (focused instanceof HTMLElement) focused.focus();
  }
}
