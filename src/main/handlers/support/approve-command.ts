import { translate } from "../../../shared/texts/translate.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { judgeAutomationCommand } from "../../workspace/guard/commands/automation-command.ts";
import type { Confirm, Question } from "./confirm.ts";

/* Commands that will run by themselves are judged, and shown to the person, before they are stored. */

export interface ApprovalServices {
  readonly settings: Pick<SettingsStore, "prefs" | "userDataDir">;
  readonly confirm: Confirm;
}

/** Returns whether the command is risky. */
export async function requireAllowed(
  { settings }: ApprovalServices,
  cwd: string,
  command: string,
  blockedText: string,
): Promise<boolean> {
  const prefs = settings.prefs();
  const verdict = await judgeAutomationCommand(command, {
    cwd,
    safeCommands: prefs.autoApproveSafeCommands,
    allowList: prefs.extraSafeCommands,
    blockList: prefs.blockedCommands,
    blockOutside: prefs.blockOutsideProject,
    protectedPaths: [settings.userDataDir()],
  });
  if (!verdict.isAllowed) throw new Error(verdict.reason || blockedText);
  return verdict.isRisky;
}

export async function requireYes(
  { confirm }: ApprovalServices,
  question: Question,
  refusedText: string,
): Promise<void> {
  const answer = await confirm(question);
  if (answer === "no-window") throw new Error(translate("core.main.errors.noApprovalWindow"));
  if (answer === "no") throw new Error(refusedText);
}
