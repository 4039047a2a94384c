/*
 * Runs the window system against a private X server and checks the outcome with separate
 * command-line tools. `display` is the connection of the code under test, while `program` plays
 * the application that opens windows, so the order between the two has to be forced with `settle`.
 * The server, both connections and the window system are opened once and shared by the tests.
 * Where the window manager acts in its own time, the expectations poll.
 */
import { execFileSync } from "node:child_process";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateDisplay, type PrivateDisplay } from "../../../tests/support/private-display.ts";
import type { WindowSystem } from "../window-system.ts";
import { X11Display } from "./x11-display.ts";
import { openWindowSystem } from "./x11-windows.ts";

let server: PrivateDisplay;
let display: X11Display;
/** The program whose windows are arranged. */
let program: X11Display;
let windows: WindowSystem;
beforeAll(async () => {
  server = await openPrivateDisplay();
  display = await openDisplay();
  program = await openDisplay();
  windows = openWindowSystem(display);
});
afterAll(async () => {
  display.close();
  program.close();
  await server.close();
});

async function openDisplay(): Promise<X11Display> {
  const opened = await X11Display.open({ DISPLAY: server.name });
  if (opened === undefined) throw new Error("The private display does not answer");
  return opened;
}

/**
 * Each client has its own connection; this round trip waits until the server has handled one client's
 * requests.
 */
const settle = (one: X11Display) => one.readNumbers(one.root, "_NET_WORKAREA", 1);

/** Opens a window as browsers do: created, given its properties a little later, and then mapped. */
async function openWindow() {
  const caught = windows.catchNext(process.pid, AbortSignal.timeout(2_000));
  // Creation events reach only clients that asked for them beforehand, so the server must have
  // handled the window system's request on `display` before `program` creates a window.
  await settle(display);
  const id = program.client.AllocID();
  program.client.CreateWindow(id, program.root, 10, 10, 400, 300, 0, 0, 0, 0, {});
  const window = await caught;
  if (window === undefined) throw new Error("The window was not caught");
  // The window was moved to its hidden parent over `display`. Without this wait the server could
  // handle the mapping below first and show the window.
  await settle(display);
  // Eighteen values of 32 bits fill the size hints. The first holds flags, where 4 marks the
  // position as chosen by the program; the rest stay 0.
  const programsPosition = [4, ...Array.from({ length: 17 }, () => 0)];
  const [hints, type] = [program.atom("WM_NORMAL_HINTS"), program.atom("WM_SIZE_HINTS")];
  program.client.ChangeProperty(0, id, hints, type, 32, programsPosition);
  program.client.MapWindow(id);
  await settle(program);
  return { id, window };
}

const ask = (tool: string, ...args: string[]) =>
  execFileSync(tool, args, { env: { PATH: process.env.PATH, DISPLAY: server.name }, encoding: "utf8" });
/**
 * Takes all three values from one run, as strings: a line `Width: 400` gives "400".
 */
const look = (id: number) => {
  const text = ask("xwininfo", "-id", String(id));
  const read = (name: string) => new RegExp(`${name}: +(\\S+)`).exec(text)?.[1];
  return { state: read("Map State"), x: read("Absolute upper-left X"), width: read("Width") };
};
/**
 * The text after `# ` is a hexadecimal id, which Number reads as it stands: 0x20 becomes 32.
 * Without that separator the result is NaN, which equals no window.
 */
const active = () => Number(ask("xprop", "-root", "_NET_ACTIVE_WINDOW").split("# ")[1]);

test("a new window stays off the screen until it is shown, with everything asked for before", async () => {
  const { id, window } = await openWindow();
  await window.setSizeLimits?.({ minWidth: 350, maxWidth: 500 });
  await window.setActions({ isMinimisable: false, canBeFullScreen: false });
  await window.setAlwaysOnTop(true);
  // Unviewable means mapped inside a parent that is not mapped itself.
  expect(look(id).state).toBe("IsUnviewable");

  await window.show();
  await expect.poll(() => look(id).state).toBe("IsViewable");
  // Asks for 900, above the maximum of 500 that was set while the window was still hidden.
  ask("xdotool", "windowsize", String(id), "900", "300");
  await expect.poll(() => look(id).width).toBe("500");
  const state = () => ask("xprop", "-id", String(id), "_NET_WM_STATE");
  expect(state()).toContain("_NET_WM_STATE_ABOVE");
  await window.setAlwaysOnTop(false);
  await expect.poll(state).not.toContain("_NET_WM_STATE_ABOVE");
  // This window manager ignores what a window allows; others take the buttons away.
  expect(ask("xprop", "-id", String(id), "_MOTIF_WM_HINTS")).toContain("= 0x1, 0x26, 0x0, 0x0, 0x0");
});

test("a hidden window comes back where it was, also after it was minimised", async () => {
  const { id, window } = await openWindow();
  await window.show();
  await expect.poll(() => look(id).state).toBe("IsViewable");
  ask("xdotool", "windowmove", "--sync", String(id), "333", "222");
  const { x } = look(id);
  ask("xdotool", "windowminimize", "--sync", String(id));
  await window.hide();
  // The property goes once the window manager has let go of the window; showing it earlier could
  // cross with the hiding.
  await expect.poll(() => ask("xprop", "-id", String(id), "WM_STATE")).toContain("not found");
  await window.show();
  await expect.poll(() => look(id)).toEqual({ state: "IsViewable", x, width: "400" });
});

test("a window that was quicker than we is taken off the screen again", async () => {
  const caught = windows.catchNext(process.pid, AbortSignal.timeout(2_000));
  await settle(display);
  const id = program.client.AllocID();
  program.client.CreateWindow(id, program.root, 10, 10, 400, 300, 0, 0, 0, 0, {});
  // No `settle` comes before this, so the server may map the window before it is moved to its
  // hidden parent.
  program.client.MapWindow(id);
  const window = await caught;
  await expect.poll(() => look(id).state).not.toBe("IsViewable");
  await window?.show();
  await expect.poll(() => look(id).state).toBe("IsViewable");
});

test("a window is brought forward, and stays in front of the one that owns it", async () => {
  const [owner, dialog] = [await openWindow(), await openWindow()];
  await dialog.window.setOwner(owner.window);
  await owner.window.show();
  await dialog.window.show();
  await owner.window.activate();
  await expect.poll(active).toBe(owner.id);
  // The list runs from the bottom to the top, so the dialog must come last to be in front of its
  // owner.
  const order = () =>
    ask("xprop", "-root", "_NET_CLIENT_LIST_STACKING").split("# ")[1]?.split(", ").map(Number);
  await expect.poll(() => order()?.slice(-2)).toEqual([owner.id, dialog.id]);
});

test("a window that has closed is left alone, and nobody waits for one that never comes", async () => {
  const { id, window } = await openWindow();
  program.client.DestroyWindow(id);
  await window.show();
  await window.setSizeLimits?.({ minWidth: 1 });
  await window.activate();
  expect(await windows.catchNext(process.pid, AbortSignal.timeout(20))).toBeUndefined();
});
