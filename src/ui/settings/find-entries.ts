import { foldSearchText } from "../base/format/fold-search-text.ts";
import type { SectionId } from "./sections.ts";
import type { SettingsEntry, SettingsFacts, SettingsPage } from "./settings-page.ts";

export interface SectionEntries {
  readonly section: SectionId;
  readonly entries: readonly SettingsEntry[];
}

/** The sections that there are, each with the rows that have something to show. */
export const gatherEntries = (
  pages: readonly SettingsPage[],
  facts: SettingsFacts,
): readonly SectionEntries[] =>
  pages
    .map(({ section, entries }) => ({ section, entries: entries(facts) }))
    .filter(({ entries }) => entries.length > 0)
    .map(({ section, entries }) => ({ section, entries: entries.filter(({ node }) => node !== null) }));

/**
 * Every section with the rows that hold the words, also those without any. With nothing to search for, the
 * rows are those of the section itself.
 */
export function findEntries(sections: readonly SectionEntries[], query: string): readonly SectionEntries[] {
  const wanted = foldSearchText(query.trim());
  const isFound = (entry: SettingsEntry) =>
    isSearch(query)
      ? entry.onlyIn !== "section" && searchText(entry).includes(wanted)
      : entry.onlyIn !== "search";
  return sections.map(({ section, entries }) => ({ section, entries: entries.filter(isFound) }));
}

export const isSearch = (query: string): boolean => query.trim() !== "";

const searchTexts = new WeakMap<SettingsEntry, string>();

/** Folded once for each entry, and not again with every letter that is typed. */
function searchText(entry: SettingsEntry): string {
  const known = searchTexts.get(entry);
  if (known !== undefined) return known;
  const text = foldSearchText(`${entry.title} ${entry.description ?? ""} ${entry.keywords ?? ""}`);
  searchTexts.set(entry, text);
  return text;
}
