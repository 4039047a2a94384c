/*
 * These tests break something the application depends on and check that it says so and loses no
 * more than it must. The faults are made from outside, by replacing files and folders in the data
 * folder or by supplying a browser that fails. Faults met while running are repaired afterwards,
 * and the notice has to go or change without a further action in the window. Faults met at the
 * start are put in place before a restart.
 */
import { mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { expect } from "vitest";
import { runChild } from "../src/shared/node/run-child.ts";
import { ensureBuilt } from "../tools/build.ts";
import type { Application } from "./support/application.ts";
import { messageBox, startTask, test } from "./support/connected-test.ts";
import { hideAgents } from "./support/hide-agents.ts";

/**
 * A log that does not exist yet reads as empty, so a poll can keep asking until the first error is
 * written.
 */
const errorLog = ({ dataFolder }: Application) =>
  readFile(join(dataFolder, "logs/errors.log"), "utf8").catch(() => "");

test("a browser that can't start ends the application with its own error", async ({ folder }) => {
  const browser = join(folder, "browser");
  await writeFile(browser, "#!/bin/sh\necho 'no such library' >&2\nexit 3\n", { mode: 0o755 });
  const env = { ...(await hideAgents(folder)), XDG_RUNTIME_DIR: folder, TAVRINO_BROWSER: browser };
  const { main } = await ensureBuilt();
  // The second start would end silently if the first one were still there.
  for (const _start of [1, 2]) {
    // The starts run one after the other. Both must pass on the exit code 3 and the text that the
    // script wrote to stderr, and end with code 1 themselves.
    const { code, stderr } = await runChild(process.execPath, [main], { env });
    expect(String(stderr)).toMatch(/can't start or keeps crashing: .*exit code 3\)\nno such library/);
    expect(code).toBe(1);
  }
});

test("a task that can't be saved says so, until it is saved again", async ({ application, gateway }) => {
  const { page, dataFolder } = application;
  const threads = join(dataFolder, "threads");
  gateway.answer({ text: "First answer." }, { text: "Second answer." });
  await startTask(page, "Keep this");
  await page.getByText("First answer.").waitFor();
  // The first save has to be finished, or there might be no folder to move away.
  await expect.poll(() => readdir(threads)).toEqual([expect.stringMatching(/\.json$/)]);

  await rename(threads, `${threads}-away`);
  // An ordinary file in the folder's place makes writing below it fail, and the folder can't be
  // created again while the file is there.
  await writeFile(threads, "");
  await messageBox(page).fill("And this");
  await messageBox(page).press("Enter");
  await page.getByText("This task is not being saved").waitFor();
  // The folder itself is made again.
  await rm(threads);
  // No further message is sent, so the application has to retry by itself.
  await page.getByText("This task is being saved again.").waitFor();
});

test("damaged files are named, and a damaged item costs only itself", async ({ application }) => {
  const { dataFolder } = application;
  const summary = { id: "damaged", title: "Damaged task", projectPath: dataFolder, updatedAt: Date.now() };
  // The first item has no text and the second has null among its attachments, while the third is
  // sound and must still be readable.
  const items = [
    { kind: "user", id: "1" },
    { kind: "user", id: "2", text: "Broken card", attachments: [null] },
    { kind: "assistant", id: "3", text: "Still readable." },
  ];
  await mkdir(join(dataFolder, "threads"), { recursive: true });
  await writeFile(join(dataFolder, "threads/damaged.json"), JSON.stringify({ summary, items }));
  // JSON that stops in the middle of a string, so the file can't be parsed at all.
  await writeFile(join(dataFolder, "threads/cut.json"), '{"summary":{"id":"cu');
  // An empty file is enough here: its presence makes the next start report the hang.
  await writeFile(join(dataFolder, "window-hangs"), "");
  await application.restart();

  const { page } = application;
  await page.getByRole("alert").getByText("The window had stopped responding").waitFor();
  const banner = page.getByRole("alert").filter({ hasText: "cut.json" });
  await banner.getByRole("button", { name: "Close" }).click();
  await page.evaluate(() => window.orvane.openThreadWindow("damaged"));
  await expect.poll(() => application.windows()).toHaveLength(2);
  // The poll has already made sure of two windows. The fallback satisfies the type, as an index
  // may give undefined.
  const second = application.windows()[1] ?? page;
  await second.getByText("Still readable.").waitFor();
  await second.getByText("This could not be shown").waitFor();
  // The notice was closed in the first window, and a window opened later must not show it again.
  expect(await second.getByText("cut.json").count()).toBe(0);
  await expect.poll(() => errorLog(application)).toContain("Unexpected error in a page: TypeError");
  await second.close();
  await rm(join(dataFolder, "threads/cut.json"));
});

test("settings that can't be saved are shown as they are in force, and say so until they are saved", async ({
  application,
  folder,
}) => {
  const { page, dataFolder } = application;
  const file = join(dataFolder, "settings.json");
  const banner = page.getByRole("alert").getByText("Your settings are not being saved");
  // Nothing can be moved into the place of a folder with content.
  await rm(file, { force: true });
  await mkdir(join(file, "content"), { recursive: true });
  await application.pickFile(folder);
  const adding = page.evaluate(() => window.orvane.addProject());
  // The call fails with the file system's error, yet the project is listed below, because the
  // change is in force even though it was not stored.
  await expect(adding).rejects.toThrow("EISDIR");
  await banner.waitFor();
  await page.getByRole("navigation").getByText(basename(folder)).waitFor();

  await rm(file, { recursive: true });
  // The next attempt comes by itself.
  await banner.waitFor({ state: "detached" });
  // The project added during the fault must be in the file once saving works again.
  expect(await readFile(file, "utf8")).toContain(folder);
});

test("a settings file that can't be read is named with the place where it was kept", async ({
  application,
}) => {
  // Stopped first, so that a running application can't replace the broken file with good settings.
  await application.kill();
  await writeFile(join(application.dataFolder, "settings.json"), "{ broken");
  await application.restart();
  await application.page.getByText(/The file was kept as .*settings-unreadable-/).waitFor();
});
