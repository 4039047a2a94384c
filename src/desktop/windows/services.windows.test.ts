// Runs on Windows, or in Wine: `npm run test:windows`. Other programs and the person's hands check the results.
import { spawn } from "node:child_process";
import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import koffi from "koffi";
import { PNG } from "pngjs";
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { runChild } from "../../shared/node/run-child.ts";
import { exists } from "../open-targets.ts";
import type { SystemServices } from "../operating-system.ts";
import { loadWindows } from "./load-windows.ts";
import { loadWin32 } from "./win32/win32.ts";

const windows = loadWindows();
const { call, callAsync } = loadWin32();
/**
 * Real input goes through these functions, so the tests take the same way through Windows as a
 * keyboard and a mouse.
 */
const user32 = koffi.load("user32.dll");
const keyEvent = user32.func("void keybd_event(uint8, uint8, uint, intptr)");
const mouseEvent = user32.func("void mouse_event(uint, uint, uint, uint, intptr)");
const movePointer = user32.func("int SetCursorPos(int, int)");
/**
 * Returns the first visible top-level window that matches, or 0. Hidden ones are passed over,
 * because menus and tooltips can exist without being on the screen.
 */
const findWindow = (className: string | null, title: string | null = null) => {
  let found = call.FindWindowExW(0, 0, className, title);
  while (found && !call.IsWindowVisible(found)) found = call.FindWindowExW(0, found, className, title);
  return found;
};
function press(...keys: number[]): void {
  for (const key of keys) keyEvent(key, 0, 0, 0);
  // Released in reverse order, so that modifiers are held until the main key is up. The flag 2
  // means release.
  for (const key of keys.reverse()) keyEvent(key, 0, 2, 0);
}
function click(x: number, y: number, button: "left" | "right" = "left"): void {
  movePointer(x, y);
  // Each pair is a press and a release of that button.
  for (const flags of button === "left" ? [2, 4] : [8, 16]) mouseEvent(flags, 0, 0, 0, 0);
}
const reg = async (...args: string[]) => (await runChild("reg", args)).stdout.toString();
const currentVersion = "HKCU\\Software\\Microsoft\\Windows\\CurrentVersion";

const runRole = vi.fn();
/**
 * Both paths contain a space, so the login item test can tell whether they are quoted.
 */
const startCommand = ["C:\\Program Files\\node.exe", "C:\\My App\\launch.mjs"];
const { env } = process;
/**
 * Can be called more than once: several tests open second services to play the part of another
 * program.
 */
const open = () =>
  windows.openServices({
    name: "Sample",
    folders: windows.folders("Sample", env),
    env,
    startCommand,
    runRole,
  });
let services: SystemServices;
let desktop: SystemServices["desktop"];
let folder: string;
beforeEach(async () => {
  services = await open();
  desktop = services.desktop;
  folder = await mkdtemp(join(tmpdir(), "services-"));
});
// Some tests have already disposed of their services by now, so dispose must bear a second call.
afterEach(() => services.dispose());

/** Returns the first point of the screen that has the colour. */
async function findColour(red: number, green: number, blue: number) {
  const reader = await desktop.openScreenReader();
  const { rgb, width } = await (reader ?? expect.unreachable()).capture(
    await (reader ?? expect.unreachable()).primaryDisplay(),
  );
  // Three bytes make a pixel. With a width of 800, at = 4815 is pixel 1605, which is x 5 and y 2.
  // Clicks can use these positions as they are while the display is not scaled.
  for (let at = 0; at < rgb.length; at += 3) {
    if (rgb[at] === red && rgb[at + 1] === green && rgb[at + 2] === blue) {
      return { x: (at / 3) % width, y: Math.floor(at / 3 / width) };
    }
  }
  return undefined;
}

