import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { desktopFolders } from "./facts.ts";
import { openLinuxServices } from "./linux-services.ts";

test.each([
  ["nothing is there", {}],
  ["nothing answers", { DBUS_SESSION_BUS_ADDRESS: "unix:path=/nowhere", DISPLAY: ":9876" }],
  ["the addresses mean nothing", { DBUS_SESSION_BUS_ADDRESS: "autolaunch:", DISPLAY: "wayland-0" }],
])("when %s, everything is unavailable and nothing fails", async (_name, places) => {
  const home = await mkdtemp(join(tmpdir(), "services-"));
  const env = { XDG_CONFIG_HOME: home, PATH: home, ...places };
  const { desktop, windowSystem, dispose } = await openLinuxServices({
    name: "App",
    folders: { ...desktopFolders("App", env), home },
    env,
    startCommand: undefined,
    runRole() {},
  });
  const { secrets, notifications, globalShortcuts, loginItem, screen } = desktop;
  const facilities = [secrets, notifications, globalShortcuts, loginItem];
  expect(facilities.map(({ isAvailable }) => isAvailable)).toEqual([false, false, false, false]);
  expect(windowSystem).toBeUndefined();
  expect(await screen.workAreaNear(0, 0)).toBeUndefined();
  expect(await globalShortcuts.register("Alt+Space", () => {})).toBe(false);

  notifications.show({ title: "", body: "", isSilent: true, onClick() {} });
  const release = desktop.keepAwake("Tasks are running");
  const tray = desktop.createTray({ icon: onePixel, tooltip: "App", onClick() {} });
  tray.setMenu([{ kind: "separator" }]);
  tray.destroy();
  release();
  dispose();
  await rm(home, { recursive: true });
});

const onePixel = Buffer.from(
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==",
  "base64",
);
