/** How well a path fits a query in small letters without spaces: 0 is best, -1 is no match. */
function fuzzyPathScore(path: string, query: string): number {
  const text = path.toLowerCase();
  const nameStart = text.lastIndexOf("/") + 1;
  const inName = text.indexOf(query, nameStart);
  if (inName === nameStart) return text.length - nameStart - query.length;
  if (inName > 0) return 50 + inName - nameStart;
  const inPath = text.indexOf(query);
  if (inPath >= 0) return 200 + inPath;

  let gaps = 0;
  let from = 0;
  for (const character of query) {
    const index = text.indexOf(character, from);
    if (index < 0) return -1;
    gaps += index - from;
    from = index + character.length;
  }
  return 500 + gaps;
}

interface Match {
  readonly path: string;
  readonly score: number;
}

const isBetter = (a: Match, b: Match): boolean =>
  a.score < b.score || (a.score === b.score && a.path.length < b.path.length);

/** The best matches, shorter paths first among equals. Only these are sorted: a project may have 50,000 files. */
export function filterPaths(paths: readonly string[], query: string, limit = 50): readonly string[] {
  const wanted = query.toLowerCase().replaceAll(/\s+/g, "");
  if (wanted === "") return paths.slice(0, limit);
  const best: Match[] = [];
  for (const path of paths) {
    const match = { path, score: fuzzyPathScore(path, wanted) };
    const last = best[limit - 1];
    if (match.score < 0 || (last && !isBetter(match, last))) continue;
    let place = Math.min(best.length, limit - 1);
    for (; place > 0; place--) {
      const before = best[place - 1];
      if (!before || !isBetter(match, before)) break;
      best[place] = before;
    }
    best[place] = match;
  }
  return best.map(({ path }) => path);
}
