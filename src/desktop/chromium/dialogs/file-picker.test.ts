/*
 * Checks the picker against a real temporary folder, without a dialog. The tables cover what each
 * kind of dialog lists and what a submitted text leads to; the other tests cover missing paths and
 * the names that a new folder may have. The tests share the folder that is filled once at the
 * start, so what one creates remains for those after it.
 */
import { mkdir, mkdtemp, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { beforeAll, expect, test } from "vitest";
import { FilePicker } from "./file-picker.ts";

const json = [{ name: "JSON", extensions: ["json"] }];
let home: string;

beforeAll(async () => {
  home = await mkdtemp(join(tmpdir(), "picker-"));
  await mkdir(join(home, "work/b"), { recursive: true });
  // A directory listing reports this as a link and not as a folder, so it appears among the
  // folders only if the picker follows it.
  await symlink(join(home, "work/b"), join(home, "work/a link"));
  await writeFile(join(home, "work/2.json"), "");
  await writeFile(join(home, "work/10.json"), "");
  await writeFile(join(home, "work/notes.txt"), "");
});

// The expected order is part of the check: folders come before files, and 2 before 10, which plain
// text order would swap. The JSON filter drops `notes.txt`, and a folder dialog drops all files.
test.each([
  { kind: "folder", filters: [], names: ["a link", "b"] },
  { kind: "file", filters: json, names: ["a link", "b", "2.json", "10.json"] },
  { kind: "save", filters: [], names: ["a link", "b", "2.json", "10.json", "notes.txt"] },
] as const)("to pick a $kind, $names are offered", async ({ kind, filters, names }) => {
  // The text starts at the home folder, so the "/" it would otherwise be resolved against has no
  // effect.
  const { entries } = await new FilePicker({ kind, filters, home }).look("~/work/", "/");
  expect(entries.map(({ name }) => name)).toEqual(names);
});

test("a path that leads nowhere is told from one that can't be read", async () => {
  const picker = new FilePicker({ kind: "file", filters: [], home });
  expect(await picker.look("gone/x", home)).toMatchObject({
    folder: join(home, "gone/"),
    problem: "missing",
  });
  // The trailing slash asks for the contents of a file. That fails with another error code than an
  // absent folder but is reported the same way.
  expect(await picker.look("work/notes.txt/", home)).toMatchObject({ problem: "missing" });
});

// All rows use the JSON filter, so when saving, "new" becomes `new.json`, and "2" meets the
// existing `2.json`.
test.each([
  { kind: "folder", text: "work", outcome: { kind: "picked", path: "work" } },
  { kind: "folder", text: "work/notes.txt", outcome: { kind: "missing" } },
  { kind: "file", text: "~/work/2.json", outcome: { kind: "picked", path: "work/2.json" } },
  { kind: "file", text: "work", outcome: { kind: "enter", folder: "work/" } },
  { kind: "file", text: "work/gone.json", outcome: { kind: "missing" } },
  { kind: "save", text: "work/new", outcome: { kind: "picked", path: "work/new.json" } },
  { kind: "save", text: "work/2", outcome: { kind: "replaces", path: "work/2.json", name: "2.json" } },
  { kind: "save", text: "gone/new.json", outcome: { kind: "missing" } },
] as const)("to pick a $kind, $text leads to $outcome.kind", async ({ kind, text, outcome }) => {
  const accepted = await new FilePicker({ kind, filters: json, home }).accept(text, home);
  // The table is built before `beforeAll` has made the home folder, so its paths are relative and
  // completed here.
  const inHome = Object.entries(outcome).map(([key, value]) => {
    return [key, key === "path" || key === "folder" ? join(home, value) : value];
  });
  expect(accepted).toEqual(Object.fromEntries(inHome));
});

test("a new folder lies in the one that is shown, and nowhere else", async () => {
  const picker = new FilePicker({ kind: "folder", filters: [], home });
  expect(await picker.createFolder(`${home}/`, "new")).toBe(join(home, "new/"));
  // "new" exists by now, an empty name is the shown folder itself, ".." is its parent, and "x/y"
  // would lie one level deeper.
  for (const name of ["new", "", "..", "x/y"])
    expect(await picker.createFolder(`${home}/`, name)).toBe(undefined);
});
