import { existsSync, linkSync, mkdirSync, readdirSync, renameSync } from "node:fs";
import { dirname, join } from "node:path";
import { build, type Plugin } from "vite";
import editorPackage from "../node_modules/monaco-editor/package.json" with { type: "json" };

const script = "/editor/editor.js";

/**
 * The code editor is larger than everything else in the pages together and changes only with its
 * package. So each version of it is built once, and joined to the pages as their folder "editor".
 */
export function editorPlugin(builds: string): Plugin {
  const folder = join(builds, `editor-${editorPackage.version}`);
  const module = "\0editor";
  return {
    name: "editor",
    enforce: "pre",
    applyToEnvironment: (environment) => environment.name === "client",
    resolveId(id) {
      if (id === "monaco-editor") return module;
      return id === script ? { id, external: true } : undefined;
    },
    async load(id) {
      if (id !== module) return;
      if (!existsSync(folder)) await buildEditor(folder);
      return `import ${JSON.stringify(join(folder, "editor.css"))}; export * from "${script}";`;
    },
    writeBundle({ dir = "" }, bundle) {
      const isUsed = Object.values(bundle).some(
        (file) => file.type === "chunk" && file.imports.includes(script),
      );
      if (isUsed) linkFolder(folder, join(dir, "editor"));
    },
  };
}

async function buildEditor(folder: string): Promise<void> {
  const unfinished = `${folder}.${process.pid}`;
  await build({
    configFile: false,
    logLevel: "error",
    base: "./",
    build: {
      outDir: unfinished,
      emptyOutDir: true,
      target: "chrome120",
      assetsInlineLimit: 0,
      cssCodeSplit: false,
      reportCompressedSize: false,
      rolldownOptions: {
        input: { editor: "monaco-editor" },
        preserveEntrySignatures: "strict",
        output: {
          entryFileNames: "[name].js",
          assetFileNames: ({ names }) => (names[0]?.endsWith(".css") ? "editor.css" : "[name][extname]"),
        },
      },
    },
  });
  if (!existsSync(folder)) renameSync(unfinished, folder);
}

function linkFolder(from: string, to: string): void {
  for (const entry of readdirSync(from, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const path = join(entry.parentPath, entry.name);
    const target = join(to, path.slice(from.length));
    mkdirSync(dirname(target), { recursive: true });
    linkSync(path, target);
  }
}
