import { firstPart } from "../../../agent/tools/cut-text.ts";
import type { PullRequest } from "../../../shared/projects/pull-requests.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { pushCurrentBranch } from "../git/push-branch.ts";
import { readStatus } from "../git/read-status.ts";
import { checkGhAvailability, pullRequestStatus } from "./pull-request-status.ts";
import { findAddress, readAddress } from "./pull-request-target.ts";
import { runGh } from "./run-gh.ts";

export interface NewPullRequest {
  readonly title: string;
  readonly body: string;
  readonly draft: boolean;
  /** The branch that it shall go into. Without one, GitHub's default. */
  readonly base?: string;
}

/** For the current branch, which is pushed first when GitHub hasn't seen all of it. */
export async function createPullRequest(folder: string, request: NewPullRequest): Promise<PullRequest> {
  const title = firstPart(request.title.trim(), 240);
  if (!title) throw new Error(translate("core.pr.errors.emptyTitle"));
  const status = await readStatus(folder, "no");
  if (!status?.branch) throw new Error(translate("core.pr.errors.needsBranch"));
  const { branch, upstream, ahead } = status;
  const availability = await checkGhAvailability(folder);
  if (!availability.available) {
    throw new Error([availability.message, availability.commandHint].filter(Boolean).join(" "));
  }
  // GitHub looks for a branch of the same name, whatever the upstream is called.
  const hasNamesake = upstream?.replace(/^[^/]*\//, "") === branch;
  if (!hasNamesake || ahead > 0) await pushCurrentBranch(folder);

  const base = request.base?.trim();
  const created = await runGh(
    folder,
    [
      ...["pr", "create", "--title", title, "--body", firstPart(request.body, 30_000), "--head", branch],
      ...(request.draft ? ["--draft"] : []),
      ...(base ? ["--base", base] : []),
    ],
    45_000,
  );
  if (!created.ok) throw new Error(created.message);

  const url = findAddress(`${created.stdout}\n${created.stderr}`);
  const { pr } = await pullRequestStatus(folder, url);
  if (pr) return pr;
  if (!url) throw new Error(translate("core.pr.errors.createdButUnreadable"));
  return {
    number: readAddress(url)?.number ?? 1,
    url,
    title,
    state: "OPEN",
    isDraft: request.draft,
    headRefName: branch,
    ...(base && { baseRefName: base }),
    updatedAt: Date.now(),
  };
}
