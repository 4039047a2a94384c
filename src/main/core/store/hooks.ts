/*
 * Keeps the hooks inside the settings document. Reads go to its current state, and each change
 * hands it a new list, so no copy is held here that could go stale. A hook has to pass validation
 * and the project check before anything is written.
 */
import { randomUUID } from "node:crypto";
import type { HookEntry } from "../../../shared/settings/hooks.ts";
import { validateHook } from "../../../shared/settings/validate-hook.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { replaceEntry } from "./replace-entry.ts";
import type { SettingsDocument } from "./settings-document.ts";

export interface HookStore {
  hooks(): readonly HookEntry[];
  getHook(id: string): HookEntry | undefined;
  /** Throws a message for the person if the hook is invalid. */
  upsertHook(input: unknown): Promise<HookEntry>;
  /** These two return false when there is no such hook. */
  removeHook(id: string): Promise<boolean>;
  toggleHook(id: string, enabled: boolean): Promise<boolean>;
}

export function createHookStore(document: SettingsDocument): HookStore {
  const hooks = () => document.current.hooks;
  // Takes undefined too, since a checked hook may come without an id; that finds nothing.
  const getHook = (id: string | undefined) => hooks().find((hook) => hook.id === id);
  return {
    hooks,
    getHook,
    async upsertHook(input) {
      const checked = validateHook(input);
      if (!checked.ok) throw new Error(checked.error);
      const { projectPath } = checked.value;
      // A path other than `*` has to match a project in the settings exactly.
      if (projectPath !== "*" && !document.current.projects.some(({ path }) => path === projectPath)) {
        throw new Error(translate("core.main.errors.selectValidProject"));
      }
      // An id survives only if a stored hook has it. An unknown one is replaced by a fresh UUID,
      // so callers should go on with the returned hook.
      const hook = { ...checked.value, id: getHook(checked.value.id)?.id ?? randomUUID() };
      await document.change({ hooks: replaceEntry(hooks(), hook) });
      return hook;
    },
    async removeHook(id) {
      if (!getHook(id)) return false;
      await document.change({ hooks: hooks().filter((hook) => hook.id !== id) });
      return true;
    },
    async toggleHook(id, enabled) {
      const hook = getHook(id);
      if (hook) await document.change({ hooks: replaceEntry(hooks(), { ...hook, enabled }) });
      return hook !== undefined;
    },
  };
}
