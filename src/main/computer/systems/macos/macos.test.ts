import { readdir } from "node:fs/promises";
import sharp from "sharp";
import { expect, test } from "vitest";
import { openServices } from "../../testing/open-services.ts";
import { type StandInState, standInPrograms } from "../../testing/stand-in-programs.ts";

const white = sharp({ create: { width: 2880, height: 1800, channels: 3, background: "white" } });
const picture = (await white.png().toBuffer()).toString("base64");

/**
 * The given state is spread last and wins over the defaults. An explicit `picture: undefined`
 * therefore removes the picture.
 */
async function openMac(state: StandInState = {}) {
  const programs = await standInPrograms({ picture, isTrusted: true, ...state });
  return { ...programs, ...(await openServices({ platform: "darwin", env: programs.env })) };
}

test("a screenshot maps to the screen's points, or to half its pixels when the size is unknown", async () => {
  const { use, act, set, takeLog, screensFolder } = await openMac();
  // With a known size x 683 stays 683 on a screen 1024 points wide. Without one the width is taken
  // as 2880 / 2 = 1440, and the same x lands at 720, its middle.
  for (const screenSize of [{ width: 1024, height: 640 }, undefined]) {
    await set({ screenSize });
    await use("computer_screenshot");
    await act({ action: "move", x: 683, y: 0 });
  }
  const capture = "screencapture -x -C -m -t png ekran";
  expect(await takeLog()).toEqual([
    capture,
    "mouse 5 at 683,0 button 0",
    capture,
    "mouse 5 at 720,0 button 0",
  ]);
  expect(await readdir(screensFolder)).toHaveLength(2);
  await set({ failures: { screencapture: "could not create image\n" } });
  await expect(use("computer_screenshot")).rejects.toThrow(
    "could not create image. macOS Screen Recording permission",
  );
});

test("mouse and keys become CoreGraphics events", async () => {
  const { use, act, set, takeLog } = await openMac({ screenSize: { width: 1024, height: 640 } });
  await use("computer_screenshot");
  // Drops the line of the screenshot, so that the next log holds only input.
  await takeLog();
  await act({ action: "double_click", x: 1, y: 2 });
  await act({ action: "right_click", x: 1, y: 2 });
  await act({ action: "scroll", direction: "right" });
  await act({ action: "key", keys: "meta+shift+`, delete, 0" });
  // Mouse types are 5 for a move, 1 and 2 for the left button down and up, 3 and 4 for the right.
  // Flags are in hex: meta and shift give 100000 + 20000 = 120000.
  expect(await takeLog()).toEqual([
    "mouse 5 at 1,2 button 0",
    ...["1", "2"].flatMap((click) => [1, 2].map((type) => `mouse ${type} at 1,2 button 0 click ${click}`)),
    "mouse 5 at 1,2 button 0",
    "mouse 3 at 1,2 button 1 click 1",
    "mouse 4 at 1,2 button 1 click 1",
    "scroll 0,-5",
    ...["50 % flags 120000", "51 % flags 0", "29 % flags 0"].flatMap((key) =>
      ["down", "up"].map((way) => `key ${key.replace("%", way)}`),
    ),
  ]);
  // "a" is valid but must not be pressed when a later chord is wrong. The log taken at the end of
  // this test would show it.
  await expect(act({ action: "key", keys: "a, cmd" })).rejects.toThrow('Bilinmeyen tuş "cmd".');
  await expect(act({ action: "key", keys: "hyper+a" })).rejects.toThrow(
    'Bilinmeyen değiştirici tuş "hyper".',
  );

  const dragged = 6;
  await set({ refused: dragged });
  await expect(act({ action: "drag", x: 1, y: 2, to_x: 9, to_y: 9 })).rejects.toThrow(
    /keystrokes\nIf this failed/,
  );
  // Move, press, release: the release comes from the `finally` in postEvents, although the drag
  // steps never got through.
  expect((await takeLog()).map((line) => line.slice(0, 7))).toEqual(["mouse 5", "mouse 1", "mouse 2"]);
});

