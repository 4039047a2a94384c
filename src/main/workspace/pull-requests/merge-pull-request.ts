import type { MergeMethod, PullRequest } from "../../../shared/projects/pull-requests.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { pullRequestStatus } from "./pull-request-status.ts";
import { requireTarget } from "./pull-request-target.ts";
import { runGh } from "./run-gh.ts";

export async function mergePullRequest(
  folder: string,
  target: number | string,
  method: MergeMethod,
): Promise<PullRequest> {
  const name = requireTarget(target);
  const merged = await runGh(folder, ["pr", "merge", `--${method}`, "--", name], 45_000);
  if (!merged.ok) throw new Error(merged.message);
  const { pr } = await pullRequestStatus(folder, name);
  if (!pr) throw new Error(translate("core.pr.errors.mergedButUnreadable"));
  return pr;
}
