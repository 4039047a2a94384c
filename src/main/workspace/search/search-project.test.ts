/*
 * Holds the three search engines to one common result, then tests searchProject, which chooses
 * among them. The first test gives each engine the same awkward files and a collector of its own,
 * so a difference in parsing or filtering shows. Its ripgrep case needs `rg` installed, because a
 * missing program makes the engine return false. The other tests cover the limit, the order,
 * queries without hits and a missing folder.
 */
import { join } from "node:path";
import { expect, test } from "vitest";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import { readShownFiles } from "../files/shown-files.ts";
import { temporaryFolder, temporaryRepository, writeFiles } from "../git/testing/temporary-repository.ts";
import { HitCollector, type SearchEngine } from "./hit-collector.ts";
import { searchFiles } from "./search-files.ts";
import { searchProject } from "./search-project.ts";
import { searchWithGit } from "./search-with-git.ts";
import { searchWithRipgrep } from "./search-with-ripgrep.ts";

const prefs = { ...defaultPreferences, excludedFolders: ["vendor", "*.min.js", "[old]"] };
const files = {
  "src/a:12:b.ts": "const one = 1;\r\nlook(here);\r\n",
  "src/ğ.ts": `${"x".repeat(400)} look(here)\n`,
  "vendor/c.ts": "look(here)\n",
  "lib/vendor/d.ts": "look(here)\n",
  "src/e.min.js": "look(here)\n",
  "[old]/f.ts": "look(here)\n",
  ".env": "look(here)\n",
  "binary.bin": "look(here)\0\n",
  "-e.txt": "Look(Here)\n",
  "of two\nlines.ts": "look(here)\n",
};

test.each<[string, SearchEngine]>([
  ["ripgrep", searchWithRipgrep],
  ["git", searchWithGit],
  ["no program", searchFiles],
])("with %s, the same lines are found", async (_name, engine) => {
  const project = await temporaryRepository(files);
  await writeFiles(project, { "new.ts": "\nlook(here)\n" });
  const shown = await readShownFiles(project, prefs);
  const hits = new HitCollector(shown, 100);
  expect(await engine({ project, query: "look(here)", prefs, shown, hits })).toBe(true);
  // Sorted here, because engines may report files in any order.
  expect(hits.all.toSorted((one, other) => (one.path < other.path ? -1 : 1))).toEqual([
    { path: "-e.txt", line: 1, text: "Look(Here)" },
    { path: "new.ts", line: 2, text: "look(here)" },
    { path: "of two\nlines.ts", line: 1, text: "look(here)" },
    { path: "src/a:12:b.ts", line: 2, text: "look(here);" },
    { path: "src/ğ.ts", line: 1, text: "x".repeat(300) },
  ]);

  // A new collector, since hits accumulate. The leading hyphen must not turn the query into an
  // option.
  const none = new HitCollector(shown, 100);
  expect(await engine({ project, query: "-nowhere", prefs, shown, hits: none })).toBe(true);
  expect(none.all).toEqual([]);
});

test("a search ends as soon as it has enough", async () => {
  const project = await temporaryFolder();
  // Nine files of 20,000 matching lines; at ripgrep's 50 hits per file, reaching 120 takes at
  // least three files.
  const large = `${"word ".repeat(100)}\n`.repeat(20_000);
  await writeFiles(project, Object.fromEntries(Array.from({ length: 9 }, (_, at) => [`${at}.txt`, large])));
  const limited = { ...prefs, searchMaxResults: 120 };
  const { hits, truncated } = await searchProject(project, "word", limited);
  expect([hits.length, truncated]).toEqual([120, true]);
  expect(hits).toEqual(
    hits.toSorted((one, other) => Number(one.path[0]) - Number(other.path[0]) || one.line - other.line),
  );
  // The last two queries return before an engine starts.
  for (const query of ["other", "word\nx", "word\0"]) {
    expect(await searchProject(project, query, limited)).toEqual({ hits: [], truncated: false });
  }
});

test("a project that is gone has no answer", async () => {
  await expect(searchProject(join(await temporaryFolder(), "gone"), "a", prefs)).rejects.toThrow("Not found");
});
