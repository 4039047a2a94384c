import type { GhAvailability } from "../../../shared/projects/pull-requests.ts";
import type { PlainMessageKey } from "../../../shared/texts/message-types.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { lastLines, maskCredentials } from "../program-messages.ts";

type Unavailable = Extract<GhAvailability, { readonly available: false }>;

export interface GhFailure {
  readonly ok: false;
  readonly reason: KnownReason | "offline" | "error";
  readonly message: string;
  /** A command that the person can run to fix it. */
  readonly commandHint?: string;
}

type KnownReason = keyof typeof known;

const known = {
  missing_gh: {
    key: "core.pr.errors.missingGh",
    commandHint: "brew install gh && gh auth login",
    pattern: /command not found|spawn gh enoent/,
  },
  // Before the next one: for a project on another host, `gh` proposes to sign in there, which is no help.
  not_github: {
    key: "core.pr.errors.notGithub",
    pattern:
      /none of the git remotes configured|no git remotes found|not a git repository|could not determine base repository/,
  },
  not_authenticated: {
    key: "core.pr.errors.notAuthenticated",
    commandHint: "gh auth login",
    pattern:
      /gh auth login|not logged into any github hosts|authentication failed|to get started with github cli|http 401/,
  },
  no_pr: {
    key: "core.pr.errors.noPr",
    pattern: /no pull requests found|could not resolve to a pullrequest/,
  },
} as const satisfies Record<string, { key: PlainMessageKey; commandHint?: string; pattern: RegExp }>;

const reasons = Object.keys(known) as readonly KnownReason[];

export function ghFailure(reason: KnownReason): GhFailure {
  const { key, ...hint } = known[reason];
  return {
    ok: false,
    reason,
    message: translate(key),
    ...("commandHint" in hint && { commandHint: hint.commandHint }),
  };
}

/** Turns the error output of `gh` into a message for the person. */
export function explainGhFailure(output: string): GhFailure {
  const text = maskCredentials(output);
  const lower = text.toLowerCase();
  const reason = reasons.find((each) => known[each].pattern.test(lower));
  if (reason) return ghFailure(reason);
  const isOffline = lower.includes("error connecting to");
  const message = lastLines(text) || translate("core.pr.errors.failed");
  return { ok: false, reason: isOffline ? "offline" : "error", message };
}

export function unavailable({ reason, message, commandHint }: GhFailure): Unavailable {
  const isOther = reason === "no_pr" || reason === "offline";
  return {
    available: false,
    reason: isOther ? "error" : reason,
    message,
    ...(commandHint && { commandHint }),
  };
}
