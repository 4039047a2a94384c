import { decodeText } from "./parse-diff.ts";
import { findProjectEntry } from "./project-entry.ts";
import { runGit } from "./run-git.ts";

/** Empty when the last commit doesn't have the file. */
export async function readFileAtHead(folder: string, path: string): Promise<string> {
  const entry = await findProjectEntry(folder, path);
  const { code, stdout, isCut } = await runGit(folder, ["cat-file", "blob", `HEAD:./${entry.path}`]);
  return code === 0 && !isCut ? decodeText(stdout.toString("latin1")) : "";
}
