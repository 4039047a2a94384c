/** Files in which a definition and its uses can be found. */
const navigableExtensions = new Set(["ts", "tsx", "mts", "cts", "js", "jsx", "mjs", "cjs"]);

export function isCodeNavigable(path: string | undefined): boolean {
  const name = path?.replaceAll("\\", "/").split("/").at(-1)?.toLowerCase() ?? "";
  const dot = name.lastIndexOf(".");
  return dot > 0 && navigableExtensions.has(name.slice(dot + 1));
}

/** The path as the project knows it; undefined for one outside of the project. */
export function pathInsideRoot(path: string, root: string): string | undefined {
  const folder = root.replace(/\/+$/, "");
  const clean = path.replace(/\/+/g, "/");
  if (!root || !clean.startsWith(`${folder}/`)) return undefined;
  const inside = clean.slice(folder.length + 1);
  return inside === "" || inside.split("/").includes("..") ? undefined : inside;
}
