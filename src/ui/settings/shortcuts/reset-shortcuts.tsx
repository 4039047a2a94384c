/*
 * Draws the button that resets all shortcuts at once, by saving an empty map of overrides under
 * the status key "shortcuts"; the save is started and not awaited.
 */
import { Button } from "../../base/controls/button.tsx";
import { UndoIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { keepFocusNearby } from "../keep-focus-nearby.ts";
import { useSettings } from "../settings-context.ts";

export function ResetShortcuts() {
  const { t } = useLocale();
  const { save } = useSettings();
  return (
    <Button
      isSmall
      icon={<UndoIcon size={13} />}
      onClick={() => keepFocusNearby(() => void save("shortcuts", { shortcuts: {} }))}
    >
      {t("settings.shortcuts.customized.resetAll")}
    </Button>
  );
}
