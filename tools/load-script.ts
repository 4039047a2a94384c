import { register } from "node:module";
import { extname, resolve } from "node:path";
import { pathToFileURL } from "node:url";

/** Returns the default export of a module that a person named, in TypeScript or not, wherever it lies. */
export async function loadScript(path: string): Promise<unknown> {
  const { href } = pathToFileURL(resolve(path));
  // Outside of a package Node would treat .js and .ts as CommonJS.
  const hook = `export async function resolve(specifier, context, next) {
    const found = await next(specifier, context);
    return found.url.startsWith(${JSON.stringify(href)}) ? { ...found, format: "module" } : found;
  }`;
  if (![".cjs", ".cts"].includes(extname(path))) register(`data:text/javascript,${encodeURIComponent(hook)}`);
  return (await import(href)).default;
}
