import { join, relative, sep } from "node:path";
import { defineConfig, type Plugin } from "vite";
import { editorPlugin } from "./tools/editor-plugin.ts";
import { externalPackages } from "./tools/external-packages.ts";

const root = import.meta.dirname;
const build = process.env.TAVRINO_BUILD ?? join(root, "build/by-hand");

/** The English texts are imported at once as well as by their language; building the editor takes a while. */
const checks = { ineffectiveDynamicImport: false, bundlerTimings: false };

/**
 * Splits the main program by layer. Parsing it as one file takes 5 MB at once, which the process often can't
 * give back. Layers import each other in one direction only, so their files do too.
 */
function layerOf(id: string): string | undefined {
  const path = relative(root, id).replaceAll(sep, "/");
  // Packages and embedded files import nothing of ours.
  if (!path.startsWith("src/")) return "packages";
  if (path.startsWith("src/locales/")) return "shared";
  return /^src\/(?:main\/)?(shared|bridge|desktop|agent|core|workspace|computer|engine)\//.exec(path)?.[1];
}

/** The browser gets its files one after the other. React takes longest to compile, and fonts wait for the styles. */
const requestOrder: Plugin = {
  name: "request-order",
  transformIndexHtml: {
    order: "post",
    handler(html) {
      const tags = /<(?:script|link) [^>]*"\.\/assets\/[^>]*>(?:<\/script>)?/g;
      const rank = (tag: string) => (tag.includes("/react-") ? 0 : tag.includes("stylesheet") ? 1 : 2);
      const sorted = [...(html.match(tags) ?? [])].sort((a, b) => rank(a) - rank(b));
      return html.replace(tags, (tag) => sorted.shift() ?? tag);
    },
  },
};

/**
 * Four programs: the main process, the host of local agents, the script that gives pages their bridge, and the
 * pages. Pages may run only scripts of their own address, so that nothing is inlined into a document.
 */
export default defineConfig(({ mode }) => ({
  root: join(root, "src/ui"),
  base: "./",
  logLevel: "warn",
  plugins: [editorPlugin(join(root, "build")), requestOrder],
  build: { reportCompressedSize: false, chunkSizeWarningLimit: 10_000, emptyOutDir: false },
  builder: {
    buildApp: async (builder) => {
      await Promise.all(Object.values(builder.environments).map((environment) => builder.build(environment)));
    },
  },
  environments: {
    main: {
      consumer: "server",
      define: { "import.meta.env.PACKAGED": String(mode === "packaged") },
      resolve: { noExternal: true, external: externalPackages },
      build: {
        outDir: join(build, "main"),
        ssr: true,
        target: "node20",
        sourcemap: true,
        minify: false,
        rolldownOptions: {
          input: {
            main: join(root, "src/main/start.ts"),
            "speech-process": join(root, "src/main/core/dictation/speech-process.ts"),
          },
          output: {
            // Node starts CommonJS a third faster, and importing its own modules into an ES module loads all their
            // lazy parts too, such as the whole of `fetch` for "node:http".
            format: "cjs",
            strict: true,
            dynamicImportInCjs: false,
            codeSplitting: {
              groups: [{ name: layerOf, entriesAware: true, includeDependenciesRecursively: false }],
            },
            entryFileNames: "[name].cjs",
            // A layer's chunks are named after all their importers, which gets too long for some systems.
            chunkFileNames: ({ name }) => `${name.split("~")[0]}-[hash].cjs`,
            // Node keeps the source in memory, at two bytes a character if one of them is beyond Latin-1. Names and
            // lines stay, for the traces in the error log.
            comments: { legal: true, annotation: false, jsdoc: false },
            minify: { compress: false, mangle: false, codegen: { removeWhitespace: false, asciiOnly: true } },
          },
          checks,
        },
      },
    },
    agentHost: {
      consumer: "server",
      build: {
        outDir: join(build, "main"),
        ssr: true,
        target: "node20",
        minify: false,
        rolldownOptions: {
          input: join(root, "src/main/engine/local-agents/protocol/acp-host.mjs"),
          output: { entryFileNames: "acp-host.js" },
        },
      },
    },
    bridge: {
      consumer: "client",
      build: {
        outDir: join(build, "main"),
        copyPublicDir: false,
        minify: false,
        rolldownOptions: {
          input: join(root, "src/bridge/page.ts"),
          output: { entryFileNames: "bridge.js", format: "iife" },
        },
      },
    },
    client: {
      build: {
        outDir: join(build, "page"),
        target: "chrome120",
        sourcemap: true,
        assetsInlineLimit: 0,
        modulePreload: { polyfill: false },
        rolldownOptions: {
          checks,
          output: {
            // The browser compiles separate files in parallel.
            codeSplitting: {
              groups: [
                { name: "react", test: /node_modules[\\/](react|react-dom|scheduler)[\\/]/ },
                { name: "english", test: /locales[\\/]en[\\/]/ },
                { name: "window", tags: ["$initial"] },
              ],
            },
            // Nearly all of React runs before the first paint. This has it compiled at once, off the main thread.
            postBanner: ({ name }) => (name === "react" ? "//# allFunctionsCalledOnLoad" : ""),
            // As in the main program, this halves the memory for the source.
            minify: { compress: true, mangle: true, codegen: { asciiOnly: true } },
          },
        },
      },
    },
  },
}));
