import { mkdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import type { BenchTask, FileCheck } from "./suite.ts";

/** Makes a fresh folder for one run, with the task's files in it. */
export async function makeTaskFolder(root: string, { name, files }: BenchTask): Promise<string> {
  const folder = join(root, `${name.replace(/[/\\]/g, "-")}-${Date.now()}`);
  await mkdir(folder, { recursive: true });
  for (const [path, content] of files) {
    const file = benchTestPath(folder, path);
    await mkdir(dirname(file), { recursive: true });
    await writeFile(file, content);
  }
  return folder;
}

/** Returns the first thing that is wrong. */
export async function checkBenchFiles(folder: string, check: FileCheck): Promise<string | undefined> {
  const read = (path: string) =>
    readFile(benchTestPath(folder, path), "utf8").catch((error: unknown) => {
      if (!["ENOENT", "ENOTDIR"].includes(errorCode(error) ?? "")) throw error;
      return undefined;
    });
  for (const path of check.exists) if ((await read(path)) === undefined) return `missing: ${path}`;
  for (const path of check.missing) if ((await read(path)) !== undefined) return `still there: ${path}`;
  for (const [path, texts] of check.contains) {
    const content = (await read(path))?.normalize().replace(/\r\n?/g, "\n");
    if (content === undefined) return `missing: ${path}`;
    const absent = texts.find((text) => !content.includes(text.normalize()));
    if (absent !== undefined) return `${path} does not contain "${absent}"`;
  }
  return undefined;
}

function benchTestPath(folder: string, path: string): string {
  const relative = path.replace(/^\{dir\}\/?/, "");
  if (relative.split(/[/\\]/).includes("..")) throw new Error(`a test path must stay in its folder: ${path}`);
  return join(folder, relative);
}
