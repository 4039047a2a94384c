/*
 * Drives the screen control against a private X display and checks what really arrives there. The
 * xev program owns a window in the top left corner and prints each key and button event it gets;
 * `output` collects that text and `events` condenses it to a short line. Display, control and
 * window are shared by all tests, so each test starts by resetting the layout and the collected
 * text, and has to leave no key or lock on. Programs run apart from the test, hence the polling.
 */
import { type ChildProcess, spawn } from "node:child_process";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { endingWithUs } from "../../../../tests/support/ending-with-us.ts";
import { endProgram } from "../../../../tests/support/private-bus.ts";
import { openPrivateDisplay, type PrivateDisplay } from "../../../../tests/support/private-display.ts";
import { x11Programs } from "../../../../tests/support/x11-programs.ts";
import type { InputStep, ScreenControl } from "../../computer-facilities.ts";
import { X11Display } from "../x11-display.ts";
import { createScreenControl } from "./screen-control.ts";

let server: PrivateDisplay;
let display: X11Display | undefined;
let control: ScreenControl;
/** Prints the events that its window receives. */
let xev: ChildProcess;
let output = "";
const run = (program: string, ...args: string[]) => x11Programs(server.name).run(program, ...args);
/**
 * Its controller is dropped, so this signal never aborts; it serves the tests that aren't about
 * aborting.
 */
const { signal } = new AbortController();

beforeAll(async () => {
  server = await openPrivateDisplay();
  display = await X11Display.open({ DISPLAY: server.name });
  if (!display) throw new Error("The private display does not answer");
  control = await createScreenControl(display);
  // The window covers 0 to 399 in both directions, so the pointer positions near 200 used below
  // lie inside it.
  const args = ["-geometry", "400x400+0+0", "-event", "keyboard", "-event", "button"];
  xev = spawn(...endingWithUs("xev", args), { env: x11Programs(server.name).env });
  xev.stdout?.on("data", (chunk) => {
    output += chunk;
  });
  // Keys go to the focused window, so the tests may start only once this one is visible and
  // active.
  await run(
    "xdotool",
    "search",
    "--sync",
    "--onlyvisible",
    "--name",
    "Event Tester",
    "windowactivate",
    "--sync",
  );
});
beforeEach(async () => {
  await run("setxkbmap", "us");
  // Cleared after the layout is set, so that output from the previous test doesn't count.
  output = "";
});
afterAll(async () => {
  // The window's program ends first, while its server is still there.
  await endProgram(xev);
  display?.close();
  await server.close();
});

/** Such as "+Control_L" for a press, and "-3" for the release of the right button. */
const events = () =>
  [...output.matchAll(/(?:Key|Button)(Press|Release) event.*?(?:keysym \w+, (\w+)|button (\d))/gs)]
    .map(([, kind, key, button]) => `${kind === "Press" ? "+" : "-"}${key ?? button}`)
    .join(" ");
const down = (key: string): InputStep => ({ kind: "key", key, isDown: true });
const up = (key: string): InputStep => ({ kind: "key", key, isDown: false });

test("buttons and the wheel reach the window under the pointer", async () => {
  const right = (isDown: boolean): InputStep => ({ kind: "button", button: "right", isDown });
  const wheel = (["down", "left"] as const).map((direction): InputStep => ({ kind: "wheel", direction }));
  await control.sendInput([{ kind: "move", x: 200, y: 210 }, right(true), right(false), ...wheel], signal);
  // Button 3 is the right one, 5 is the wheel down and 6 the wheel to the left; each notch is a
  // press with its release.
  await expect.poll(events).toBe("+3 -3 +5 -5 +6 -6");
  expect(output).toContain("root:(200,210)");
});

test("an aborted request sends nothing more, and releases what it holds", async () => {
  const stop = new AbortController();
  const drag: InputStep[] = [
    { kind: "move", x: 200, y: 200 },
    { kind: "button", button: "left", isDown: true },
  ];
  // Not awaited yet: the wait of a minute keeps the request open with button and Control held, and
  // the "a" after it must never be sent.
  const sending = control.sendInput(
    [...drag, down("Control"), { kind: "wait", ms: 60_000 }, down("a")],
    stop.signal,
  );
  // The window manager looks at a click first, so that keys can overtake it.
  const inAnyOrder = () => events().split(" ").sort().join(" ");
  await expect.poll(inAnyOrder).toBe("+1 +Control_L");
  stop.abort();
  await expect(sending).rejects.toThrow("aborted");
  // The releases come from the clean-up in `play`, and no "+a" has joined them.
  await expect.poll(inAnyOrder).toBe("+1 +Control_L -1 -Control_L");
});

test("keys follow the layout, and text is typed only when all of it has plain keys", async () => {
  // The US layout has no key for "ü", and "B" needs Shift, so neither text is plain. The "a" in
  // front isn't typed either.
  expect(await control.typePlain("aü", signal)).toBe(false);
  expect(await control.typePlain("aB", signal)).toBe(false);
  await run("setxkbmap", "de");
  // On the German layout "[" needs AltGr. Control comes first in the request, yet it is missing
  // from the events expected below, because all steps are translated before one is sent.
  await expect(control.sendInput([down("Control"), down("[")], signal)).rejects.toThrow('no key "["');
  expect(await control.typePlain("zü\r\n", signal)).toBe(true);
  // The German slash is Shift and 7, so one requested key becomes two, released in reverse order.
  await control.sendInput([down("/"), up("/")], signal);
  await expect
    .poll(events)
    .toBe("+z -z +udiaeresis -udiaeresis +Return -Return +Shift_L +slash -slash -Shift_L");

  // Caps Lock would turn "a" into "A", so typing is refused. The second tap switches the lock off
  // again for the tests that follow.
  const capsLock = [down("CapsLock"), up("CapsLock")];
  await control.sendInput(capsLock, signal);
  expect(await control.typePlain("a", signal)).toBe(false);
  await control.sendInput(capsLock, signal);
});

test("a picture has the colours of the screen", async () => {
  const { client, root } = display as X11Display;
  // A window of one pixel at (900, 700), outside the xev window. Overriding the redirect keeps the
  // window manager from moving or framing it.
  const window = client.AllocID();
  client.CreateWindow(window, root, 900, 700, 1, 1, 0, 0, 0, 0, {
    overrideRedirect: 1,
    backgroundPixel: 0x102030,
  });
  client.MapWindow(window);
  expect(await control.primaryDisplay()).toEqual({ x: 0, y: 0, width: 1280, height: 800 });
  // Two pixels from x 899: the first is the black background, the second the window. Three
  // different channel values would expose a wrong byte order.
  const { rgb } = await control.capture({ x: 899, y: 700, width: 2, height: 1 });
  expect([...rgb]).toEqual([0, 0, 0, 0x10, 0x20, 0x30]);
});
