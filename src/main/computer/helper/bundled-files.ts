import type { NativeFiles } from "./native-sources.ts";

const texts = import.meta.glob<string>(["../../../../native/helper/**/*.{cs,sh,ps1}", "!**/testing/**"], {
  query: "?raw",
  import: "default",
  eager: true,
});

/** The helpers are compiled on the person's computer, so the application carries them as text. */
export const bundledFiles: NativeFiles = Object.fromEntries(
  Object.entries(texts).map(([path, text]) => [path.replace(/^.*\/native\/helper\//, ""), text]),
);
