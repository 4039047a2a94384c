import type { Handlers } from "../../bridge/operations.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { Engine } from "../engine/engine.ts";
import { createPullRequest } from "../workspace/pull-requests/create-pull-request.ts";
import { mergePullRequest } from "../workspace/pull-requests/merge-pull-request.ts";
import { pullRequestComments } from "../workspace/pull-requests/pull-request-comments.ts";
import { pullRequestStatus } from "../workspace/pull-requests/pull-request-status.ts";
import type { Confirm } from "./support/confirm.ts";
import type { KnownFolders } from "./support/known-folders.ts";

export const pullRequestHandlers = (
  engine: Pick<Engine, "listThreads" | "setThreadPr">,
  { isKnownRoot, requireKnownRoot }: Pick<KnownFolders, "isKnownRoot" | "requireKnownRoot">,
  confirm: Confirm,
): Handlers<"pullRequests"> => ({
  async prStatus({ root, target, threadId }) {
    if (!(await isKnownRoot(root))) {
      const message = translate("core.main.errors.selectValidProject");
      return { availability: { available: false, reason: "not_github", message }, pr: null };
    }
    const thread = threadId && (await engine.listThreads()).find(({ id }) => id === threadId);
    const status = await pullRequestStatus(root, target ?? (thread ? thread.pr?.url : undefined));
    if (threadId && status.pr) await engine.setThreadPr(threadId, status.pr);
    return status;
  },

  async prCreate({ root, threadId, ...request }) {
    const pr = await createPullRequest(await requireKnownRoot(root), request);
    const notice = request.draft ? "core.main.notices.draftPrCreated" : "core.main.notices.prCreated";
    if (threadId) await engine.setThreadPr(threadId, pr, translate(notice, pr));
    return { pr };
  },

  async prMerge({ root, target, threadId, method }) {
    const folder = await requireKnownRoot(root);
    if (target === undefined) throw new Error(translate("core.pr.errors.mergeTargetMissing"));
    const answer = await confirm({
      message: translate("core.main.dialogs.prMergeTitle"),
      detail: translate("core.main.dialogs.prMergeDetail", {
        target: String(target),
        method: translate(`core.pr.mergeMethods.${method}.label`),
        hint: translate(`core.pr.mergeMethods.${method}.hint`),
      }),
      button: translate("core.main.dialogs.prMergeButton"),
    });
    if (answer === "no-window") throw new Error(translate("core.main.errors.noApprovalWindow"));
    if (answer === "no") throw new Error(translate("core.main.errors.prMergeCancelled"));
    const pr = await mergePullRequest(folder, target, method);
    if (threadId) await engine.setThreadPr(threadId, pr, translate("core.main.notices.prMerged", pr));
    return { pr };
  },

  async prComments({ root, target }) {
    const folder = await requireKnownRoot(root);
    if (target === undefined) throw new Error(translate("core.main.errors.prNotSpecified"));
    return { comments: await pullRequestComments(folder, target) };
  },
});
