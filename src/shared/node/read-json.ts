import { readFile } from "node:fs/promises";

/**
 * Reads a JSON file that a person or a script may have written. On Windows, editors and PowerShell begin such
 * files with a byte-order mark, which `JSON.parse` refuses.
 */
export async function readJson(path: string): Promise<unknown> {
  const text = await readFile(path, "utf8");
  return JSON.parse(text.replace(/^\ufeff/, ""));
}
