// The shell as it runs on macOS, where it has only the browser's own window operations.
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { openShell, type TestShell } from "../../../tests/support/open-shell.ts";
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
  const id = (await run("xdotool", "search", "--sync", "--onlyvisible", "--name", "^Minimised$")).trim();
  window.hide();
  await expect.poll(() => window.isMinimised).toBe(true);
  window.show();
  await expect.poll(() => window.isMinimised).toBe(false);
  window.hide();
  await expect.poll(() => window.isMinimised).toBe(true);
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
