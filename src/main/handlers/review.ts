import type { Handlers } from "../../bridge/operations.ts";
import { noChanges, noReview, type ReviewDiff } from "../../shared/projects/changes.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { Engine } from "../engine/engine.ts";
import { loadReview } from "../workspace/git/load-review.ts";
import { findProjectEntry } from "../workspace/git/project-entry.ts";
import { findGitProblem } from "../workspace/git/run-git.ts";
import { type ShownHunk, stageOrRevertAll, stageOrRevertHunk } from "../workspace/git/settle-review.ts";
import { workingTreeChanges } from "../workspace/git/working-tree-changes.ts";
import type { KnownFolders } from "./support/known-folders.ts";

const maxRemembered = 20;

export function reviewHandlers(
  { isKnownRoot, requireKnownRoot }: Pick<KnownFolders, "isKnownRoot" | "requireKnownRoot">,
  trash: (path: string) => Promise<void>,
  { changeForPerson }: Pick<Engine, "changeForPerson">,
): Handlers<"review"> {
  /** What each window was last shown of a folder, the latest at the end. */
  const shown = new Map<string, ReviewDiff>();
  const keyOf = (windowId: number, root: string) => `${windowId} ${root}`;

  function remember(key: string, review: ReviewDiff): void {
    shown.delete(key);
    shown.set(key, review);
    const [oldest = ""] = shown.keys();
    if (shown.size > maxRemembered) shown.delete(oldest);
  }

  /** A number means what the person saw, whatever has taken its place since. */
  function findShown(key: string, path: string, number: number): ShownHunk {
    const file = shown.get(key)?.files.find((each) => each.path === path);
    const hunk = file?.hunks.find(({ index }) => index === number);
    if (!hunk) throw new Error(translate("core.git.errors.hunkGone"));
    return hunk;
  }

  return {
    getChanges: async (root) => ((await isKnownRoot(root)) && (await workingTreeChanges(root))) || noChanges,

    async getReview(windowId, root) {
      const found = (await isKnownRoot(root)) && (await loadReview(root));
      const review = found || { ...noReview, problem: await findGitProblem() };
      remember(keyOf(windowId, root), review);
      return review;
    },

    async reviewHunk(windowId, { root, path, action, hunk: number, header, lines }) {
      const folder = await requireKnownRoot(root);
      // What lies outside was never shown, and has an error of its own.
      await findProjectEntry(folder, path);
      const sent = header !== undefined && lines && { header, lines };
      const hunk = number === "all" ? number : sent || findShown(keyOf(windowId, root), path, number);
      await changeForPerson(folder, () => stageOrRevertHunk(folder, { path, action, hunk, trash }));
      return {};
    },

    async reviewAll({ root, action, shownPaths }) {
      const folder = await requireKnownRoot(root);
      await changeForPerson(folder, () => stageOrRevertAll(folder, { action, trash }, shownPaths));
      return {};
    },
  };
}