test("the language is a tag, and a second start reaches the first until that has ended", async () => {
  expect(await windows.locale(env)).toMatch(/^[a-z]{2,3}-[A-Z]/);
  const claim = { name: "Sample", userData: join(folder, "data"), env, onSecondStart: vi.fn(() => true) };
  const first = await windows.claimSingleInstance(claim);
  // The folder differs only in case, which must lead to the same lock.
  expect(await windows.claimSingleInstance({ ...claim, userData: join(folder, "DATA") })).toBeUndefined();
  expect(claim.onSecondStart).toHaveBeenCalledOnce();
  // From now on the first instance declines, so the next claim has to wait instead of giving up.
  claim.onSecondStart.mockReturnValue(false);
  const waiting = windows.claimSingleInstance(claim);
  // Makes sure that the claim has asked the first instance before that one ends.
  await expect.poll(() => claim.onSecondStart.mock.calls.length).toBe(2);
  first?.dispose();
  const next = await waiting;
  expect(next).toBeDefined();
  next?.dispose();
});

test("a secret outlasts a restart, and a changed byte is noticed", async () => {
  const sealed = Buffer.from(desktop.secrets.encrypt("clé 🔑"));
  expect(sealed.includes("clé")).toBe(false);
  services.dispose();
  services = await open();
  const { secrets } = services.desktop;
  // The empty text is included because Windows refuses empty data, and only the added terminator
  // gets it through.
  expect([secrets.isAvailable, secrets.decrypt(sealed), secrets.decrypt(secrets.encrypt(""))]).toEqual([
    true,
    "clé 🔑",
    "",
  ]);
  // Flipping the lowest bit changes the byte whatever its value was.
  sealed.writeUInt8(sealed.readUInt8(sealed.length - 1) ^ 1, sealed.length - 1);
  expect(() => secrets.decrypt(sealed)).toThrow("not sealed");
});

test("a file and a link reach their programs whole", async () => {
  // The handler appends its arguments to the log as JSON, so an argument that was split on the way
  // shows up as two.
  const [script, log] = [join(folder, "handler.cjs"), join(folder, "log")];
  await writeFile(
    script,
    `require("fs").appendFileSync(${JSON.stringify(log)}, JSON.stringify(process.argv.slice(2)))`,
  );
  const command = `"${process.execPath}" "${script}" "%1"`;
  // The file type and the link scheme share one class, and so one command.
  await reg("add", "HKCR\\.sample-file", "/ve", "/d", "sample-link", "/f");
  await reg("add", "HKCR\\sample-link", "/v", "URL Protocol", "/d", "", "/f");
  await reg("add", "HKCR\\sample-link\\shell\\open\\command", "/ve", "/d", command, "/f");
  onTestFinished(async () => {
    for (const key of [".sample-file", "sample-link"]) await reg("delete", `HKCR\\${key}`, "/f");
  });
  // The space, the ampersand and the umlaut would each show a fault in quoting or encoding.
  const file = join(folder, "a & ü.sample-file");
  await Promise.all([writeFile(file, ""), writeFile(log, "")]);
  await desktop.openPath(file);
  await expect.poll(() => readFile(log, "utf8")).toBe(JSON.stringify([file]));
  // Emptied because the handler appends.
  await writeFile(log, "");
  // Unescaped, the quotes would close those around %1 and make two arguments of the link.
  await desktop.openLink('sample-link:a" "b&c');
  await expect.poll(() => readFile(log, "utf8")).toBe(JSON.stringify(["sample-link:a%22 %22b&c"]));
  // The log has no extension, so no program is set up for it.
  await expect(desktop.openPath(log)).rejects.toThrow("Could not open");
});

test("a file goes to the Recycle Bin, and a pattern takes nothing along", async () => {
  const [one, other] = [join(folder, "ü one.txt"), join(folder, "other.txt")];
  // The file holds the path of this run's folder, which tells it from files of the same name that
  // earlier runs left in the bin.
  await Promise.all([writeFile(one, folder), writeFile(other, "")]);
  // The pattern matches both files, so carrying it out would take the other one too.
  await expect(desktop.trash(join(folder, "*.txt"))).rejects.toThrow();
  await desktop.trash(one);
  expect([await exists(one), await exists(other)]).toEqual([false, true]);
  const bin = env.WINE_TRASH;
  if (bin) expect(await readFile(join(bin, "files/ü one.txt"), "utf8")).toBe(folder);
});

