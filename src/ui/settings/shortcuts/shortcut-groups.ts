/*
 * Supplies what the settings need to show and search a group of shortcuts: its label, its
 * commands, its reference rows and one string of keywords. The lists are filtered from the shared
 * tables on each call and keep the order of those tables.
 */
import { formatAccelerator } from "../../../shared/settings/accelerators.ts";
import {
  effectiveShortcut,
  type ShortcutGroup,
  type ShortcutOverrides,
  shortcutCommands,
  shortcutReference,
} from "../../../shared/settings/shortcuts.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { translate } from "../../../shared/texts/translate.ts";

/**
 * The group values are Turkish words used as identifiers, not as display text. Each maps to the
 * end of a text key, so "Görevler" is looked up as settings.shortcuts.group.tasks.
 */
const labelKeys = {
  "Genel ve editör": "general",
  Görevler: "tasks",
  Sekmeler: "tabs",
  Görünüm: "view",
} as const;

export const groupLabel = (group: ShortcutGroup): string =>
  translate(`settings.shortcuts.group.${labelKeys[group]}`);

export const groupCommands = (group: ShortcutGroup) =>
  shortcutCommands.filter((command) => command.group === group);

export const groupReference = (group: ShortcutGroup) =>
  shortcutReference.filter((row) => row.group === group);

/** The search finds a group by its commands and their keys, written as "⌘K" or as this system shows them. */
export function groupKeywords(group: ShortcutGroup, overrides: ShortcutOverrides): string {
  const platform = detectPlatform();
  const commands = groupCommands(group).flatMap(({ id, title, keywords }) => {
    // Uses the keys in force, so a changed shortcut is found by its new keys.
    const shortcut = effectiveShortcut(id, overrides);
    return [title, formatAccelerator(shortcut, "darwin"), formatAccelerator(shortcut, platform), keywords];
  });
  const reference = groupReference(group).flatMap(({ title, display }) => [translate(title), display]);
  return [groupLabel(group), ...commands, ...reference].join(" ");
}
