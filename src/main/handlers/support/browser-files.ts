import { isInside } from "../../../shared/node/paths.ts";
import { isOnOtherShare } from "../../../shared/system/platform-paths.ts";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import type { FileAccess } from "../../computer/browser/load-rules.ts";
import { isInSensitiveFolder, isKeptFromAgents } from "../../workspace/guard/guard.ts";
import { ignorePatternsFor } from "../../workspace/guard/paths/ignore-files.ts";
import { realPathOr } from "./known-folders.ts";

export interface BrowserFileRules {
  /** Projects, worktrees and the folders of tasks without a project. */
  readonly roots: readonly string[];
  readonly threads: readonly Pick<ThreadSummary, "cwd" | "projectPath">[];
  readonly ignorePatterns: readonly string[];
  readonly userData: string;
}

/** Judges a file for the built-in browser as the guard would for an agent that reads it. Links are followed. */
export async function judgeBrowserFile(path: string, rules: BrowserFileRules): Promise<FileAccess> {
  if (isOnOtherShare(path, [...rules.roots, rules.userData], process.platform)) {
    return { isKnown: false, isPrivate: false };
  }
  const [real, userData] = await Promise.all([realPathOr(path), realPathOr(rules.userData)]);
  const allRoots = await Promise.all(
    rules.roots.map(async (root) => ({ root, realRoot: await realPathOr(root) })),
  );
  const roots = allRoots.filter(({ realRoot }) => isInside(realRoot, real));

  // Worktrees and task folders lie among the application's data.
  const isOwnData = isInside(userData, real) && !roots.some(({ realRoot }) => isInside(userData, realRoot));
  const ignored = roots.map(async ({ root }) => {
    // A worktree lacks its project's ignore file when that is not committed.
    const project = rules.threads.find(({ cwd }) => cwd === root)?.projectPath ?? root;
    return isKeptFromAgents(path, root, await ignorePatternsFor(rules.ignorePatterns, project, root));
  });
  const reasons = await Promise.all([isInSensitiveFolder(path), ...ignored]);
  return { isKnown: roots.length > 0, isPrivate: isOwnData || reasons.includes(true) };
}
