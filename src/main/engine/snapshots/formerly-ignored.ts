import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { toInput, toNames } from "../../workspace/git/file-names.ts";
import { runGit, runGitChecked } from "../../workspace/git/run-git.ts";
import type { SnapshotStore } from "./snapshot-store.ts";

export const isIgnoreFile = (name: string): boolean => /(?:^|\/)\.gitignore$/.test(name);

/**
 * Files that the newer snapshot holds and the older one ignored. They may have been there all along, so they
 * don't count as created in between, and undo leaves them alone.
 */
export async function findFormerlyIgnored(
  store: SnapshotStore,
  older: string,
  newer: string,
): Promise<ReadonlySet<string>> {
  const list = ["diff-tree", "-r", "-z", "--name-only", "--no-renames", "--diff-filter=A"];
  const added = toNames(await store.git([...list, older, newer]));
  if (added.length === 0) return new Set();
  // Git reads ignore rules only from files, so those of the older state are written to an empty folder.
  const folder = await mkdtemp(join(tmpdir(), "tavrino-ignore-"));
  const options = store.withOwn({ env: { GIT_INDEX_FILE: join(folder, ".index") }, maxBytes: 1024 ** 3 });
  try {
    await runGitChecked(folder, ["read-tree", older], options);
    const ignoreFiles = toNames(await runGitChecked(folder, ["ls-files", "-z"], options)).filter(
      isIgnoreFile,
    );
    await runGitChecked(folder, ["checkout-index", "-z", "--stdin"], {
      ...options,
      input: toInput(ignoreFiles),
    });
    // With "./" no name is taken for a pattern.
    const input = toInput(added.map((name) => `./${name}`));
    const { code, stdout, stderr } = await runGit(folder, ["check-ignore", "--no-index", "-z", "--stdin"], {
      ...options,
      input,
    });
    if (code !== 0 && code !== 1) throw new Error(stderr);
    return new Set(toNames(stdout).map((name) => name.slice("./".length)));
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}
