// Runs a protocol adapter, whose script is the last argument. What the application posts to this process
// reaches the adapter as its standard input. Plain JavaScript, so that it also runs without a build.
import { PassThrough } from "node:stream";
import { pathToFileURL } from "node:url";

const script = process.argv.at(-1) ?? "";
const input = new PassThrough();
Object.defineProperty(process, "stdin", { value: input, configurable: true, enumerable: true });
process.argv = [process.execPath, script];
process.title = "Tavrino Agent";
process.on("message", (bytes) => (bytes === null ? input.end() : input.write(bytes)));
process.on("disconnect", () => input.end());

await import(/* @vite-ignore */ pathToFileURL(script).href);
