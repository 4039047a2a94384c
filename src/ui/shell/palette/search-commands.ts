/*
 * Ranks commands against what was typed, comparing folded text on both sides. `commandScore` tries
 * the kinds of match from best to worst and returns at the first that fits, each kind starting
 * from a higher base. `filterCommands` scores the available commands, drops those without a match
 * and sorts the rest.
 */
import type { ShortcutGroup } from "../../../shared/settings/shortcuts.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { foldSearchText } from "../../base/format/fold-search-text.ts";
import type { CommandEntry } from "../workbench/commands.ts";

/**
 * `satisfies` makes a group without a label a compile error and still keeps the literal keys.
 */
const groupLabels = {
  "Genel ve editör": "wb.commandPalette.groupGeneral",
  Görevler: "wb.commandPalette.groupTasks",
  Sekmeler: "wb.commandPalette.groupTabs",
  Görünüm: "wb.commandPalette.groupView",
} as const satisfies Record<ShortcutGroup, string>;

export const commandGroupLabel = (group: ShortcutGroup): string => translate(groupLabels[group]);

/** The lower the better; -1 for no match. A title's beginning counts most, scattered letters least. */
export function commandScore(
  { title, group, keywords }: Pick<CommandEntry, "title" | "group" | "keywords">,
  query: string,
): number {
  const wanted = foldSearchText(query).replace(/\s+/g, " ").trim();
  if (wanted === "") return 0;
  const name = foldSearchText(title);
  if (name.startsWith(wanted)) return name.length - wanted.length;
  // The space in front limits this to the start of a later word.
  const word = name.indexOf(` ${wanted}`);
  if (word >= 0) return 20 + word;
  const inside = name.indexOf(wanted);
  if (inside >= 0) return 60 + inside;
  // The group counts under its stored name and its translated label. The position includes the
  // title, which comes first.
  const about = foldSearchText([title, group, commandGroupLabel(group), keywords].join(" ")).indexOf(wanted);
  if (about >= 0) return 160 + about;

  // The letters must occur in the title in this order. "giyi" finds g at 0 and the next i at 9,
  // skipping 8, then y and i directly: 408.
  let position = 0;
  let gaps = 0;
  for (const letter of wanted.replaceAll(" ", "")) {
    const found = name.indexOf(letter, position);
    if (found < 0) return -1;
    gaps += found - position;
    position = found + 1;
  }
  return 400 + gaps;
}

export function filterCommands(commands: readonly CommandEntry[], query: string): readonly CommandEntry[] {
  const available = commands.filter((command) => command.available);
  // Without a query the given order stays; otherwise equal scores put the shorter title first.
  if (query.trim() === "") return available;
  return available
    .map((command) => ({ command, score: commandScore(command, query) }))
    .filter(({ score }) => score >= 0)
    .toSorted((a, b) => a.score - b.score || a.command.title.length - b.command.title.length)
    .map(({ command }) => command);
}