test("the system stays awake until the last request has ended", () => {
  const readState = () => {
    // The function returns the state it replaces, so reading means setting a state and then
    // putting the old one back. The lowest bit says that the system must stay awake.
    const state = call.SetThreadExecutionState(0x80000000);
    call.SetThreadExecutionState(state);
    return state & 1;
  };
  const [one, other] = [desktop.keepAwake("one"), desktop.keepAwake("other")];
  one();
  // A repeated release is expected to count once, which leaves the other request in force.
  one();
  expect(readState()).toBe(1);
  other();
  expect(readState()).toBe(0);
});

test("the login item is a value of the Run key", async () => {
  await desktop.loginItem.set(true);
  expect(await reg("query", `${currentVersion}\\Run`)).toContain(
    '"C:\\Program Files\\node.exe" "C:\\My App\\launch.mjs"',
  );
  await desktop.loginItem.set(false);
  // The second time there is no value left to delete, and that must not be an error.
  await desktop.loginItem.set(false);
  expect(await reg("query", `${currentVersion}\\Run`)).not.toContain("Sample");
});

test("light and dark are followed", async () => {
  // Going through both values brings at least one change, whichever was set before.
  for (const isDark of [true, false]) {
    const value = ["/v", "AppsUseLightTheme", "/t", "REG_DWORD", "/d", isDark ? "0" : "1", "/f"];
    await reg("add", `${currentVersion}\\Themes\\Personalize`, ...value);
    const [everyWindow, settingChanged] = [0xffff, 0x1a];
    // The reg command changes the value without telling open windows, so the test broadcasts the
    // message that makes them read it again.
    await callAsync.SendMessageTimeoutW(everyWindow, settingChanged, 0, 0, 0, 5_000, null);
    await expect.poll(() => desktop.colourScheme.isDark).toBe(isDark);
  }
});

test("a global shortcut acts, and is refused while somebody else has it", async () => {
  const other = await open();
  onTestFinished(other.dispose);
  const action = vi.fn();
  expect(await other.desktop.globalShortcuts.register("Ctrl+Shift+Space", () => {})).toBe(true);
  // Both spellings come to the same keys on Windows. These services have no record of the other
  // registration, so the refusal comes from Windows.
  expect(await desktop.globalShortcuts.register("CmdOrCtrl+Shift+Space", action)).toBe(false);
  other.desktop.globalShortcuts.unregisterAll();
  // Unregistering is not awaited, so the keys may be free only a moment later.
  await expect.poll(() => desktop.globalShortcuts.register("CmdOrCtrl+Shift+Space", action)).toBe(true);
  press(0x11, 0x10, 0x20);
  await expect.poll(() => action.mock.calls.length).toBe(1);
});

test("a tray icon shows in the taskbar, takes a click, and has a menu that doesn't block", async () => {
  const picture = new PNG({ width: 32, height: 32 });
  // One opaque green pixel, repeated over the whole picture, gives a colour to look for on the
  // screen.
  picture.data.fill(Buffer.of(0, 255, 0, 255));
  const onClick = vi.fn();
  const tray = desktop.createTray({ icon: PNG.sync.write(picture), tooltip: "Sample", onClick });
  // Only Quit can be chosen. The hidden command and the separator must not take the first press of
  // the Down key.
  tray.setMenu([
    { kind: "command", label: "Hidden", isHidden: true, run() {} },
    { kind: "separator" },
    { kind: "role", role: "quit", label: "Quit" },
  ]);
  await expect.poll(() => findColour(0, 255, 0)).toBeDefined();
  expect(await desktop.canShowTray()).toBe(true);
  const { x, y } = (await findColour(0, 255, 0)) ?? expect.unreachable();
  // A few pixels in from the first green one, to land within the icon.
  click(x + 4, y + 4);
  await expect.poll(() => onClick.mock.calls.length).toBe(1);

  click(x + 4, y + 4, "right");
  // This is the window class that Windows gives to menus.
  await expect.poll(() => findWindow("#32768")).not.toBe(0);
  // Registering needs an answer from the message window, so success shows that it still works
  // while the menu is open.
  expect(await desktop.globalShortcuts.register("Alt+F9", () => {})).toBe(true);
  // Down selects the first entry, and Enter below runs it.
  press(0x28);
  press(0x0d);
  await expect.poll(() => runRole.mock.calls).toEqual([["quit"]]);
  tray.destroy();
  await expect.poll(() => findColour(0, 255, 0)).toBeUndefined();
});

