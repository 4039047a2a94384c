/*
 * Words the failure of a local agent's turn for the person, and recognises short texts that report
 * a used-up subscription.
 */
import { firstPart } from "../../../../agent/tools/cut-text.ts";
import { localAgentCatalog } from "../../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId } from "../../../../shared/system/local-agents.ts";
import { translate } from "../../../../shared/texts/translate.ts";
import {
  AgentExitError,
  AgentMissingError,
  AgentTimeoutError,
  describeAgentError,
  isAuthRequiredError,
} from "../protocol/agent-errors.ts";

/**
 * Matches in any case, such as "You've reached your weekly limit" or "RESOURCE_EXHAUSTED".
 */
const limitWords =
  /usage limit|limit reached|reached your (?:usage|rate|session|weekly|daily|monthly)? ?limit|quota (?:exceeded|exhausted)|exceeded your (?:current )?quota|rate limit exceeded|resource[_ ]exhausted|out of credits|credit balance is too low/i;

/** A longer text is an answer about limits, not the report of one. */
export const isSubscriptionLimitText = (text: string): boolean => text.length <= 400 && limitWords.test(text);

/** Why a turn has failed, for the person. */
export function describeTurnFailure(id: LocalAgentId, cause: unknown): string {
  const { name: agent, loginCommand: command } = localAgentCatalog[id];
  if (cause instanceof AgentMissingError) return translate("core.localAgents.missing", { agent });
  const error =
    cause instanceof AgentTimeoutError
      ? translate("settings.localAgents.probe.errors.timeout")
      : firstPart(describeAgentError(cause), 300);
  // Stands before the sign-in check, so an agent that exited never gets the login hint.
  if (cause instanceof AgentExitError) return translate("core.localAgents.closed", { agent, error });
  const failure = translate("core.localAgents.failed", { agent, error });
  if (!isAuthRequiredError(cause)) return failure;
  // Ends the failure with one full stop before the hint follows: "failed." stays as it is, and
  // "Who?" becomes "Who?.".
  return `${failure.replace(/\.?$/, ".")} ${translate("settings.localAgents.loginHint", { command })}`;
}
