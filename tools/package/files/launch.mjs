// Starts the version that the file "current" names. An update adds a folder and then rewrites that file.
import { readFileSync } from "node:fs";

const version = readFileSync(new URL("current", import.meta.url), "utf8").trim();
await import(new URL(`versions/${version}/main/main.js`, import.meta.url).href);