test("a notification shows as a balloon", async () => {
  // The body is far longer than the 256 places a balloon has, so it is cut to 254 characters and
  // an ellipsis.
  desktop.notifications.show({ title: "Done", body: "x".repeat(1_000), isSilent: true, onClick() {} });
  await expect.poll(() => findWindow("tooltips_class32")).not.toBe(0);
  // Removing the icon takes its balloon along.
  services.dispose();
  await expect.poll(() => findWindow("tooltips_class32")).toBe(0);
});

test("lent text is on the clipboard for a while, and what was there comes back even after a failure", async () => {
  // The second services have a queue of their own, so they can use the clipboard while the first
  // are lending.
  const other = await open();
  onTestFinished(other.dispose);
  const { clipboard } = other.desktop;
  await clipboard.writeText("mine ü");
  // Fails with the text it has read, so one expectation covers both the lent text and the failure.
  const paste = async () => Promise.reject(new Error(await clipboard.readText()));
  await expect(desktop.clipboard.lendText("lent 完", paste)).rejects.toThrow("lent 完");
  expect(await clipboard.readText()).toBe("mine ü");
  // The write makes the other window the owner, so the saved text is not put back over it.
  await desktop.clipboard.lendText("lent", () => clipboard.writeText("newer"));
  expect(await clipboard.readText()).toBe("newer");
});

test("another program's window is found, seen in the picture, hidden, shown and kept on top", async () => {
  const program = spawn(process.execPath, [join(import.meta.dirname, "testing/other-program.mjs")], {
    stdio: "ignore",
  });
  onTestFinished(() => void program.kill());
  // The timeout leaves the new process 40 seconds to open its window.
  const caught = await services.windowSystem?.catchNext(program.pid ?? 0, AbortSignal.timeout(40_000));
  const window = caught ?? expect.unreachable();
  expect(await window.readOuterArea()).toEqual({ x: 100, y: 100, width: 300, height: 200 });
  await expect.poll(() => findColour(255, 0, 0)).toBeDefined();

  await window.putAway();
  await expect.poll(() => findColour(255, 0, 0)).toBeUndefined();
  expect(await window.hasKeyboard()).toBe(false);
  await window.show();
  await window.activate();
  await expect.poll(() => window.hasKeyboard()).toBe(true);

  await window.setAlwaysOnTop(true);
  await window.setActions({ isMinimisable: false, canBeFullScreen: true });
  // Found again by its title, to check the styles without going through the code under test.
  const handle = findWindow(null, "Other program");
  // The first value is the topmost flag of the extended style. The second covers the minimise and
  // maximise boxes, of which only maximise, 0x10000, should be left.
  expect([call.GetWindowLongPtrW(handle, -20) & 0x8, call.GetWindowLongPtrW(handle, -16) & 0x30000]).toEqual([
    0x8, 0x10000,
  ]);

  movePointer(12, 34);
  expect(await desktop.screen.pointer()).toEqual({ x: 12, y: 34 });
  // The point lies to the left of the primary display, so the nearest display has to be chosen.
  expect(await desktop.screen.workAreaNear(-50, 0)).toMatchObject({
    x: 0,
    y: 0,
    width: call.GetSystemMetrics(0),
  });
});
