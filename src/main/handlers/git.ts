/*
 * Serves the git operations of a project folder. Operations that change the repository insist on a
 * known root and reject otherwise, except that a push turns its failures into an answer. Reading
 * the status or blame of an unknown root gives an empty result instead. A forced push additionally
 * needs the person's consent, asked for before git is started for the push.
 */
import { firstPart } from "../../agent/tools/cut-text.ts";
import type { Handlers } from "../../bridge/operations.ts";
import { noRepository, type PushAnswer } from "../../shared/projects/git-status.ts";
import { translate } from "../../shared/texts/translate.ts";
import { describeFailure } from "../core/wrap-result.ts";
import { blameLine } from "../workspace/git/blame-line.ts";
import { commitStaged, unstagePath } from "../workspace/git/commit.ts";
import { initRepository } from "../workspace/git/first-commit.ts";
import { pushCurrentBranch } from "../workspace/git/push-branch.ts";
import { GitPushError } from "../workspace/git/push-errors.ts";
import { readStatus } from "../workspace/git/read-status.ts";
import { repositoryStatus } from "../workspace/git/repository-status.ts";
import { findGitProblem } from "../workspace/git/run-git.ts";
import { switchBranch } from "../workspace/git/switch-branch.ts";
import type { Confirm } from "./support/confirm.ts";
import type { KnownFolders } from "./support/known-folders.ts";

export const gitHandlers = (
  { isKnownRoot, requireKnownRoot }: Pick<KnownFolders, "isKnownRoot" | "requireKnownRoot">,
  confirm: Confirm,
): Handlers<"git"> => ({
  // An unknown root and a folder without a repository end in the same fallback. The problem is
  // looked up only then, and tells a missing git from a missing repository.
  gitStatus: async (root) =>
    ((await isKnownRoot(root)) && (await repositoryStatus(root))) || {
      ...noRepository,
      problem: await findGitProblem(),
    },
  async gitInit(root) {
    await initRepository(await requireKnownRoot(root));
    return {};
  },
  // Trimmed first, so blanks around the message don't use up the limit of 2000.
  gitCommit: async ({ root, message }) => ({
    commit: await commitStaged(await requireKnownRoot(root), firstPart(message.trim(), 2000)),
  }),
  async gitCheckout({ root, branch, create }) {
    await switchBranch(await requireKnownRoot(root), branch, create);
    return {};
  },
  async gitUnstage({ root, path }) {
    await unstagePath(await requireKnownRoot(root), path);
    return {};
  },

  // Doesn't reject: an unknown root, a refused confirmation and a failed push all come back as ok:
  // false with a text.
  async gitPush({ root, remote, forceWithLease }): Promise<PushAnswer> {
    try {
      const folder = await requireKnownRoot(root);
      // Has to stay before the push and inside the try. It throws unless the person agrees, which
      // skips the push and becomes the answer's error.
      if (forceWithLease) await confirmForcedPush(folder, confirm);
      return { ok: true, ...(await pushCurrentBranch(folder, { remote: remote?.trim(), forceWithLease })) };
    } catch (error) {
      // Only a GitPushError can say that force is needed. For other errors the empty object leaves
      // the field undefined, so the caller isn't led to offer a forced push.
      const { needsForceWithLease } = error instanceof GitPushError ? error : {};
      return { ok: false, error: describeFailure(error), needsForceWithLease };
    }
  },

  async gitBlameLine({ root, path, line }) {
    // Returns null instead of throwing, in line with the catch below.
    if (!(await isKnownRoot(root))) return null;
    // Blame is only an annotation, so a file that can't be found is no error.
    return blameLine(root, path, line).catch(() => null);
  },
});

/** Rejects unless the person agrees to lose what others may have pushed. */
async function confirmForcedPush(folder: string, confirm: Confirm): Promise<void> {
  const status = await readStatus(folder, "no");
  // Without a branch name the question still has to read well, so a general text takes its place.
  const branch = status?.branch ?? translate("core.main.dialogs.currentBranchFallback");
  const answer = await confirm({
    message: translate("core.main.dialogs.forcePushTitle"),
    detail: translate("core.main.dialogs.forcePushDetail", { branch }),
    button: translate("core.main.dialogs.forcePushButton"),
  });
  // A dialog that couldn't open is no consent. Both answers throw, so the caller goes on only
  // after a "yes".
  if (answer === "no-window") throw new Error(translate("core.main.errors.noApprovalWindow"));
  if (answer === "no") throw new Error(translate("core.main.errors.actionCancelled"));
}
