/** Such as "main.ts:12", which looks like an address with a scheme. */
const fileAndLine = /^[\w-][\w.-]*\.[a-z]\w*:\d+(?:[:-]\d+)?$/i;
/** Such as "example.com:8080", which looks like a file and a line. */
const hostAndPort = /^(?:[\w.-]+\.(?:com|net|org|io|dev|app)|\d+(?:\.\d+){3}):\d+(?:\/|$)/i;

/** The address that a link of an answer may have; empty when it may have none. */
export function linkUrlPolicy(address: string): string {
  const trimmed = address.trim();
  if (/^(?:https?:|mailto:|file:|#)/i.test(trimmed)) return trimmed;
  const path = decodePath(trimmed);
  const isOther = /^[a-z][a-z\d+.-]*:/i.test(path) && !fileAndLine.test(path);
  return isOther || hostAndPort.test(path) ? "" : path;
}

/** The Markdown parser percent-encodes blanks and non-ASCII letters, under which no file would be found. */
function decodePath(path: string): string {
  try {
    return decodeURI(path);
  } catch {
    return path;
  }
}

/**
 * A picture whose address holds the picture itself. An SVG is not drawn: a few hundred bytes of it, which
 * use each other many times over, would block the window for good.
 */
export const isInlinedPicture = (address: string): boolean =>
  /^data:image\/(?:png|jpeg|gif|webp|avif|bmp)[;,]/i.test(address.trim());
