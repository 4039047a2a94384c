/** A title that begins with a file's path shows only the path's last part, and what follows. */
export function shortenPathTitle(title: string): string {
  if (!/^\s*(~|\/|\$HOME)/.test(title)) return title;
  const start = title.trimStart();
  // A folder keeps the slash at its end.
  const path = /^\S*?(?=\/*(\s|$))/.exec(start)?.[0] ?? "";
  const name = path.slice(path.lastIndexOf("/") + 1);
  const isNested = path.split("/").filter(Boolean).length > 1;
  if (!isNested || name === "") return title;
  return (name + start.slice(path.length)).trim();
}
