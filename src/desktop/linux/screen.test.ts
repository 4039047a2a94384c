/*
 * Checks the free area first as plain arithmetic on invented monitors, then against a private X
 * server. The second test changes that one server step by step, by moving the pointer, adding a
 * panel and closing the connection, and reads the screen after each step.
 */
import { execFileSync } from "node:child_process";
import { expect, test } from "vitest";
import { openPrivateDisplay } from "../../../tests/support/private-display.ts";
import { openScreen, workArea } from "./screen.ts";
import { X11Display } from "./x11-display.ts";

const left = { x: 0, y: 0, width: 1000, height: 800 };
/**
 * It begins 200 below the top of the left one and ends at the same 800, so the space above it
 * belongs to no monitor.
 */
const right = { x: 1000, y: 200, width: 500, height: 600 };

// Each row has a label, the point, the desktop's work area and the expected result. Beside the
// panel, a top of 30 leaves 800 - 30 = 770 of the left monitor. In the last row the desktop ends
// at x 1000, where the right monitor begins, so nothing overlaps and the whole monitor is the
// answer.
test.each([
  ["inside", { x: 1200, y: 300 }, { x: 0, y: 30, width: 1500, height: 770 }, right],
  ["above a lower one", { x: 1400, y: 10 }, undefined, right],
  [
    "beside a panel",
    { x: 5, y: 5 },
    { x: 0, y: 30, width: 1500, height: 770 },
    { ...left, y: 30, height: 770 },
  ],
  ["outside of all", { x: -50, y: 900 }, undefined, left],
  ["on a monitor that the desktop leaves out", { x: 1200, y: 300 }, left, right],
])("a point %s has the free area of its monitor", (_name, point, desktop, expected) => {
  expect(workArea([left, right], desktop, point)).toEqual(expected);
});

test("pointer and free area are those of the real display", async () => {
  const server = await openPrivateDisplay("900x700");
  const display = await X11Display.open({ DISPLAY: server.name });
  const screen = openScreen(display);
  const run = (tool: string, ...args: string[]) =>
    execFileSync(tool, args, { env: { PATH: process.env.PATH, DISPLAY: server.name } });
  run("xdotool", "mousemove", "123", "45");
  expect(await screen.pointer()).toEqual({ x: 123, y: 45 });
  expect(await screen.workAreaNear(0, 0)).toEqual({ x: 0, y: 0, width: 900, height: 700 });

  const panel = display?.client.AllocID() ?? 0;
  display?.client.CreateWindow(panel, display.root, 0, 0, 900, 40, 0, 0, 0, 0, {});
  // The answer proves that the server has handled the window's creation, which was sent before on
  // the same connection. `xprop` is another client and could otherwise name a window that doesn't
  // exist yet.
  await screen.pointer();
  run("xprop", "-id", String(panel), "-f", "_NET_WM_STRUT", "32c", "-set", "_NET_WM_STRUT", "0, 0, 40, 0");
  display?.client.MapWindow(panel);
  // The work area follows some time after the panel is mapped, hence the poll. The strut reserves
  // 40 at the top, which leaves 660 of 700.
  await expect.poll(() => screen.workAreaNear(0, 0)).toEqual({ x: 0, y: 40, width: 900, height: 660 });

  display?.close();
  expect(await screen.pointer()).toBeUndefined();
  expect(await screen.workAreaNear(0, 0)).toBeUndefined();
  await server.close();
});
