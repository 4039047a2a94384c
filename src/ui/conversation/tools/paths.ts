/** The last part of a path, on any system. */
export const baseName = (path: string): string => path.slice(lastSeparator(path) + 1) || path;

/**
 * Gives -1 without a separator, so baseName then slices from 0 and keeps the whole name.
 */
const lastSeparator = (path: string) => Math.max(path.lastIndexOf("/"), path.lastIndexOf("\\"));

export function pathsRelativeTo(root: string | undefined, paths: readonly string[]): readonly string[] {
  if (!root) return paths;
  // The closing slash keeps /app from matching /app2/x, which stays whole.
  const prefix = root.endsWith("/") ? root : `${root}/`;
  return paths.map((path) =>
    path === root ? "." : path.startsWith(prefix) ? path.slice(prefix.length) : path,
  );
}

export const isImagePath = (path: string): boolean => /\.(png|jpe?g|gif|webp|svg|bmp|avif)$/i.test(path);
