/*
 * Tests the export and import of settings, the export of tasks and the measuring of folders on
 * real files. Each test gets its own temporary folder, which also plays the home folder during
 * imports. Settings travel from one test store through a JSON file into a second, fresh store, so
 * what arrives can only have come from the file.
 */
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import type { ThreadState } from "../../shared/threads/thread.ts";
import { folderSize } from "../core/folder-size.ts";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
import { exportThreads, fileNameFor } from "./support/export-threads.ts";
import { readSettings, writeSettings } from "./support/transfer-settings.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "data-"));
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * Imports into a new store and returns it with the answer, so a test can compare what was reported
 * with what was applied. Paths ending in .ssh count as sensitive here.
 */
const importInto = async (home: string, path: string) => {
  const settings = await openTestStore();
  const rules = { home, isSensitive: async (path: string) => path.endsWith(".ssh") };
  return { settings, answer: await readSettings(path, settings, rules) };
};

test("settings go to another computer without what loosens or runs anything", async () => {
  const project = join(folder, "project");
  await mkdir(project);
  const settings = await openTestStore();
  // One harmless preference and one that loosens approval: the theme should travel, the mode
  // should not.
  await settings.setPreferences({ theme: "dark", mode: "full" });
  await settings.setConnection("https://one.example", "the key");
  await settings.saveProfile("Work");
  await settings.addProject(project);
  await settings.renameProject(project, "Shop");
  await settings.setProjectInstructions(project, "Be brief.");
  await settings.setProjectEnvironment(project, "make setup", []);
  const path = join(folder, "settings.json");
  await writeSettings(path, settings);
  // The key must not even be in the file, whatever the import would do with it.
  expect(await readFile(path, "utf8")).not.toContain("the key");

  const { settings: other, answer } = await importInto(folder, path);
  expect(answer).toMatchObject({ applied: 1, projects: 1, profiles: 1, path });
  // What is left out is named in the answer, so the person can be told.
  expect(answer.skipped).toEqual(["mode", "projectInstructions", "projectEnvironment"]);
  // The mode is "auto" although "full" was set in the first store, as the import skipped it.
  expect(other.prefs()).toMatchObject({ theme: "dark", mode: "auto" });
  // toEqual would fail on leftover instructions or a setup command, so this also proves that they
  // didn't come along.
  expect(other.projects()).toEqual([{ path: project, name: "Shop" }]);
});

test("imported projects keep their order", async () => {
  const projects = ["first", "second", "third"].map((name) => ({ path: join(folder, name), name }));
  // The folders have to exist, since missing ones are not imported.
  for (const project of projects) await mkdir(project.path);
  const path = join(folder, "settings.json");
  await writeFile(path, JSON.stringify({ orvaneSettings: 1, projects }));
  expect((await importInto(folder, path)).settings.projects()).toEqual(projects);
});

test("an imported list adds no folder that holds more than a project", async () => {
  const path = join(folder, "settings.json");
  await mkdir(join(folder, ".ssh"));
  // A link back to the home folder: its own path looks like a project inside home, but its target
  // is home itself.
  await symlink(folder, join(folder, "link"));
  await writeFile(join(folder, "file"), "");
  // In order: the root, home, a link to home, a sensitive folder, a file, a missing path and a
  // relative path.
  const projects = ["/", folder, `${folder}/link`, `${folder}/.ssh`, `${folder}/file`, `${folder}/gone`, "a"];
  const file = { orvaneSettings: 1, projects: projects.map((each) => ({ path: each })) };
  await writeFile(path, JSON.stringify(file));
  // Seven refused entries give a single "projects" in skipped.
  expect((await importInto(folder, path)).answer).toMatchObject({ projects: 0, skipped: ["projects"] });
});

test.each([
  ["{", "This file is not valid JSON."],
  [undefined, "This file is not valid JSON."],
  ['{"orvaneSettings": "1"}', "This is not a settings file exported from Tavrino."],
])("%s is no settings file", async (text, message) => {
  const path = join(folder, "settings.json");
  // Without text no file is written, so the second case covers a path that can't be read. The
  // third has the right field, but as a string instead of a number.
  if (text !== undefined) await writeFile(path, text);
  await expect(importInto(folder, path)).rejects.toThrow(message);
});

test("tasks of one title become files of their own", async () => {
  const thread = (id: string) => ({ summary: { id, title: "Çalış" }, items: [] }) as unknown as ThreadState;
  // The folder "new" doesn't exist yet, so the export has to create it. The save dialog acts as if
  // dismissed.
  const dialogs = { pickPath: async () => join(folder, "new"), pickSavePath: async () => undefined };
  expect(await exportThreads([thread("1234567"), thread("7654321")], dialogs)).toEqual({
    count: 2,
    path: join(folder, "new"),
  });
  // Both titles give "calis", and the first six characters of the id keep the files apart:
  // "1234567" becomes "123456".
  expect(await readFile(join(folder, "new/calis-123456.md"), "utf8")).toContain("# Çalış");
  expect(await readFile(join(folder, "new/calis-765432.md"), "utf8")).toContain("# Çalış");
  // A single task asks for a file instead of a folder, and a dismissed dialog counts as nothing
  // exported.
  expect(await exportThreads([thread("1")], dialogs)).toEqual({ count: 0, path: "" });
  await expect(exportThreads([], dialogs)).rejects.toThrow("No tasks found to export.");
});

test.each([
  ["Çalışma Notları — v2", "calisma-notlari-v2"],
  ["!!!", "gorev"],
  ["a".repeat(60), "a".repeat(48)],
])("%s is saved as %s", (title, name) => {
  // The cases cover letters turned into plain ASCII with one hyphen per gap, the fallback for a
  // title without usable characters, and the cut at 48.
  expect(fileNameFor(title)).toBe(name);
});

test("the size of a folder has all that lies below it, but not behind links", async () => {
  await mkdir(join(folder, "a/b"), { recursive: true });
  await writeFile(join(folder, "a/b/one"), "12345");
  await writeFile(join(folder, "two"), "123");
  await symlink(join(folder, "two"), join(folder, "link"));
  // Five bytes in a/b/one and three in two make 8. Following the link would count two again and
  // give 11.
  expect(await folderSize(folder)).toBe(8);
  expect(await folderSize(join(folder, "missing"))).toBe(0);
});
