/*
 * Checks what reaches beyond the page: a desktop notice, a system-wide shortcut and a restart
 * during a running task. The page is driven through Playwright, while D-Bus calls and xdotool act
 * from outside on the same display.
 */
import { expect } from "vitest";
import { runChild } from "../src/shared/node/run-child.ts";
import type { Application } from "./support/application.ts";
import { startTask, test } from "./support/connected-test.ts";

const change = ({ page }: Application, preferences: object) =>
  page.evaluate((given) => window.orvane.setPreferences(given), preferences);

/**
 * Runs against the application's own display, not that of the person running the tests. Trimming
 * lets a window's id be compared directly, and a search without a match gives "".
 */
async function xdotool({ displayName }: Application, ...args: string[]): Promise<string> {
  const env = { PATH: process.env.PATH, DISPLAY: displayName };
  return String((await runChild("xdotool", args, { env })).stdout).trim();
}

test("a click on the notice of a task leads to it", async ({ application, gateway }) => {
  const { page, bus, displayName } = application;
  bus.start("dunst", [], { env: { ...bus.env, DISPLAY: displayName } });
  const desktop = await bus.connect();
  await expect.poll(() => desktop.hasOwner("org.freedesktop.Notifications")).toBe(true);
  await change(application, { notifyOnlyBackground: false });

  gateway.answer({ text: "It is done." });
  await startTask(page, "Do it");
  await page.getByText("It is done.").waitFor();
  // Leaves the task, so that its answer can become visible again only by going back to it.
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page.getByText("What should we work on?").waitFor();

  const dunst = { destination: "org.freedesktop.Notifications", path: "/org/freedesktop/Notifications" };
  const click = { ...dunst, interface: "org.dunstproject.cmd0", member: "NotificationAction" };
  await expect
    .poll(async () => {
      // Repeated on each try, since the notice may appear later than the answer.
      await desktop.call({ ...click, takes: "u", args: [0] });
      return page.getByText("It is done.").isVisible();
    })
    .toBe(true);
});

test("a shortcut of the whole system brings the window back", async ({ application }) => {
  const visible = () => xdotool(application, "search", "--onlyvisible", "--name", "^Tavrino$");
  const window = await visible();
  await change(application, { globalShortcut: "Control+Alt+Space" });
  await xdotool(application, "windowminimize", window);
  // A minimized window no longer matches "--onlyvisible". The same id must return below, so a
  // newly opened window would not pass.
  await expect.poll(visible).toBe("");
  await expect
    .poll(async () => {
      await xdotool(application, "key", "ctrl+alt+space");
      return visible();
    })
    .toBe(window);
});

test("quitting in the middle of a task leaves word of it", async ({ application, gateway }) => {
  // An endless wait keeps the answer unfinished, so the task is still running when the application
  // restarts.
  gateway.answer({ text: "One ", waitMs: Number.POSITIVE_INFINITY });
  await startTask(application.page, "Count for ever");
  await application.page.getByRole("button", { name: "Stop", exact: true }).waitFor();
  await application.restart();
  await application.page.getByText("Count for ever").first().click();
  await application.page
    .getByText(/closed/)
    .first()
    .waitFor();
});
