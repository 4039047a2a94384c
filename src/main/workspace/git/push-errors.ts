import type { PlainMessageKey } from "../../../shared/texts/message-types.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { lastLines, maskCredentials } from "../program-messages.ts";

/** A push that was refused, with a text for the person. */
export class GitPushError extends Error {
  /** It may succeed when it is forced. */
  readonly needsForceWithLease: boolean;

  constructor(message: string, needsForceWithLease = false) {
    super(message);
    this.needsForceWithLease = needsForceWithLease;
  }
}

const reasons: readonly [RegExp, PlainMessageKey][] = [
  [/stale info/, "core.git.pushErrors.staleInfo"],
  [
    /authentication failed|permission denied \(publickey|could not read username|terminal prompts disabled|\b40[13]\b|access denied/,
    "core.git.pushErrors.authFailed",
  ],
  [/protected branch|gh006/, "core.git.pushErrors.protectedBranch"],
  [
    /could not resolve host|does not appear to be a git repository|repository not found|no configured push destination/,
    "core.git.pushErrors.unreachable",
  ],
];

/** Turns git's output about a failed push into a message for the person. */
export function describePushError(output: string): GitPushError {
  const text = maskCredentials(output).trim();
  const lower = text.toLowerCase();
  const isBehind =
    lower.includes("non-fast-forward") ||
    (lower.includes("[rejected]") && /fetch first|stale info|updates were rejected/.test(lower));
  if (isBehind) return new GitPushError(translate("core.git.pushErrors.nonFastForward"), true);
  const reason = reasons.find(([pattern]) => pattern.test(lower));
  if (reason) return new GitPushError(translate(reason[1]));
  const detail = lastLines(text);
  return new GitPushError(
    detail
      ? translate("core.git.pushErrors.failedWithDetail", { detail })
      : translate("core.git.pushErrors.failed"),
  );
}
