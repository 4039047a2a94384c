/** The address that a link of an answer may have; empty when it may have none. */
export function linkUrlPolicy(address: string): string {
  const trimmed = address.trim();
  if (/^(?:https?:|mailto:|file:|#)/i.test(trimmed)) return trimmed;
  const path = decodePath(trimmed);
  return /^[a-z][a-z\d+.-]*:/i.test(path) ? "" : path;
}

/** The Markdown parser percent-encodes blanks and non-ASCII letters, under which no file would be found. */
function decodePath(path: string): string {
  try {
    return decodeURI(path);
  } catch {
    return path;
  }
}

/** A picture that came with the text itself. Nothing is ever loaded to show one. */
export const isInlinedPicture = (address: string): boolean =>
  /^data:image\/(?:png|jpeg|gif|webp|avif|bmp|svg\+xml)[;,]/i.test(address.trim());
