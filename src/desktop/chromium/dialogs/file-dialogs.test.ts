/*
 * Opens real file dialogs over one shared window and works them with keys from `xdotool` and
 * scripts evaluated in the page. Each test starts a pick without awaiting it, waits for the
 * dialog, acts on it and only then awaits the result, because the promise settles once the dialog
 * is answered or closed. The shell's folder serves as home and holds `work/site` and
 * `work/a.json`.
 */
import { execFile } from "node:child_process";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { promisify } from "node:util";
import { afterAll, beforeAll, expect, test } from "vitest";
import {
  evaluate,
  openedDialog,
  openShell,
  showForInput,
  type TestShell,
} from "../../../../tests/support/open-shell.ts";
import type { Desktop } from "../../desktop.ts";
import type { ChromiumWindow } from "../chromium-window.ts";
import { createFileDialogs } from "./file-dialogs.ts";

const run = promisify(execFile);
let shell: TestShell;
let window: ChromiumWindow;
let home: string;
let dialogs: Pick<Desktop, "pickPaths" | "pickSavePath">;
/** The scripted answers to "replace?" questions. */
const answers: number[] = [];

beforeAll(async () => {
  shell = await openShell();
  shell.pages.set("/", "<p>Hello</p>");
  window = await shell.open("/");
  await showForInput(window);
  home = shell.folder;
  await mkdir(join(home, "work/site"), { recursive: true });
  await writeFile(join(home, "work/a.json"), "");
  // With no scripted answer left, a question is answered with its cancel index, so an unplanned
  // one refuses instead of hanging.
  dialogs = createFileDialogs(shell.shell, home, async ({ cancelIndex }) => answers.shift() ?? cancelIndex);
});

afterAll(() => shell.close());

const press = (...keys: string[]) => run("xdotool", ["key", "--delay", "30", ...keys]);

const path = "document.querySelector('input').value";

test("a folder is found by writing, completing and choosing", async () => {
  const picked = dialogs.pickPaths({ window, kind: "folder" });
  const dialog = await openedDialog(shell);
  await run("xdotool", ["type", "wo"]);
  // The page looks up entries asynchronously, so Tab has to wait until "wo" has narrowed the list
  // to `work`.
  await expect.poll(() => evaluate(dialog, "document.querySelectorAll('[role=option]').length")).toBe(1);
  await press("Tab");
  await expect.poll(() => evaluate(dialog, path)).toBe(join(home, "work/"));
  await press("Down");
  await expect.poll(() => evaluate(dialog, path)).toBe(join(home, "work/site"));
  await evaluate(dialog, "document.querySelector('.primary').click()");
  expect(await picked).toEqual([join(home, "work/site")]);
});

test("a file is replaced only after a question", async () => {
  const picked = dialogs.pickSavePath({ window, defaultPath: join(home, "work/a.json") });
  await openedDialog(shell);
  // 1 presses Cancel and 0 presses Replace, in the order of the buttons in `mayReplace`.
  answers.push(1, 0);
  await press("Return");
  // The first Return has used up the 1 and left the dialog open. Without this wait the second
  // Return could arrive before the first question was answered.
  await expect.poll(() => answers).toEqual([0]);
  await press("Return");
  expect(await picked).toBe(join(home, "work/a.json"));
});

test("a dialog that is closed picks nothing", async () => {
  const picked = dialogs.pickPaths({ window, kind: "file" });
  await openedDialog(shell);
  await press("Escape");
  expect(await picked).toEqual([]);
});