test("text is never taken for an option, and the pasteboard comes back also after a failure", async () => {
  // One item with two types, to show that the whole item is restored and not just its text.
  const pasteboard = [{ "public.png": "picture", "public.text": "name" }];
  const { act, set, takeLog } = await openMac({ pasteboard });
  expect(await act({ action: "type", text: "-e milk\n\nb" })).toBe("10 karakter yazıldı.");
  // The empty line between the two newlines gives no keystroke of its own, only the second return
  // key.
  expect(await takeLog()).toEqual(["keystroke -e milk", "key code 36", "key code 36", "keystroke b"]);

  // Lending and giving back each clear the pasteboard first, then write: the text when lent, the
  // saved items when returned.
  const [lent, back] = ["Grüße", JSON.stringify(pasteboard)].map((held) => [
    "pasteboard cleared",
    `pasteboard ${held}`,
  ]);
  expect(await act({ action: "type", text: "Grüße" })).toContain("pano ile");
  expect(await takeLog()).toEqual([lent, "keystroke v command down", back].flat());
  // Refusing the "v" makes the paste itself fail. Its line is missing from the log below, yet the
  // old content is written back.
  await set({ refused: "v" });
  await expect(act({ action: "type", text: "Grüße" })).rejects.toThrow("not allowed");
  expect(await takeLog()).toEqual([lent, back].flat());
});

test("without accessibility the system is asked, and nothing is sent", async () => {
  // The status 2 is an index into `authorizationStates`, where it stands for "denied".
  const { act, takeLog, permissions } = await openMac({ isTrusted: false, microphoneStatus: 2 });
  await expect(act({ action: "key", keys: "a" })).rejects.toThrow(
    "macOS Accessibility permission is required",
  );
  expect(await takeLog()).toEqual(["asked for accessibility"]);
  expect(await permissions.status()).toMatchObject({
    microphone: "denied",
    accessibility: "unknown",
    screen: "unknown",
  });
  expect(await permissions.openComputerSettings("screen")).toBe(true);
  expect(await takeLog()).toEqual([
    "open x-apple.systempreferences:com.apple.preference.security?Privacy_ScreenCapture",
  ]);
});

test("open and osascript get their arguments, and their errors reach the model", async () => {
  const { use, set, takeLog } = await openMac();
  await use("open_on_computer", { app: "Safari", target: "https://a.example" });
  expect(await use("run_applescript", { script: "beep" })).toBe("(no result)");
  expect(await use("run_applescript", { script: "6 * 7", language: "javascript" })).toBe("42");
  await expect(use("run_applescript", { script: " " })).rejects.toThrow("Empty script.");
  expect(await takeLog()).toEqual(["open -a Safari https://a.example", "AppleScript beep"]);
  // Empty error output makes the fallback messages appear instead.
  await set({ failures: { open: "", osascript: "" } });
  await expect(use("open_on_computer", { target: "/a" })).rejects.toThrow("open failed");
  await expect(use("run_applescript", { script: "beep" })).rejects.toThrow(
    "osascript failed\nIf this failed",
  );
});

// A string as the expected value means that the capture rejects with it, an object that it
// resolves to a match. A cancelled capture and a forbidden one both leave no picture; only the
// error text tells them apart.
test.each<[string, StandInState, object | string]>([
  ["selects", {}, { name: expect.stringMatching(/^ekran-alani-\d\d-\d\d-\d\d\.png$/) }],
  ["cancels", { picture: undefined }, { cancelled: true }],
  [
    "may not",
    { picture: undefined, failures: { screencapture: "Could not create image" } },
    { permissionNeeded: true },
  ],
  ["gets half a file", { failures: { screencapture: "" } }, "Failed to capture screen region."],
])("a region: the person %s", async (_, state, expected) => {
  const { captureRegion, screensFolder } = await openMac(state);
  const quickChat: string[] = [];
  const capturing = captureRegion({
    isVisible: true,
    hide: () => quickChat.push("hidden"),
    focus: () => quickChat.push("back"),
  });
  if (typeof expected === "string") await expect(capturing).rejects.toThrow(expected);
  else expect(await capturing).toMatchObject(expected);
  // Whatever the outcome, the chat window is hidden once and brought back once, and no file stays
  // in the folder.
  expect([quickChat, await readdir(screensFolder)]).toEqual([["hidden", "back"], []]);
});
