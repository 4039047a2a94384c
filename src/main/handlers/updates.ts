import type { Handlers } from "../../bridge/operations.ts";
import type { Lazy } from "../../shared/lazy.ts";
import type { Updates } from "../core/updates/open-updates.ts";

export const updateHandlers = (updates: Lazy<Updates>): Handlers<"updates"> => ({
  availableUpdate: async () => (await updates.get()).checks.availableUpdate(),
  checkForUpdate: async () => (await updates.get()).checks.checkForUpdate(),
  // Every window asks as it opens, which is no reason to load the updater.
  updateStatus: async () => (await updates.peek())?.updater.current() ?? { phase: "idle" },
  installUpdate: async (force) => (await updates.get()).updater.install(force === true),
  cancelUpdateInstall: async () => (await updates.get()).updater.cancelInstall(),
});
