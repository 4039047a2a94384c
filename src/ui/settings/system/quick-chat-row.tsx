import { useEffect } from "react";
import { Button } from "../../base/controls/button.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ActionRow } from "../rows/action-row.tsx";
import { useEdits } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";

/** The main process registers a shortcut after it has confirmed the save. */
const registrationMs = 400;

export function QuickChatRow() {
  const { t } = useLocale();
  return (
    <>
      <ActionRow
        title={t("settings.system.quickChatOpen.rowTitle")}
        description={t("settings.system.quickChatOpen.desc")}
        action={
          <Button isSmall onClick={() => void window.orvane.toggleQuickWindow()}>
            {t("settings.system.quickChatOpen.button")}
          </Button>
        }
      />
      <ShortcutConflicts />
    </>
  );
}

/** Says which of the two system-wide shortcuts could not be registered. */
function ShortcutConflicts() {
  const { t } = useLocale();
  const { value: status, reload } = useQuery(window.orvane.shortcutStatus);
  // A chosen value shows before it is stored, so the end of its save counts as a change too.
  const shortcuts = useEdits(({ settings, statuses }) =>
    [
      settings.globalShortcut,
      settings.quickChatShortcut,
      statuses.globalShortcut,
      statuses.quickChatShortcut,
    ].join(),
  );
  // biome-ignore lint/correctness/useExhaustiveDependencies: the status follows the two shortcuts
  useEffect(() => {
    void reload();
    const timer = setTimeout(reload, registrationMs);
    return () => clearTimeout(timer);
  }, [shortcuts, reload]);

  if (!status?.global && !status?.quick) return null;
  const { global, quick } = status;
  const isSameKey = quick?.reason === "same_as_global_shortcut";
  return (
    <>
      {global && (
        <Notice tone="error">
          {t("settings.system.quickChatOpen.conflictGlobal", { key: global.accelerator })}
        </Notice>
      )}
      {quick && (
        <Notice tone="error">
          {t("settings.system.quickChatOpen.conflictQuick", {
            key: quick.accelerator,
            reason: t(`settings.system.quickChatOpen.${isSameKey ? "reasonSame" : "reasonOs"}`),
          })}
        </Notice>
      )}
    </>
  );
}
