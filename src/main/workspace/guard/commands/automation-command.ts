import { toolNames } from "../../../../shared/threads/tool-names.ts";
import { decidePermission } from "../guard.ts";
import type { PermissionOptions } from "../permission.ts";
import { isRiskyCommand } from "./risky-commands.ts";

export type AutomationVerdict =
  | { readonly isAllowed: true; readonly isRisky: boolean }
  /** The reason is in the person's language; a rule may give none. */
  | { readonly isAllowed: false; readonly reason?: string };

/**
 * Judges a command that the person attached to the work of agents. The person has agreed to it, so only what is
 * refused to every agent is refused here.
 */
export async function judgeAutomationCommand(
  command: string,
  options: PermissionOptions,
): Promise<AutomationVerdict> {
  const { action, reason } = await decidePermission("auto", toolNames.executeCommand, { command }, options);
  return action === "deny"
    ? { isAllowed: false, reason }
    : { isAllowed: true, isRisky: isRiskyCommand(command) };
}
