import { formatAccelerator } from "../../../shared/settings/accelerators.ts";
import {
  findShortcutConflict,
  type ShortcutCommandId,
  type ShortcutOverrides,
} from "../../../shared/settings/shortcuts.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** Says what has the keys already, if anything has. Without `id`, they are wanted for something else than a command. */
export function refuseTakenKeys(
  accelerator: string,
  overrides: ShortcutOverrides,
  id?: ShortcutCommandId,
): string | undefined {
  const platform = detectPlatform();
  const conflict = findShortcutConflict(id, accelerator, overrides, platform);
  if (!conflict) return undefined;
  const key = conflict.kind === "reserved" ? "conflictReserved" : "conflictCommand";
  const names = { shortcut: formatAccelerator(accelerator, platform), title: conflict.title };
  return translate(`settings.shortcuts.${key}`, names);
}
