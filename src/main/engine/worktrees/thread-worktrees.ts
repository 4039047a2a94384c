/*
 * Makes and removes the Git worktrees that single threads work in. `make` derives a name, creates
 * the worktree with its branch, then runs the project's setup script inside it. `remove` trashes
 * the folder, prunes Git's records and marks the thread's summary. Nothing is held in memory
 * between calls: the state is the folder on disk and the `worktree` entry of the summary, whose
 * `removed` flag makes a second removal do nothing.
 */
import { randomUUID } from "node:crypto";
import { lstat } from "node:fs/promises";
import { join, resolve } from "node:path";
import { translate } from "../../../shared/texts/translate.ts";
import type { WorktreeInfo } from "../../../shared/threads/thread.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { findPrefix } from "../../workspace/git/run-git.ts";
import { createWorktree, pruneWorktrees } from "../../workspace/git/worktrees.ts";
import type { NewWorktree, Worktrees } from "../engine-parts.ts";
import { runCommandLine } from "../hooks/run-command-line.ts";

export interface WorktreeOptions {
  readonly settings: Pick<SettingsStore, "getProject" | "worktreesDir">;
  readonly trash: (path: string) => Promise<void>;
  /** Aborts running operations. */
  readonly signal: AbortSignal;
}

const setupTimeoutSec = 120;
const longestOutput = 240;

/** Copies of projects, each for one thread and on a branch of its own. */
export function createWorktrees({ settings, trash, signal }: WorktreeOptions): Worktrees {
  return {
    async make(projectPath, label) {
      // The random part keeps threads with the same title apart: "Do it" gives a name like
      // `do-it-1a2b3c4d`, shared by folder and branch.
      const name = `${worktreeSlug(label)}-${randomUUID().slice(0, 8)}`;
      const path = join(await settings.worktreesDir(), name);
      const branch = `tavrino/${name}`;
      const base = await createWorktree(projectPath, path, branch);
      // The project can be a folder further down in its repository.
      const cwd = resolve(path, await findPrefix(projectPath));
      const script = settings.getProject(projectPath)?.setupScript?.trim();
      // A script that fails or runs out of time does not undo the worktree; its result only
      // becomes a notice.
      const notice = script ? await runSetup(script, cwd, signal) : undefined;
      return { cwd, worktree: { path, branch, base }, notice };
    },

    async remove(thread) {
      const { projectPath, worktree } = thread.summary;
      if (!worktree || worktree.removed) return;
      if (await isThere(worktree)) await trash(worktree.path);
      // Has to follow the trashing, since Git prunes only the records of worktrees whose folder is
      // gone.
      await pruneWorktrees(projectPath);
      thread.change({ summary: { worktree: { ...worktree, removed: true } } });
    },
  };
}

/** The person may have deleted its folder. */
export const isThere = ({ path }: WorktreeInfo): Promise<boolean> =>
  lstat(path).then(
    () => true,
    () => false,
  );

export function worktreeSlug(label: string): string {
  // A whole run of other characters becomes one hyphen, so trimming a single one at each end is
  // enough.
  const words = label.toLowerCase().replace(/[^a-z0-9]+/g, "-");
  return words.replace(/^-|-$/g, "").slice(0, 24) || "gorev";
}

async function runSetup(script: string, cwd: string, signal: AbortSignal): Promise<NewWorktree["notice"]> {
  const keep = { head: longestOutput, tail: 0 };
  const run = await runCommandLine(script, { cwd, timeoutSec: setupTimeoutSec, signal, keep });
  if (run.ok) {
    const text = translate("core.engine.notices.setupScriptRan", { script, ms: run.durationMs });
    return { text, tone: "info" };
  }
  if (run.timedOut) {
    return { text: translate("core.engine.notices.setupScriptTimedOut", { script }), tone: "warn" };
  }
  const output = run.output ? ` — ${run.output}` : "";
  return { text: translate("core.engine.notices.setupScriptFailed", { script, output }), tone: "warn" };
}
