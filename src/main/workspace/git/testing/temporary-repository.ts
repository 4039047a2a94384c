import { mkdir, mkdtemp, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { afterAll, vi } from "vitest";
import { runChild } from "../../../../shared/node/run-child.ts";

/* Support for tests that need real repositories. */

// Each starts many processes, which takes its time on a busy machine.
vi.setConfig({ testTimeout: 60_000 });

const folders = await mkdtemp(join(tmpdir(), "repositories-"));
afterAll(() => rm(folders, { recursive: true, force: true }));

// An empty global configuration, in place of that of whoever runs the tests.
process.env.GIT_CONFIG_GLOBAL = join(folders, "gitconfig");
process.env.GIT_CONFIG_NOSYSTEM = "1";
await writeFile(
  process.env.GIT_CONFIG_GLOBAL,
  "[user]\n\tname = Ada Lovelace\n\temail = ada@example.com\n[init]\n\tdefaultBranch = main\n",
);

export const temporaryFolder = (): Promise<string> => mkdtemp(join(folders, "f-"));

export async function writeFiles(
  folder: string,
  files: Readonly<Record<string, string | Uint8Array>>,
): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), content);
  }
}

/** Git as the person runs it in a terminal. */
export async function plainGit(folder: string, ...args: readonly string[]): Promise<string> {
  const { code, stdout, stderr } = await runChild("git", args, { cwd: folder });
  if (code !== 0) throw new Error(`git ${args.join(" ")}: ${stderr}`);
  return stdout.toString();
}

/** A repository whose only commit holds these files. */
export async function temporaryRepository(
  files: Readonly<Record<string, string | Uint8Array>> = { "a.txt": "one\n" },
): Promise<string> {
  const folder = await temporaryFolder();
  await plainGit(folder, "init", "--quiet");
  await writeFiles(folder, files);
  await plainGit(folder, "add", ".");
  await plainGit(folder, "commit", "--quiet", "--message=first");
  return folder;
}
