// Covers the calls made to Windows and how their failures are handled. services.windows.test.ts uses the real
// functions.
import { rmSync } from "node:fs";
import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { PNG } from "pngjs";
import { expect, test, vi } from "vitest";
import { commandLine } from "./open.ts";
import { standInWindows } from "./testing/stand-in-windows.ts";

/**
 * The comma and the space in the name matter to Explorer's /select argument, where the path has to
 * be quoted.
 */
async function createFile(): Promise<string> {
  const file = join(await mkdtemp(join(tmpdir(), "windows-")), "a, b.txt");
  await writeFile(file, "");
  return file;
}

test.each([
  [{ APPDATA: "D:\\Roaming", USERPROFILE: "C:\\Users\\a" }, "D:\\Roaming\\App"],
  [{ USERPROFILE: "C:\\Users\\a" }, "C:\\Users\\a\\AppData\\Roaming\\App"],
])("with %j the data lies in %s", async (env, userData) => {
  expect((await standInWindows({}, env)).folders.userData).toBe(userData);
});

// Backslashes escape only before a quote. The one that ends C:\folder\ is therefore doubled before
// the closing quote, and in a\" b one backslash becomes two, with a third for the quote itself.
test.each([
  [["C:\\a b\\c.exe", ""], '"C:\\a b\\c.exe" ""'],
  [["C:\\folder\\"], '"C:\\folder\\\\"'],
  [['a\\" b'], '"a\\\\\\" b"'],
])("the command line of %j", (args, line) => {
  expect(commandLine(args)).toBe(line);
});

test("when Windows refuses, nothing counts as done", async () => {
  const file = await createFile();
  const desktop = await standInWindows({
    // ShellExecuteW reports success by a value above 32, and 31 means that no program is
    // associated with the file.
    ShellExecuteW: () => 31,
    RegSetKeyValueW: () => 5,
    GetSystemMetrics: () => 8,
  });
  const reader = await desktop.openScreenReader();
  expect([
    desktop.secrets.isAvailable,
    desktop.notifications.isAvailable,
    await desktop.canShowTray(),
  ]).not.toContain(true);
  expect(await desktop.globalShortcuts.register("Alt+Space", () => {})).toBe(false);
  expect(() => desktop.secrets.encrypt("key")).toThrow();
  await expect(desktop.openPath(file)).rejects.toThrow("no program is set up");
  await expect(desktop.loginItem.set(true)).rejects.toThrow("code 5");
  await expect(reader?.capture({ x: 0, y: 0, width: 8, height: 8 })).rejects.toThrow("could not be read");
});

test("Explorer selects a file, and only web addresses go to the browser", async () => {
  const file = await createFile();
  const opened: unknown[] = [];
  const desktop = await standInWindows({
    // push returns the new length, so the results are 33 and 34, which count as success.
    ShellExecuteW: (_owner, _verb, target, parameters) => 32 + opened.push([target, parameters]),
  });
  await desktop.revealPath(file);
  await desktop.openAddress("https://a.example/?a=b&c");
  // This is refused before it reaches ShellExecuteW: the list below holds only the two calls
  // above.
  await expect(desktop.openAddress("ms-msdt:x")).rejects.toThrow("Not a web address");
  expect(opened).toEqual([
    [expect.stringMatching(/^C:\\Windows.explorer\.exe$/), `/select,"${file}"`],
    ["https://a.example/?a=b&c", null],
  ]);
});

test("nothing is deleted on a drive without a Recycle Bin, and a file that stays is a failure", async () => {
  const file = await createFile();
  const [network, fixed] = [4, 3];
  // The first trash sees a network drive, the later ones a fixed drive.
  const GetDriveTypeW = vi.fn(() => fixed).mockReturnValueOnce(network);
  const SHFileOperationW = vi.fn(() => 0);
  const { trash } = await standInWindows({ GetDriveTypeW, SHFileOperationW });
  await expect(trash(file)).rejects.toThrow("no Recycle Bin");
  expect(SHFileOperationW).not.toHaveBeenCalled();
  // The operation reports 0, its code for success, yet the file is still there.
  await expect(trash(file)).rejects.toThrow("was not moved");
  // rmSync returns undefined, so this reports 0 as well, but now the file is gone.
  SHFileOperationW.mockImplementation(() => Number(rmSync(file) ?? 0));
  await trash(file);
});

// The modifiers are 1 for Alt, 2 for Ctrl and 4 for Shift, plus 0x4000, which stops repeats while
// the keys are held. Ctrl with Shift thus gives 0x4006. The 0x137 from VkKeyScanW is key 0x37 with
// Shift in the high byte, and "Ctrl+/" takes only the key from it: its modifiers stay 0x4002.
test.each([
  ["CmdOrCtrl+Shift+Space", 0x4006, 0x20],
  ["Alt+K", 0x4001, 0x4b],
  ["F12", 0x4000, 0x7b],
  ["Ctrl+/", 0x4002, 0x37],
])("the global shortcut %s", async (accelerator, modifiers, key) => {
  const RegisterHotKey = vi.fn((..._args: number[]) => 1);
  // On a German keyboard "/" is Shift and 7.
  const desktop = await standInWindows({ RegisterHotKey, VkKeyScanW: () => 0x137 });
  const action = vi.fn();
  await desktop.globalShortcuts.register(accelerator, action);
  // The first argument is the window. The id is read back because the hotKey message has to carry
  // the same one.
  const [, id = 0, ...keys] = RegisterHotKey.mock.calls[0] ?? [];
  expect(keys).toEqual([modifiers, key]);
  desktop.send("hotKey", id, 0);
  desktop.globalShortcuts.unregister(accelerator);
  desktop.send("hotKey", id, 0);
  expect(action).toHaveBeenCalledOnce();
});

test("a click on a notification acts, and a tray icon returns after Explorer has restarted", async () => {
  const taskbar = new Set<number>();
  const desktop = await standInWindows({
    Shell_NotifyIconW(operation, data) {
      // The icon's id lies at offset 16 of NOTIFYICONDATAW, after the size, its padding and the
      // window handle.
      const id = (data as Buffer).readUInt32LE(16);
      if (operation === 0) taskbar.add(id);
      // Operation 0 adds, 1 changes and 2 deletes. A change succeeds only for an icon that is
      // present.
      return Number(operation === 2 ? taskbar.delete(id) : taskbar.has(id));
    },
  });
  const onClick = vi.fn();
  desktop.notifications.show({ title: "Done", body: "", isSilent: false, onClick });
  await expect.poll(() => taskbar.size).toBe(1);
  // WM_USER + 5, so 1024 + 5: the person clicked the balloon.
  const balloonClicked = 1029;
  desktop.send("trayIcon", [...taskbar][0] ?? 0, balloonClicked);
  expect(onClick).toHaveBeenCalledOnce();
  await expect.poll(() => taskbar.size).toBe(0);

  desktop.createTray({ icon: PNG.sync.write(new PNG({ width: 2, height: 2 })), tooltip: "App", onClick });
  await expect.poll(() => taskbar.size).toBe(1);
  // A restarted Explorer has forgotten its icons and then broadcasts taskbarCreated.
  taskbar.clear();
  desktop.send("taskbarCreated", 0, 0);
  await expect.poll(() => taskbar.size).toBe(1);
  desktop.dispose();
  // There is no polling here, so dispose has to remove the icon before it returns.
  expect(taskbar.size).toBe(0);
});
