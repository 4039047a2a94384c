/*
 * Saves, removes and toggles the hooks, and asks the person before a command runs at a new place
 * or in a new form. A save goes through validation, then approval, then the store, so a throw in
 * either of the first two steps leaves the stored hooks as they were. Removing and toggling go
 * straight to the store, since they bring in no new command text. The answers carry the public
 * settings as read after the write.
 */
import type { Handlers } from "../../bridge/operations.ts";
import { hookEventLabel } from "../../shared/settings/hook-event-label.ts";
import type { HookEntry, HookInput } from "../../shared/settings/hooks.ts";
import { validateHook } from "../../shared/settings/validate-hook.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SettingsStore } from "../core/store/settings-store.ts";
import { type ApprovalServices, requireAllowed, requireYes } from "./support/approve-command.ts";

export interface HookServices extends ApprovalServices {
  readonly settings: SettingsStore;
}

/** The folder in which a command for all projects is judged while there are no projects. */
const emptyFolder = "/var/empty";

/** The person's own commands around the steps of agents. */
export const hookHandlers = (services: HookServices): Handlers<"hooks"> => {
  const { settings } = services;
  return {
    async hooksSave(given) {
      const checked = validateHook(given);
      if (!checked.ok) throw new Error(checked.error);
      await requireApproved(services, checked.value);
      await settings.upsertHook(checked.value);
      return { settings: await settings.publicSettings() };
    },
    async hooksRemove(id) {
      await settings.removeHook(id);
      return settings.publicSettings();
    },
    async hooksToggle({ id, enabled }) {
      await settings.toggleHook(id, enabled);
      return settings.publicSettings();
    },
  };
};

async function requireApproved(services: HookServices, hook: HookInput): Promise<void> {
  const { settings } = services;
  const { projectPath, command, event, id = "" } = hook;
  const isForAll = projectPath === "*";
  // A hook with the path "*" has no folder of its own, so the first project in the list stands in
  // for it when the command is judged.
  const folder = isForAll ? (settings.projects()[0]?.path ?? emptyFolder) : projectPath;
  const blocked = translate("core.hooks.errors.blockedBySecurity");
  // This comes before the test for news, so an unchanged command is judged again on each save, for
  // instance when only its timeout changes.
  const isRisky = await requireAllowed(services, folder, command, blocked);
  // Without a saved hook the comparison is against undefined, which counts as news and leads to
  // the question.
  if (!isNews(settings.getHook(id), hook)) return;

  const detail = translate("core.main.dialogs.hookDetail", {
    event: hookEventLabel(event),
    scope: isForAll ? translate("core.main.dialogs.hookScopeAll") : projectPath,
    command,
  });
  const question = {
    message: translate("core.main.dialogs.hookTitle"),
    detail: isRisky ? `${detail}\n\n${translate("core.main.dialogs.hookRiskyWarning")}` : detail,
    button: translate("core.main.dialogs.mcpAllowButton"),
  };
  await requireYes(services, question, translate("core.hooks.errors.notApproved"));
}

/** A changed timeout or on/off state needs no confirmation. */
const isNews = (saved: HookEntry | undefined, { command, event, projectPath }: HookInput): boolean =>
  saved?.command !== command || saved.event !== event || saved.projectPath !== projectPath;
