import { join } from "node:path";
import { defineConfig } from "vite";
import { editorPlugin } from "./tools/editor-plugin.ts";
import { nativePackages } from "./tools/native-packages.ts";

const root = import.meta.dirname;
const build = process.env.TAVRINO_BUILD ?? join(root, "build/by-hand");

/** The English texts are imported at once as well as by their language; building the editor takes a while. */
const checks = { ineffectiveDynamicImport: false, bundlerTimings: false };

/**
 * Three programs: the main process, the script that gives pages their bridge, and the pages. Pages may
 * run only scripts of their own address, so that nothing is inlined into a document.
 */
export default defineConfig(({ mode }) => ({
  root: join(root, "src/ui"),
  base: "./",
  logLevel: "warn",
  plugins: [editorPlugin(join(root, "build"))],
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
      resolve: { noExternal: true, external: nativePackages },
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
            "acp-host": join(root, "src/main/engine/local-agents/protocol/acp-host.mjs"),
          },
          output: {
            entryFileNames: "[name].js",
            chunkFileNames: "[name]-[hash].js",
            // Node keeps the source in memory, at two bytes a character if one of them is beyond Latin-1. Names and
            // lines stay, for the traces in the error log.
            comments: { legal: true, annotation: false, jsdoc: false },
            minify: { compress: false, mangle: false, codegen: { removeWhitespace: false, asciiOnly: true } },
          },
          checks,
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
        rolldownOptions: { checks },
      },
    },
  },
}));
