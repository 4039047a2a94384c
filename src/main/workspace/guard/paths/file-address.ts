/** What stands before the path in "file:///a", "file://localhost/a" and "file:/a". */
const beginning = /^file:(?:\/\/(?:localhost)?)?(?=\/)/i;

/** The path in an address of a file; undefined for every other text. */
export const pathInAddress = (address: string): string | undefined =>
  beginning.test(address) ? decoded(address.replace(beginning, "")) : undefined;

export function decoded(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    // Not everything with a "%" in it is encoded.
    return text;
  }
}
