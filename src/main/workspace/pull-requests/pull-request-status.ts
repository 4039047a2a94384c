import type { GhAvailability, PullRequestStatus } from "../../../shared/projects/pull-requests.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { findGitProblem, isWorkTree } from "../git/run-git.ts";
import { type GhFailure, ghFailure, unavailable } from "./gh-failures.ts";
import { readTarget } from "./pull-request-target.ts";
import { pullRequestFields, readPullRequest } from "./read-pull-request.ts";
import { runGh } from "./run-gh.ts";

/** The pull request with this number or address, or that of the current branch. */
export async function pullRequestStatus(
  folder: string,
  target?: number | string,
): Promise<PullRequestStatus> {
  const none = (availability: GhAvailability) => ({ availability, pr: null });
  if (!(await isWorkTree(folder))) {
    const message = (await findGitProblem()) ?? translate("core.git.errors.notGitRepo");
    return none({ available: false, reason: "not_github", message });
  }
  const named = target === undefined ? undefined : readTarget(target);
  if (target !== undefined && !named) {
    const message = translate("core.pr.errors.invalidTarget");
    return none({ available: false, reason: "error", message });
  }
  const view = ["pr", "view", "--json", pullRequestFields];
  const found = await runGh(folder, [...view, ...(named ? ["--", named] : [])], 20_000);
  return found.ok
    ? { availability: { available: true }, pr: readPullRequest(found.stdout) ?? null }
    : none(await explainMissing(folder, found));
}

/** Distinguishes "there is no pull request" from "it can't be determined". */
async function explainMissing(folder: string, failure: GhFailure): Promise<GhAvailability> {
  if (failure.reason !== "no_pr" && failure.reason !== "error") return unavailable(failure);
  const availability = await checkGhAvailability(folder);
  return availability.available && failure.reason === "error" ? unavailable(failure) : availability;
}

/** Whether the person has installed `gh` and signed in. */
export async function checkGhAvailability(folder: string): Promise<GhAvailability> {
  const version = await runGh(folder, ["--version"], 8_000);
  if (!version.ok) return unavailable(version);
  const signedIn = await runGh(folder, ["auth", "status"], 10_000);
  return signedIn.ok ? { available: true } : unavailable(ghFailure("not_authenticated"));
}
