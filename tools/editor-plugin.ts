/*
 * Gives the pages a code editor that is built apart from them. An import of "monaco-editor"
 * resolves to a small module that loads the editor's styles and re-exports its script from a fixed
 * address. Loading that module builds the editor if its folder is missing. The development server
 * then serves the folder through a middleware, while a finished bundle gets its files as hard
 * links.
 */
import { createHash } from "node:crypto";
import {
  createReadStream,
  existsSync,
  linkSync,
  mkdirSync,
  readdirSync,
  renameSync,
  statSync,
} from "node:fs";
import { dirname, join } from "node:path";
import { build, type Plugin } from "vite";
import editorPackage from "../node_modules/monaco-editor/package.json" with { type: "json" };

/**
 * This address has to agree with the middleware's "/editor", the output folder "editor" and the
 * file name that `buildEditor` gives its entry.
 */
const script = "/editor/editor.js";

/**
 * The editor with its workers as files of their own. Left to itself it starts its general worker from a
 * blob, which the pages' content policy refuses.
 */
const entry = `
import GeneralWorker from "monaco-editor/editor/editor.worker.js?worker";
import CssWorker from "monaco-editor/languages/features/css/css.worker.js?worker";
import HtmlWorker from "monaco-editor/languages/features/html/html.worker.js?worker";
import JsonWorker from "monaco-editor/languages/features/json/json.worker.js?worker";
import ScriptWorker from "monaco-editor/languages/features/typescript/ts.worker.js?worker";
import { MenuRegistry } from "monaco-editor/platform/actions/common/actions.js";
export * from "monaco-editor";

const workers = {
  json: JsonWorker,
  css: CssWorker,
  scss: CssWorker,
  less: CssWorker,
  html: HtmlWorker,
  handlebars: HtmlWorker,
  razor: HtmlWorker,
  typescript: ScriptWorker,
  javascript: ScriptWorker,
};
globalThis.MonacoEnvironment = { getWorker: (_, label) => new (workers[label] ?? GeneralWorker)({ name: label }) };

// Pages may not read the clipboard, so this entry of the context menu would do nothing. The keys work.
const getMenuItems = MenuRegistry.getMenuItems.bind(MenuRegistry);
MenuRegistry.getMenuItems = (menu) =>
  getMenuItems(menu).filter(({ command }) => command?.id !== "editor.action.clipboardPasteAction");
`;
/**
 * Only an id: the plugin in `buildEditor` answers it with the text of `entry`, so no file is read
 * from this path.
 */
const entryId = join(import.meta.dirname, "editor-entry.js");

/**
 * The code editor is larger than everything else in the pages together and changes only with its
 * package. So each version of it is built once, and joined to the pages as their folder "editor".
 */
export function editorPlugin(builds: string): Plugin {
  const folder = editorFolder(builds);
  // The leading null character is the bundler's convention for modules that are no files, and
  // keeps other plugins from treating it as a path.
  const module = "\0editor";
  return {
    name: "editor",
    enforce: "pre",
    applyToEnvironment: (environment) => environment.name === "client",
    // Being a "pre" plugin, this is asked before Vite's own resolver, which would find the package
    // in node_modules. `external` leaves the script's import in the output for the browser to
    // load.
    resolveId(id) {
      if (id === "monaco-editor") return module;
      return id === script ? { id, external: true } : undefined;
    },
    async load(id) {
      // The development server looks at imports ahead of time; pages get the real file from the middleware below.
      if (id === script) return "";
      if (id !== module) return;
      // The folder gets its final name only when its build is complete, so its existence is enough
      // to check.
      if (!existsSync(folder)) await buildEditor(folder);
      return `import ${JSON.stringify(join(folder, "editor.css"))}; export * from "${script}";`;
    },
    configureServer({ middlewares }) {
      middlewares.use("/editor", ({ url = "" }, response, next) => {
        // The "/editor" prefix is already cut off here, so "/editor/editor.js?x=1" arrives as
        // "/editor.js?x=1". Parsing it drops the query; the host merely serves as the base that a
        // relative address needs.
        const file = join(folder, new URL(url, "http://editor").pathname);
        if (!statSync(file, { throwIfNoEntry: false })?.isFile()) return next();
        response.setHeader(
          "content-type",
          file.endsWith(".js") ? "text/javascript" : "application/octet-stream",
        );
        createReadStream(file).pipe(response);
      });
    },
    writeBundle({ dir = "" }, bundle) {
      // A bundle in which no chunk imports the editor doesn't get its files.
      const isUsed = Object.values(bundle).some(
        (file) => file.type === "chunk" && file.imports.includes(script),
      );
      if (isUsed) linkFolder(folder, join(dir, "editor"));
    },
  };
}

/**
 * A new package version or any edit to the text of `entry` gives another name, and with it a new
 * build.
 */
export function editorFolder(builds: string): string {
  const entryHash = createHash("sha1").update(entry).digest("hex").slice(0, 8);
  return join(builds, `editor-${editorPackage.version}-${entryHash}`);
}

/**
 * Builds into a folder of this process's own and renames it at the end, so others never see a
 * half-written editor. If another process was quicker, its folder stays in place.
 */
async function buildEditor(folder: string): Promise<void> {
  const unfinished = `${folder}.${process.pid}`;
  await build({
    configFile: false,
    logLevel: "error",
    base: "./",
    plugins: [
      {
        name: "editor-entry",
        resolveId: (id) => (id === entryId ? id : undefined),
        load: (id) => (id === entryId ? entry : undefined),
      },
    ],
    worker: { format: "es" },
    build: {
      outDir: unfinished,
      emptyOutDir: true,
      target: "chrome120",
      assetsInlineLimit: 0,
      cssCodeSplit: false,
      reportCompressedSize: false,
      rolldownOptions: {
        input: { editor: entryId },
        preserveEntrySignatures: "strict",
        output: {
          entryFileNames: "[name].js",
          // `load` imports the stylesheet as "editor.css", so it must have that name whatever its
          // source was called.
          assetFileNames: ({ names }) => (names[0]?.endsWith(".css") ? "editor.css" : "[name][extname]"),
        },
      },
    },
  });
  if (!existsSync(folder)) renameSync(unfinished, folder);
}

/**
 * Hard links spare copying a large editor for each build, but need both folders on one file
 * system. `linkSync` throws if the target exists, so `to` may not hold these files yet. Writing
 * into a linked file would also change the shared editor.
 */
function linkFolder(from: string, to: string): void {
  for (const entry of readdirSync(from, { recursive: true, withFileTypes: true })) {
    if (!entry.isFile()) continue;
    const path = join(entry.parentPath, entry.name);
    // With `from` as "/b/editor", the file "/b/editor/x/y.js" leaves "/x/y.js" to append to `to`.
    const target = join(to, path.slice(from.length));
    mkdirSync(dirname(target), { recursive: true });
    linkSync(path, target);
  }
}
