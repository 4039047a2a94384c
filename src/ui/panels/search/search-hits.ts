import type { SearchHit } from "../../../shared/projects/files.ts";

/** As much of a line as fits before the match in a narrow sidebar. */
const maxLeadLength = 14;

/** Files in the order of their first hit. */
export function groupByFile(hits: readonly SearchHit[]): ReadonlyMap<string, readonly SearchHit[]> {
  const groups = new Map<string, SearchHit[]>();
  for (const hit of hits) {
    const group = groups.get(hit.path);
    if (group) group.push(hit);
    else groups.set(hit.path, [hit]);
  }
  return groups;
}

/** Splits a line at the first match, ignoring case. A long lead is cut, so that the match can be seen. */
export function splitAtMatch(
  line: string,
  query: string,
): readonly [before: string, match: string, after: string] {
  const text = line.trim();
  // Lower-casing can change a text's length, and with it the position.
  const found = new RegExp(query.replace(/[\\^$.*+?()[\]{}|]/g, "\\$&"), "iu").exec(text);
  if (!found) return [text, "", ""];
  const lead = [...text.slice(0, found.index)];
  const before = lead.length > maxLeadLength ? `…${lead.slice(1 - maxLeadLength).join("")}` : lead.join("");
  return [before, found[0], text.slice(found.index + found[0].length)];
}
