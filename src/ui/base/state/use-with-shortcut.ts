import { formatAccelerator } from "../../../shared/settings/accelerators.ts";
import { nameCurrentKeys } from "../../../shared/settings/name-current-keys.ts";
import { effectiveShortcut, type ShortcutCommandId } from "../../../shared/settings/shortcuts.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { useLocale } from "./locale.tsx";
import { usePreference } from "./preferences.ts";

/** "Hide sidebar (Ctrl+B)", or the label alone for a command without keys. */
export function useWithShortcut(label: string, command: ShortcutCommandId): string {
  const { t } = useLocale();
  const shortcut = useShortcutLabel(command);
  return shortcut ? t("wb.app.withShortcut", { label, shortcut }) : label;
}

/** "New tab (Ctrl+T)" with the keys that the command has now. */
export function useCurrentKeys(text: string): string {
  return nameCurrentKeys(text, usePreference("shortcuts"), detectPlatform());
}

/** The keys of a command as the person reads them; empty when it has none. */
export function useShortcutLabel(command: ShortcutCommandId): string {
  return formatAccelerator(effectiveShortcut(command, usePreference("shortcuts")), detectPlatform());
}
