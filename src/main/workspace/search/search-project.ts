import type { SearchHit, SearchResult } from "../../../shared/projects/files.ts";
import { type FilePreferences, readShownFiles } from "../files/shown-files.ts";
import { HitCollector } from "./hit-collector.ts";
import { searchFiles } from "./search-files.ts";
import { searchWithGit } from "./search-with-git.ts";
import { searchWithRipgrep } from "./search-with-ripgrep.ts";

/** Looks for a text in the project's files, with the best of the programs that this computer has. */
export async function searchProject(
  project: string,
  query: string,
  prefs: FilePreferences,
): Promise<SearchResult> {
  const shown = await readShownFiles(project, prefs);
  const limit = prefs.searchMaxResults;
  // No line contains these characters, and search programs give them a special meaning.
  if (/[\0\n]/.test(query)) return { hits: [], truncated: false };
  for (const search of [searchWithRipgrep, searchWithGit, searchFiles]) {
    const hits = new HitCollector(shown, limit);
    if (!(await search({ project, query, prefs, shown, hits }))) continue;
    return { hits: hits.all.toSorted(inOrder), truncated: hits.isFull };
  }
  return { hits: [], truncated: false };
}

/** Ripgrep reads files in parallel and reports them in any order. */
const inOrder = (one: SearchHit, other: SearchHit): number =>
  one.path === other.path ? one.line - other.line : one.path < other.path ? -1 : 1;
