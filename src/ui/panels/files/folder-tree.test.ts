/*
 * Checks which listing errors reach the user and how changed paths spread to their folders. The
 * first test drives a real folder tree over a map that stands for the disk, changing the map
 * between refreshes.
 */
import { expect, test } from "vitest";
import { noReview } from "../../../shared/projects/changes.ts";
import { createFolderTree, shownError, treeRows, withAncestors } from "./folder-tree.ts";

test("a folder that was deleted while expanded leaves no error; a vanished project does", async () => {
  const src = { name: "src", path: "src", dir: true };
  const folders = new Map([
    ["", [src]],
    ["src", [{ name: "a.ts", path: "src/a.ts", dir: false }]],
  ]);
  const tree = createFolderTree(
    {
      getReview: async () => noReview,
      async listDir(_root, folder) {
        const entries = folders.get(folder);
        return entries ? { ok: true, entries } : { ok: false, error: `"${folder}" is gone` };
      },
    },
    "/p",
  );
  const shown = async () => {
    await tree.refresh();
    const rows = treeRows(tree.store.get());
    return [rows.map(({ path }) => path), shownError(tree.store.get().errors, rows)];
  };
  await tree.toggle("src");
  expect(await shown()).toEqual([["src", "src/a.ts"], undefined]);
  // "src" is still expanded, so the refresh asks for it and records an error, but no row has that
  // path any more.
  folders.set("", []).delete("src");
  expect(await shown()).toEqual([[], undefined]);
  // The root has no row either, yet its error is shown, since the empty path is let through.
  folders.clear();
  expect(await shown()).toEqual([[], '"" is gone']);
});

test("a changed file marks every folder above it", () => {
  expect([...withAncestors(["a/b/c.ts", "a/d.ts"])].sort()).toEqual(["a", "a/b", "a/b/c.ts", "a/d.ts"]);
});
