import { errorCode } from "../../../shared/errors.ts";
import { runChild } from "../../../shared/node/run-child.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { GitUnavailable } from "../git/inspect-repository.ts";
import { safeGitEnvironment } from "../git/run-git.ts";
import { explainGhFailure, type GhFailure } from "./gh-failures.ts";

export interface GhSuccess {
  readonly ok: true;
  readonly stdout: string;
  readonly stderr: string;
}

/**
 * Runs GitHub's command-line program, which the person installs and signs in to: the application holds no
 * GitHub token. It starts git in the folder, so it gets the same safe environment as our own git.
 */
export async function runGh(
  folder: string,
  args: readonly string[],
  timeoutMs = 30_000,
): Promise<GhSuccess | GhFailure> {
  try {
    const env = {
      ...(await safeGitEnvironment({ folder })),
      GH_PROMPT_DISABLED: "1",
      NO_COLOR: "1",
      GH_PAGER: "cat",
      GH_EDITOR: "true",
    };
    const maxBytes = 16 * 1024 * 1024;
    const child = await runChild("gh", args, { cwd: folder, env, timeoutMs, maxBytes });
    const [stdout, stderr] = [child.stdout.toString(), child.stderr.toString()];
    if (child.ended === "timeout") return explainGhFailure(translate("core.git.errors.networkTimeout"));
    if (child.code !== 0 || child.ended === "limit") return explainGhFailure(stderr.trim() || stdout);
    return { ok: true, stdout, stderr };
  } catch (error) {
    const isMissing = errorCode(error) === "ENOENT";
    if (!isMissing && !(error instanceof GitUnavailable)) throw error;
    return explainGhFailure((error as Error).message);
  }
}
