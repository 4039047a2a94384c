import type { Handlers } from "../../bridge/operations.ts";
import { translate } from "../../shared/texts/translate.ts";
import type { SystemIntegration } from "../core/system/system-integration.ts";

export const systemHandlers = (
  system: Pick<SystemIntegration, "shortcutStatus" | "facilities" | "notify">,
): Handlers<"system"> => ({
  shortcutStatus: () => system.shortcutStatus(),
  systemFacilities: () => system.facilities(),

  /** Shown whatever the preferences say: the person wants to see whether the desktop shows anything. */
  testNotification() {
    const title = translate("core.main.notifyTest.title");
    const body = translate("core.main.notifyTest.body");
    system.notify({ kind: "done", threadId: "", title, body }, true);
    return {};
  },
});
