/** A path as a checker or an editing tool spells it, relative to the folder and with "/". */
export function projectRelativePath(file: string, folder: string): string {
  const path = file.trim().replaceAll("\\", "/");
  const root = `${folder.trim().replaceAll("\\", "/").replace(/\/+$/, "")}/`;
  // A drive letter means Windows, where names are case-insensitive.
  const fold = (text: string) => (/^[a-z]:/i.test(root) ? text.toLowerCase() : text);
  const rest = fold(path).startsWith(fold(root)) ? path.slice(root.length) : path;
  return rest.replace(/^(?:\.?\/)+/, "");
}
