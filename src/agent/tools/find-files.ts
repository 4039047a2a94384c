/*
 * Runs ripgrep as a child process to list files, then turns its output into sorted paths.
 */
import { errorCode } from "../../shared/errors.ts";
import { runChild } from "../../shared/node/run-child.ts";

/**
 * Lists the files at a place below the root, optionally filtered by a glob, without those that git ignores.
 */
export async function findFiles(
  root: string,
  place: string,
  glob: string | undefined,
  signal: AbortSignal,
): Promise<readonly string[]> {
  // Splitting at spaces suits only these fixed flags; glob and place are added separately because
  // they may contain spaces. NUL separators keep names with line breaks whole.
  const args =
    "--no-config --no-messages --files --null --hidden --no-require-git --path-separator / --glob !.git".split(
      " ",
    );
  if (glob) args.push("--iglob", glob);
  // After "--", a place that starts with "-" is not taken for an option.
  args.push("--", place === "." ? "./" : place);
  const options = { cwd: root, signal, timeoutMs: 20_000, maxBytes: 2 * 1024 * 1024 };
  const { stdout } = await runChild("rg", args, options).catch((error: unknown) => {
    if (errorCode(error) === "ENOENT")
      throw new Error("Finding files needs ripgrep (rg), which is not installed.");
    throw error;
  });
  const names = stdout.toString().split("\0").filter(Boolean);
  return names.map((name) => name.replace(/^\.\//, "")).sort();
}
