import type { ShortcutCommandId } from "../../../shared/settings/shortcuts.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";

/** "Hide sidebar (Ctrl+B)", or the label alone for a command without keys. */
export function useWithShortcut(label: string, command: ShortcutCommandId): string {
  const { t } = useLocale();
  const { shortcutLabel } = useWorkbench();
  useWorkbenchState((state) => state.settings?.shortcuts);
  const shortcut = shortcutLabel(command);
  return shortcut ? t("wb.app.withShortcut", { label, shortcut }) : label;
}
