// The shell as it runs on macOS, where it has only the browser's own window operations.
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { openShell, type TestShell } from "../../../tests/support/open-shell.ts";
import { waitFor } from "../../../tests/support/wait-for.ts";
import { x11Programs } from "../../../tests/support/x11-programs.ts";

const onForeignWindow = vi.fn();
let testShell: TestShell;
beforeAll(async () => {
  testShell = await openShell({ hasWindowSystem: false, onForeignWindow });
  testShell.pages.set("/", "<p>Hello");
});
afterAll(() => testShell.close());

test("a hidden window is minimised, and counts as shown when the person restores it", async () => {
  const { run } = x11Programs(testShell.display.name);
  const window = await testShell.open("/", { title: "Minimised" });
  window.focus();
  // The search fails, with no output, when any window goes away while it runs.
  const id = await waitFor(
    "the window",
    async () =>
      (await run("xdotool", "search", "--onlyvisible", "--name", "^Minimised$")).trim() || undefined,
  );
  // The browser reports a state before the window manager has applied it, and drops a request made in between.
  const becomes = async (state: "Iconic" | "Normal") => {
    await expect.poll(() => run("xprop", "-id", id, "WM_STATE")).toContain(state);
    await expect.poll(() => window.isMinimised).toBe(state === "Iconic");
  };
  await expect
    .poll(async () => (await run("xprop", "-root", "_NET_ACTIVE_WINDOW")).trim())
    .toContain(Number(id).toString(16));
  window.hide();
  await becomes("Iconic");
  window.show();
  await becomes("Normal");
  window.hide();
  await becomes("Iconic");
  expect(window.isVisible).toBe(false);

  await run("xdotool", "windowactivate", id);
  await expect.poll(() => window.isVisible).toBe(true);
});

test("a window that the browser opens by itself is reported", async () => {
  const { pipe } = await testShell.shell.runningBrowser();
  expect(onForeignWindow).not.toHaveBeenCalled();
  pipe.browser.post("Target.createTarget", { url: "about:blank", newWindow: true });
  await expect.poll(() => onForeignWindow.mock.calls.length).toBe(1);
});
