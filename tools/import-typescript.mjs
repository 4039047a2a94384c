// Loads the parts of the tools that are written in TypeScript. That costs half a second, once.
let isReady = false;

/** @param {string} path From this folder. */
export async function importTypeScript(path) {
  if (!isReady) {
    const { register } = await import("tsx/esm/api");
    register();
    isReady = true;
  }
  return import(path);
}
