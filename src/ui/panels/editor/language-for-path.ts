/**
 * Finds a file's language from its name alone. The table is written by language for easy editing
 * and turned round once, at import, into a map by extension.
 */
const extensionsByLanguage = {
  typescript: "ts tsx mts cts",
  javascript: "js jsx mjs cjs",
  json: "json jsonc",
  markdown: "md mdx",
  css: "css",
  scss: "scss",
  less: "less",
  html: "html htm vue svelte",
  xml: "xml svg",
  yaml: "yml yaml",
  python: "py",
  ruby: "rb",
  go: "go",
  rust: "rs",
  java: "java",
  kotlin: "kt",
  swift: "swift",
  php: "php",
  c: "c h",
  cpp: "cpp hpp",
  csharp: "cs",
  shell: "sh bash zsh",
  sql: "sql",
  graphql: "prisma graphql",
  ini: "toml ini env",
  dockerfile: "dockerfile",
};

/**
 * An extension listed twice would go to the later language. A map, unlike a plain object, has no
 * inherited "constructor" to find.
 */
const languageByExtension = new Map(
  Object.entries(extensionsByLanguage).flatMap(([language, extensions]) =>
    extensions.split(" ").map((extension) => [extension, language] as const),
  ),
);

/** A name without a dot counts as its own extension, as "Dockerfile" does. */
export function languageForPath(path: string): string {
  const name = path.slice(path.lastIndexOf("/") + 1).toLowerCase();
  // Comes first because ".env.production" would otherwise have the extension "production".
  if (name.startsWith(".env")) return "ini";
  return languageByExtension.get(name.slice(name.lastIndexOf(".") + 1)) ?? "plaintext";
}
