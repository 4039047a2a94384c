import { mkdir, writeFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { runChild } from "../../src/shared/node/run-child.ts";

/** Makes a repository whose only commit holds these files, by path. */
export async function createProject(folder: string, files: Readonly<Record<string, string>>): Promise<void> {
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  const person = ["-c", "user.name=Ada Lovelace", "-c", "user.email=ada@example.com"];
  for (const args of [
    ["init", "--quiet"],
    ["add", "."],
    [...person, "commit", "--quiet", "--message=first"],
  ]) {
    await git(folder, ...args);
  }
}

/** Makes a bare repository and pushes the project's branch to it, as to "origin". */
export async function createRemote(project: string, remote: string): Promise<void> {
  await git(project, "init", "--quiet", "--bare", remote);
  await git(project, "remote", "add", "origin", remote);
  await git(project, "push", "--quiet", "--set-upstream", "origin", "HEAD");
}

/** Returns what git printed, without the last line break. */
export async function git(folder: string, ...args: readonly string[]): Promise<string> {
  const { code, stdout, stderr } = await runChild("git", args, { cwd: folder });
  if (code !== 0) throw new Error(String(stderr));
  return String(stdout).trimEnd();
}
