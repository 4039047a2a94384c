/*
 * Shows paths and opens targets through the desktop, where a path to be shown must lie inside a
 * known root.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { Desktop } from "../../desktop/desktop.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { KnownFolders } from "./support/known-folders.ts";
import { openTarget } from "./support/open-target.ts";

export const openingHandlers = (
  desktop: Pick<Desktop, "openAddress" | "openPath" | "revealPath" | "facts">,
  { isInsideKnownRoot }: Pick<KnownFolders, "isInsideKnownRoot">,
): Handlers<"opening"> => ({
  async revealPath(path) {
    if (!(await isInsideKnownRoot(path))) throw new Error(translate("core.main.errors.notInsideProject"));
    await desktop.revealPath(path);
    return {};
  },
  // Spaces around the target are dropped first, and "revealed" appears in the answer only when
  // openTarget reports it.
  openTarget: async (target) => ((await openTarget(target.trim(), desktop)) ? { revealed: true } : {}),
});
