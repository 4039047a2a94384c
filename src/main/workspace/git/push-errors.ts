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

const protectedBranch = /protected branch|gh006/;

const reasons: readonly [RegExp, PlainMessageKey][] = [
  [/stale info/, "core.git.pushErrors.staleInfo"],
  [
    /authentication failed|permission denied \(publickey|could not read username|terminal prompts disabled|\b40[13]\b|access denied/,
    "core.git.pushErrors.authFailed",
  ],
  [protectedBranch, "core.git.pushErrors.protectedBranch"],
  [
    /could not resolve host|does not appear to be a git repository|repository not found|no configured push destination/,
    "core.git.pushErrors.unreachable",
  ],
];

/** Turns git's output about a failed push into a message for the person. */
export function describePushError(output: string, wasForced = false): GitPushError {
  const text = maskCredentials(output).trim();
  const lower = text.toLowerCase();
  const isBehind =
    !wasForced &&
    (lower.includes("non-fast-forward") ||
      (lower.includes("[rejected]") && /fetch first|stale info|updates were rejected/.test(lower)));
  if (isBehind) return new GitPushError(translate("core.git.pushErrors.nonFastForward"), true);
  const refusal = protectedBranch.test(lower) ? "" : serverRefusal(text);
  const reason = refusal ? undefined : reasons.find(([pattern]) => pattern.test(lower));
  if (reason) return new GitPushError(translate(reason[1]));
  const detail = refusal || lastLines(text);
  return new GitPushError(
    detail
      ? translate("core.git.pushErrors.failedWithDetail", { detail })
      : translate("core.git.pushErrors.failed"),
  );
}

const mostRefusalLines = 15;

/** What the server's own checks have said, which git's closing lines don't repeat. */
function serverRefusal(output: string): string {
  if (!output.includes("[remote rejected]")) return "";
  const lines = output
    .split("\n")
    .flatMap((line) => /^remote:(.*[\p{L}\p{N}].*)/u.exec(line)?.[1]?.trim() ?? []);
  return lines.slice(0, mostRefusalLines).join(" ");
}
