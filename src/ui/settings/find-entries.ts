import { foldSearchText } from "../base/format/fold-search-text.ts";
import type { SectionId } from "./sections.ts";
import type { SettingsEntry, SettingsFacts, SettingsPage } from "./settings-page.ts";

export interface SectionEntries {
  readonly section: SectionId;
  readonly entries: readonly SettingsEntry[];
}

/** Returns the existing sections, each with its visible rows. */
export const gatherEntries = (
  pages: readonly SettingsPage[],
  facts: SettingsFacts,
): readonly SectionEntries[] =>
  pages
    .map(({ section, entries }) => ({ section, entries: entries(facts) }))
    .filter(({ entries }) => entries.length > 0)
    .map(({ section, entries }) => ({ section, entries: entries.filter(({ node }) => node !== null) }));

/**
 * Returns every section with its rows that match the query, including sections without a match. An empty
 * query gives each section's own rows.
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

/** Normalised once per entry and cached, not on every keystroke. */
function searchText(entry: SettingsEntry): string {
  const known = searchTexts.get(entry);
  if (known !== undefined) return known;
  const text = foldSearchText(`${entry.title} ${entry.description ?? ""} ${entry.keywords ?? ""}`);
  searchTexts.set(entry, text);
  return text;
}
