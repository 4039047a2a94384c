/*
 * Turns a rule's mode into translated texts: the table gives the key segment, so "agent_requested"
 * reads "core.rules.modes.agentRequested.label", and `satisfies` demands an entry for each mode.
 */
import { translate } from "../texts/translate.ts";
import type { RuleMode } from "./rules.ts";

const keys = {
  always: "always",
  agent_requested: "agentRequested",
  glob: "glob",
  manual: "manual",
} as const satisfies Record<RuleMode, string>;

export const ruleModeLabel = (mode: RuleMode): string => translate(`core.rules.modes.${keys[mode]}.label`);
export const ruleModeHint = (mode: RuleMode): string => translate(`core.rules.modes.${keys[mode]}.hint`);
