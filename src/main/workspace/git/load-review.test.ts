/*
 * Checks that loadReview copes with files that disappear while it works, in temporary repositories
 * where the removal is timed from inside a mocked read or a filter that git runs.
 */
import { readFile, rm } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { loadReview } from "./load-review.ts";
import { plainGit, temporaryRepository, writeFiles } from "./testing/temporary-repository.ts";

// Spied functions keep their real behaviour until a test replaces one.
vi.mock("node:fs/promises", { spy: true });

test("a new file that vanishes just before it is read is left out", async () => {
  const folder = await temporaryRepository({ "a.txt": "one\n" });
  await writeFiles(folder, { "gone.txt": "one\n", "here.txt": "one\n" });
  const gone = join(folder, "gone.txt");
  // Calling the mocked readFile from its own replacement would recurse endlessly.
  const { readFile: read } = await vi.importActual<{ readFile: typeof readFile }>("node:fs/promises");
  vi.mocked(readFile).mockImplementation(async (path, ...options) => {
    // Git has already listed the file and lstat has found it, so the read fails with ENOENT.
    if (path === gone) await rm(gone);
    return read(path, ...options);
  });
  expect((await loadReview(folder))?.files.map(({ path }) => path)).toEqual(["here.txt"]);
});

test("a changed file that vanishes while git compares it is listed as deleted", async () => {
  const folder = await temporaryRepository({ "a.txt": "one\n", "b.txt": "one\n" });
  await plainGit(folder, "config", "--global", "filter.vanish.clean", "rm -f b.txt; cat");
  // Attributes kept inside .git don't show up as another new file.
  await writeFiles(folder, {
    "a.txt": "another\n",
    "b.txt": "another\n",
    ".git/info/attributes": "a.txt filter=vanish\n",
  });
  const review = await loadReview(folder);
  expect(review?.files.map(({ path, status }) => [path, status])).toEqual([
    ["a.txt", "M"],
    ["b.txt", "D"],
  ]);
});
