/*
 * Registers global shortcuts on a private X display and presses the keys with xdotool, as a person
 * would. Each test opens shortcuts on a connection of its own, while the server, its window
 * manager and its locks are shared. A test therefore gives up its keys at the end, or a later one
 * would find them taken. Callbacks arrive through the event loop, so their counts are polled.
 */
import { execFileSync } from "node:child_process";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateDisplay, type PrivateDisplay } from "../../../tests/support/private-display.ts";
import type { GlobalShortcuts } from "../desktop.ts";
import { openGlobalShortcuts } from "./global-shortcuts.ts";
import { X11Display } from "./x11-display.ts";

let server: PrivateDisplay;
/**
 * Collected so that the connections can be closed before the server.
 */
const displays: X11Display[] = [];
beforeAll(async () => {
  server = await openPrivateDisplay();
});
afterAll(async () => {
  for (const display of displays) display.close();
  await server.close();
});

async function openShortcuts(): Promise<GlobalShortcuts> {
  const display = await X11Display.open({ DISPLAY: server.name });
  if (display !== undefined) displays.push(display);
  return openGlobalShortcuts(display, {});
}

/**
 * Blocks until xdotool has ended, so callbacks can't run before it returns.
 */
const press = (...args: string[]) =>
  execFileSync("xdotool", args, { env: { PATH: process.env.PATH, DISPLAY: server.name } });

test.each([
  ["CommandOrControl+Shift+Space", "ctrl+shift+space"],
  ["F9", "F9"],
  ["Control+Alt+N", "ctrl+alt+n"],
])("%s is heard, whatever lock is on, until it is given up", async (accelerator, keys) => {
  const shortcuts = await openShortcuts();
  let times = 0;
  expect(await shortcuts.register(accelerator, () => times++)).toBe(true);
  press("key", keys);
  await expect.poll(() => times).toBe(1);
  // Turns both locks on, presses the keys and turns the locks off again. X reports locks as
  // modifiers, so a grab for the bare combination alone wouldn't match here.
  press("key", "Num_Lock", "key", "Caps_Lock", "key", keys, "key", "Num_Lock", "key", "Caps_Lock");
  await expect.poll(() => times).toBe(2);
  shortcuts.unregister(accelerator);
  expect(await shortcuts.register("Control+Alt+Q", () => {})).toBe(true);
  // These keys were given up above, so the count has to stay at 2.
  press("key", keys);
  shortcuts.unregisterAll();
  expect(times).toBe(2);
});

test("keys that are taken, here or by another program, are refused", async () => {
  const shortcuts = await openShortcuts();
  expect(await shortcuts.register("Control+Alt+Space", () => {})).toBe(true);
  // The same keys in another spelling, so they are already taken by this very instance.
  expect(await shortcuts.register("Ctrl+Option+Space", () => {})).toBe(false);
  // The window manager opens its menu with these.
  expect(await shortcuts.register("Alt+Space", () => {})).toBe(false);
  expect(await shortcuts.register("no keys", () => {})).toBe(false);
  shortcuts.unregisterAll();
  // A second connection gets the keys only because the first has given them up.
  expect(await (await openShortcuts()).register("Control+Alt+Space", () => {})).toBe(true);
});

test("a key that is held down acts once", async () => {
  const shortcuts = await openShortcuts();
  let times = 0;
  await shortcuts.register("Control+Alt+N", () => times++);
  // Held for 0.9 seconds to leave time for the server's key repeat, whose extra presses must not
  // count.
  press("keydown", "ctrl+alt+n", "sleep", "0.9", "keyup", "ctrl+alt+n");
  await expect.poll(() => times).toBe(1);
  shortcuts.unregisterAll();
});

test("a shortcut moves with its letter to another layout", async () => {
  const shortcuts = await openShortcuts();
  let times = 0;
  await shortcuts.register("Control+Alt+Q", () => times++);
  // The French layout has Q where the US one has A, so the letter now sits on another key.
  execFileSync("setxkbmap", ["-display", server.name, "fr"]);
  await expect
    .poll(() => {
      // Pressed anew at every poll, because the new layout may not have been noticed at the first
      // press. More than one press can then count, hence "greater than 0".
      press("key", "ctrl+alt+q");
      return times;
    })
    .toBeGreaterThan(0);
});

test("in a Wayland session, or without a display, there are none", async () => {
  expect(openGlobalShortcuts(undefined, {}).isAvailable).toBe(false);
  // A display from an earlier test is passed, so here it is the session type that rules shortcuts
  // out, not a lack of a display.
  expect(openGlobalShortcuts(displays[0], { XDG_SESSION_TYPE: "wayland" }).isAvailable).toBe(false);
});
