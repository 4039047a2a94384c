/** The person's own lists of commands: those that may run, and those that never may. */
import type { Place } from "../place.ts";
import { plainForms } from "../shell/plain-forms.ts";
import { beginsWithWildcard, readCommand } from "../shell/read-command.ts";
import { quotedForPosixOnly } from "../shell/windows-line.ts";
import { isReadOnlySegment } from "./read-only.ts";

/** Every part of the command only reads, or is an entry of the list, perhaps with more arguments. */
export function matchesAllowList(command: string, entries: readonly string[], place: Place): boolean {
  const allowed = entries.map(singleBlanks).filter(Boolean);
  if (allowed.length === 0) return false;
  if (place.platform === "win32" && quotedForPosixOnly.test(command)) return false;
  return (
    readCommand(command)?.every(
      (segment) =>
        isReadOnlySegment(segment, place) ||
        (!segment.words.some(beginsWithWildcard) &&
          allowed.some((entry) => segment.text === entry || segment.text.startsWith(`${entry} `))),
    ) ?? false
  );
}

/** Returns the first entry, normalised, that appears anywhere in one of the texts. */
export function firstListedCommand(texts: readonly string[], entries: readonly string[]): string | undefined {
  const blocked = entries.map((entry) => singleBlanks(entry).toLowerCase()).filter(Boolean);
  if (blocked.length === 0) return undefined;
  for (const text of texts.flatMap((each) => plainForms(each))) {
    const lower = text.toLowerCase();
    const possible = blocked.filter((entry) => entry.split(" ").every((word) => lower.includes(word)));
    if (possible.length === 0) continue;
    const searched = singleBlanks(lower);
    const found = possible.find((entry) => searched.includes(entry));
    if (found !== undefined) return found;
  }
  return undefined;
}

/** Blanks that are single already stay untouched, which keeps long texts quick. */
const singleBlanks = (text: string) => text.replace(/ ?[^\S ]\s*| {2,}\s*/g, " ").trim();
