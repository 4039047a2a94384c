/*
 * Runs the computer helper against real Linux programs on a private desktop, checking both its
 * replies and what the programs then show. One desktop and one helper serve the whole suite, so
 * the tests share a clipboard, a window order and the list of process ids that count as ours. A
 * test usually opens a program, finds an element in the window state, acts on it by id or by
 * place, and polls until the effect is visible. Programs end with their test, which keeps the app
 * list predictable for the next one.
 */
import { randomBytes } from "node:crypto";
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import sharp from "sharp";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { endProgram } from "../../../../tests/support/private-bus.ts";
import { waitFor } from "../../../../tests/support/wait-for.ts";
import { appList, menuItemList, windowState } from "../helper-tools/helper-records.ts";
import { quitMatchingApps } from "../helper-tools/running-apps.ts";
import type { ComputerHelper } from "./computer-helper.ts";
import { type HelperDesktop, openHelperDesktop } from "./testing/open-helper.ts";
import { watchInput } from "./testing/watch-input.ts";

let desktop: HelperDesktop;
let helper: ComputerHelper;
/**
 * Read through a closure on demand, so the last test can count another process as ours without
 * building a new helper.
 */
let ownIds = [process.pid];

beforeAll(async () => {
  desktop = await openHelperDesktop("1600x1100");
  const data = join(desktop.folder, "data");
  await mkdir(join(data, "applications"), { recursive: true });
  // Two entries with different uses: "Abacus" has a name unlike its command, so matching by name
  // and by program can be told apart, while "Invisible" runs a command that exits without ever
  // showing a window.
  for (const [name, command] of [
    ["Abacus", "galculator"],
    ["Invisible", "true"],
  ]) {
    const entry = `[Desktop Entry]\nType=Application\nName=${name}\nExec=${command}\n`;
    await writeFile(join(data, "applications", `${name}.desktop`), entry);
  }
  // Both variables point at the same folder, so applications installed on the machine that runs
  // the tests are not found by name.
  const env = { ...desktop.env, XDG_DATA_HOME: data, XDG_DATA_DIRS: data };
  helper = desktop.createHelper({ env, ownProcessIds: () => ownIds });
});
afterAll(() => desktop.close());

const listApps = async () => appList.parse(await helper.call("list_apps"));

/** The program ends with the test. */
async function open(program: string, args: string[] = [], env: NodeJS.ProcessEnv = {}, content = "MenuBar") {
  const { child, pid } = await desktop.open(program, args, env);
  onTestFinished(() => endProgram(child));
  const call = (method: string, params: object = {}) => helper.call(method, { pid, ...params });
  const read = async (params: object) => windowState.parse(await call("get_window_state", params));
  // Polls structured states until an item fits. The last match in the tree wins, and without a
  // label any item of that role will do.
  const find = (role: string, label?: string, params: object = {}) =>
    waitFor(`${role} ${label}`, async () => {
      const { items } = await read({ structured: true, ...params });
      return items.findLast((item) => item.role === role && (label === undefined || item.label === label));
    });
  // A listed window comes first, because a state can only be read once the program has one.
  // Waiting for the content role after that covers programs whose accessibility tree fills in
  // later than the window appears.
  await waitFor("its window", async () => (await listApps()).find((app) => app.pid === pid));
  await find(content);
  return {
    pid,
    call,
    read,
    find,
    text: async (params?: object) => (await find("TextField", undefined, params)).value,
  };
}

test("a calculator is pressed in the background, and by the place of a button also at double size", async () => {
  const calculator = await open("galculator", [], { GDK_SCALE: "2" });
  // Opened after the calculator, so this window is in front and the calculator has to be pressed
  // behind it.
  const { pid: frontPid } = await watchInput(desktop);
  const display = async () => (await calculator.find("StaticText")).value;
  const { id: element } = await calculator.find("Button", "7");
  expect(await calculator.call("click", { element })).toMatchObject({ via: "accessibility" });
  await expect.poll(display).toBe("7");
  expect((await listApps()).find(({ active }) => active)?.pid).toBe(frontPid);

  // The middle of the button is clicked: a frame of [10, 20, 40, 30] gives the point 30, 35. With
  // the doubled scale, a mix-up of logical and real pixels would miss the button.
  const { frame: [x = 0, y = 0, width = 0, height = 0] = [] } = await calculator.find("Button", "3");
  expect(await calculator.call("click", { x: x + width / 2, y: y + height / 2 })).toMatchObject({
    via: "pointer",
  });
  // The 3 joins the 7 that is already on the display, which shows that both presses reached the
  // same calculator.
  await expect.poll(display).toBe("73");
  expect(await helper.call("restore_front")).toEqual({ restored: true });
  await expect.poll(async () => (await listApps())[0]?.pid).toBe(frontPid);
  // The window in front was given back by the call before, so there is nothing left to restore.
  expect(await helper.call("restore_front")).toEqual({ restored: false });
});

test("text is typed, pasted, selected and replaced, and a large picture on the clipboard survives", async () => {
  const { call, find, text } = await open("mousepad");
  // Random bytes rather than a valid picture: only their exact return matters, and their size
  // makes the clipboard carry far more than a short text.
  const copied = randomBytes(3_000_000);
  await desktop.copy(copied, "image/png");
  const { id: element } = await find("TextField");
  expect(await call("type_text", { element, text: "plain\n" })).toMatchObject({ via: "keyboard" });
  // Without an element, the text goes on where the last call left the caret. The reply shows the
  // route taken: plain ASCII went by keyboard, this text by clipboard.
  expect(await call("type_text", { text: "🎉 Türkçe 日本語" })).toMatchObject({ via: "clipboard" });
  // The search minds upper and lower case, so "türkçe" does not find "Türkçe".
  await expect(call("select_text", { element, text: "türkçe" })).rejects.toThrow(
    `"türkçe" is not in the element's text`,
  );
  await call("select_text", { element, text: "Türkçe" });
  await call("paste", { text: "x" });
  await expect.poll(text).toBe("plain\n🎉 x 日本語");
  // By now the clipboard has been used for typing and for pasting, and the picture must still come
  // back byte for byte.
  expect((await desktop.paste("image/png")).equals(copied)).toBe(true);

  // Ten characters a line, of which the emoji takes two UTF-16 units, make 110,000 units in all.
  // Selecting without a text takes the whole field, so the paste replaces everything.
  const long = "ğüşiöçİı🎉\n".repeat(10_000);
  await call("select_text", { element });
  await call("paste", { text: long });
  // A state may hold just a part of so long a text, hence the test for a part here. The full text
  // is compared after the program itself has copied it.
  expect(long).toContain(await text());
  await call("press_key", { key: "ctrl+a" });
  await call("press_key", { key: "ctrl+c" });
  expect((await desktop.paste()).equals(Buffer.from(long))).toBe(true);

  // Enough lines to overflow the window, so that there is something to scroll.
  const lines = "line\n".repeat(300);
  expect(await call("set_value", { element, value: lines })).toMatchObject({ via: "accessibility" });
  expect(await text()).toBe(lines);
  expect(await call("scroll", { element, direction: "UP" })).toMatchObject({ via: "accessibility" });
  await call("perform_action", { element, action: "ShowMenu" });
  await find("MenuItem", "Undo");
  await call("press_key", { key: "esc" });
  await expect(call("perform_action", { element, action: "close tab" })).rejects.toThrow(
    "close tab is not available",
  );
});

// The watching window notes keys but never asks for the clipboard's content, so a paste into it is
// never taken.
test("a paste that no field has taken fails, and what the person copies during a paste stays", async () => {
  const { pid } = await watchInput(desktop);
  const paste = () => helper.call("paste", { pid, text: "lent" });
  const copied = async () => String(await desktop.paste());
  await desktop.copy("older");
  await expect(paste()).rejects.toThrow("the app did not take the text");
  expect(await copied()).toBe("older");

  // Not awaited yet: the test has to copy something else while the lent text is still on the
  // clipboard. The paste then ends without an error, and must not put "older" over "newer".
  const pasting = paste();
  await expect.poll(copied).toBe("lent");
  await desktop.copy("newer");
  await pasting;
  expect(await copied()).toBe("newer");
});

test("what the person copied is back when the helper is killed in the middle of a paste", async () => {
  const { pid } = await watchInput(desktop);
  await desktop.copy("older");
  let helperPid = 0;
  // A second helper, so that killing it leaves the shared one alive for the tests that follow.
  const dying = desktop.createHelper({
    clipboard: {
      // Kills the helper after the text is on the clipboard and before the paste goes out, the
      // moment at which the person's own copy is at stake.
      lendText: (text, paste) =>
        desktop.clipboard.lendText(text, () => {
          process.kill(helperPid, "SIGKILL");
          return paste();
        }),
    },
  });
  // Must be known before the paste starts, since a signal to process 0 would go to the test's own
  // process group.
  helperPid = ((await dying.call("status")) as { pid: number }).pid;
  await expect(dying.call("paste", { pid, text: "lent" })).rejects.toThrow("the helper stopped");
  await expect.poll(async () => String(await desktop.paste())).toBe("older");
});

test("a GTK 4 program is read, written in, and clicked at the place of its buttons", async () => {
  // Waits for a text field in place of the default menu bar, as this program keeps its menu behind
  // a button.
  const { call, find, text } = await open("gnome-text-editor", [], {}, "TextField");
  const { id: element } = await find("TextField");
  await call("set_value", { element, value: "one two 🎉" });
  await call("select_text", { element, text: "two" });
  await call("paste", { text: "2" });
  await expect.poll(text).toBe("one 2 🎉");

  const { frame: [x = 0, y = 0, width = 0, height = 0] = [] } = await find("Button", "Menu");
  await call("click", { x: x + width / 2, y: y + height / 2 });
  await find("MenuItem", "Preferences");
}, 120_000);

test("a Qt program takes commands from its menus, also deep ones and one that opens a dialog", async () => {
  const { call, find, read } = await open("featherpad");
  // On a busy computer a menu may open too late.
  const choose = (...path: string[]) =>
    waitFor(`the menu item ${path}`, () => call("menu", { path }).catch(() => undefined));
  await call("type_text", { text: "one" });
  // With everything selected, the next typing replaces "one", so the field holds "two" only if the
  // menu command really ran.
  await choose("Edit", "Select All");
  await call("type_text", { text: "two" });
  await expect.poll(async () => (await read({ diff: false })).tree).toContain('TextField = "two"');
  const encodings = ["Options", "Encoding", "Unicode"];
  // The first three steps exist and the last does not, so the error names the items at the depth
  // that was reached.
  await expect(call("menu", { path: [...encodings, "UTF-64"] })).rejects.toThrow("items here: UTF-8, UTF-16");
  await choose(...encodings, "UTF-16");
  expect(await call("menu_items", { path: encodings })).toMatchObject([
    { title: "UTF-8" },
    { title: "UTF-16", checked: true },
  ]);
  expect(await call("menu_items", { path: ["Options"] })).toContainEqual(
    expect.objectContaining({ title: "Line Numbers", shortcut: "ctrl+l" }),
  );
  await choose("File", "Save As");
  await find("TextField", "File name:");
});

test("menus are listed and chosen from, in the window that an id names", async () => {
  const { pid, call, find, text } = await open("mousepad");
  const items = async (...path: string[]) => menuItemList.parse(await call("menu_items", { path }));
  const windows = async () => (await listApps()).find((app) => app.pid === pid)?.windows ?? [];
  // The lower-case "file" finds the menu "File", and the shortcut is given in the same form that
  // press_key takes.
  expect(await items("file")).toContainEqual({
    title: "Save As...",
    enabled: true,
    submenu: false,
    shortcut: "ctrl+shift+s",
  });
  // Listing a command must not run it.
  expect(await items("File", "Quit")).toEqual([]);
  // Nothing has been typed yet, so there is nothing to undo and the program has greyed the item
  // out.
  await expect(call("menu", { path: ["Edit", "Undo"] })).rejects.toThrow(
    'menu item "Edit › Undo" is disabled right now',
  );
  await expect(call("menu", { path: ["Nothing"] })).rejects.toThrow(
    'no menu item "Nothing"; items here: File, Edit',
  );

  // Carries a number as well as an id. Once "activate" has brought the first window forward,
  // number 1 means the other window, so the upper-case command lands correctly only because the id
  // wins.
  const first = { window: 1, window_id: (await windows())[0]?.id };
  // Menu steps may carry a "&" mark and may be cut short: "New Win" finds the item that opens a
  // second window.
  await call("menu", { path: ["&File", "New Win"] });
  await expect.poll(windows).toHaveLength(2);
  await find("TextField");
  await call("type_text", { ...first, text: "first" });
  await call("press_key", { ...first, key: "cmd+a" });
  await call("activate", { window: 1 });
  await call("menu", { ...first, path: ["Edit", "Convert", "To Upper"] });
  await expect.poll(() => text(first)).toBe("FIRST");
  expect(await text({ window: 1 })).toBe("");

  // The first window is in front by now, so the entry at index 1 is the new, empty one.
  const second = { window_id: (await windows())[1]?.id };
  await call("perform_action", {
    ...second,
    element: (await find("Window", undefined, second)).id,
    action: "close",
  });
  await expect.poll(windows).toHaveLength(1);
  // An id whose window has closed is an error, and does not fall back to the window that is left.
  await expect(call("type_text", { ...second, text: "x" })).rejects.toThrow("that window is gone");
});

test("the windows of an editor that was started twice are numbered together", async () => {
  // The flag gives each start its own process. The helper still lists them as one app, with the
  // later window as 0 and the earlier one as 1.
  const { text: behindText } = await open("mousepad", ["--disable-server"]);
  const { call, text } = await open("mousepad", ["--disable-server"]);
  const editors = (await listApps()).filter(({ bundleId }) => bundleId === "mousepad");
  expect(editors).toMatchObject([{ windows: [{ window: 0 }, { window: 1 }] }]);
  const behind = { window_id: editors[0]?.windows[1]?.id };
  await call("type_text", { window: 1, text: "behind" });
  await expect.poll(() => text(behind)).toBe("behind");
  // Typing brought the earlier window to the front, so number 1 now means the empty one.
  expect(await behindText({ window: 1 })).toBe("");
  await expect(call("type_text", { window: 2, text: "x" })).rejects.toThrow("the app has no window 2");
});

test("chords, clicks, drags and the wheel arrive as single events", async () => {
  const { pid, events } = await watchInput(desktop);
  const call = (method: string, params: object) => helper.call(method, { pid, settle: false, ...params });
  // On Linux "cmd" is pressed as Control, a right Shift as the left one, and a space separates
  // like "+". Of "a+b" just the last key is sent.
  for (const key of ["cmd+Shift_R+t", "ctrl alt", "a+b"]) await call("press_key", { key });
  await expect(call("press_key", { key: "ctrl+Hyper" })).rejects.toThrow(
    "unknown key 'hyper' in 'ctrl+Hyper'",
  );
  await call("click", { x: 200, y: 200, button: "right", count: 2 });
  await call("drag", { from_x: 200, from_y: 200, to_x: 260, to_y: 250 });
  await call("scroll", { x: 200, y: 200, direction: "left", amount: 1 });
  // Taking out the shared place leaves one place in the result, the end of the drag: "+1
  // -1@260,250" is a press at 200,200 and a release at 260,250. Buttons 6 are the wheel to the
  // left.
  await expect
    .poll(() => events().replaceAll("@200,200", ""))
    .toBe(
      "+Control_L +Shift_L +T -T -Shift_L -Control_L +Control_L +Alt_L -Alt_L -Control_L +b -b +3 -3 +3 -3 +1 -1@260,250 +6 -6",
    );
});

test("a request that was given up sends nothing, also when it was waiting behind another", async () => {
  const { pid, events } = await watchInput(desktop);
  const stop = new AbortController();
  const { signal } = stop;
  await listApps();
  // No window will ever come of this launch, so it stays pending and keeps the next request
  // waiting behind it.
  const launching = helper.call("launch_app", { app: "Invisible" }, { signal });
  await expect(helper.call("type_text", { pid, text: "late" }, { timeoutMs: 1 })).rejects.toThrow(
    "did not answer in time",
  );
  stop.abort(new Error("Stop"));
  await expect(launching).rejects.toThrow("Stop");
  // A later key that does arrive proves the point: had "late" been sent after its timeout, its
  // letters would stand before the z.
  await helper.call("press_key", { pid, key: "z" });
  await expect.poll(events).toBe("+z -z");
});

test("only desktop entries are started by name, a running app is brought up, and the bench can end it", async () => {
  // The shell can be run as a command but has no desktop entry here, so its name finds nothing.
  await expect(helper.call("launch_app", { app: "sh" })).rejects.toThrow("no app named 'sh' was found");
  const [started] = appList.parse([await helper.call("launch_app", { app: "abac" })]);
  const running = await waitFor("the calculator", async () =>
    (await listApps()).find(({ name }) => name === "Abacus"),
  );
  expect([started?.name.slice(0, 4).toLowerCase(), running.bundleId]).toEqual(["abac", "galculator"]);
  // A Windows path works too: folder, ending and case are ignored, which leaves "galculator". The
  // same pid shows that no second copy was started.
  expect(await helper.call("launch_app", { app: "C:\\x\\Galculator.exe" })).toMatchObject({
    pid: running.pid,
    active: true,
  });
  // Spaces around the name and its case do not matter. The empty list afterwards also relies on
  // earlier tests having ended their programs.
  await quitMatchingApps({ helper }, [" ABACUS "]);
  await expect.poll(listApps).toEqual([]);
});

test("our own window gets no key and no click, and is in no picture, when it stays in front", async () => {
  const editor = await open("mousepad");
  // With the editor at 0,0, places in its picture equal places on the screen, which the brightness
  // checks at the end rely on.
  await desktop.run("xdotool", "windowmove", "--sync", (await editor.read({ tree: false })).id ?? "", 0, 0);
  // Opened after the editor, so it lies on top: 400 by 300 from the corner, it covers 200,200 but
  // not 500,400.
  const own = await watchInput(desktop);
  ownIds = [process.pid, own.pid];
  expect(await helper.call("list_apps")).toMatchObject([{ pid: editor.pid }]);
  // A window manager that is held up brings nothing forward.
  const manager = Number((await desktop.run("xprop", "-root", "_OPENBOX_PID")).split(" ").at(-1));
  process.kill(manager, "SIGSTOP");
  // The desktop is shared by the suite, so the manager must go on even when an assertion below
  // fails.
  onTestFinished(() => void process.kill(manager, "SIGCONT"));

  // Each call goes to the editor, except that the first replaces the pid with ours. The drag
  // starts on the editor and ends on our window, and is refused as well.
  for (const [method, params] of [
    ["get_window_state", { pid: own.pid }],
    ["press_key", { key: "return" }],
    ["type_text", { text: "a" }],
    ["paste", { text: "a" }],
    ["click", { x: 200, y: 200 }],
    ["scroll", { x: 200, y: 200 }],
    ["drag", { from_x: 500, from_y: 400, to_x: 200, to_y: 200 }],
    ["menu", { path: ["File", "New"] }],
  ] as const) {
    await expect(editor.call(method, params), method).rejects.toThrow("that is Tavrino itself");
  }
  // Windows gives the foreground away only after a tap of Alt.
  expect(own.events().replace(/[+-]Alt_L ?/g, "")).toBe("");

  const { size = [], screenshot } = await editor.read({ screenshot: true, max_edge: 100 });
  const { data = "", width, scale = 0 } = screenshot ?? {};
  // An edge of 100 was asked for, yet the picture is 320 wide, so 320 is the least that is given.
  expect([width, scale]).toEqual([320, 320 / (size[0] ?? 0)]);
  const grey = await sharp(Buffer.from(data, "base64")).greyscale().raw().toBuffer();
  // One byte a pixel, row after row. In a window 640 wide the scale is 0.5, so 200,200 is found at
  // 100 * 320 + 100 = 32,100.
  const brightnessAt = (x: number, y: number) => grey[Math.round(y * scale) * 320 + Math.round(x * scale)];
  // Our window leaves a black patch where it covers the editor, while the editor beside it stays
  // light.
  expect(brightnessAt(200, 200)).toBeLessThan(10);
  expect(brightnessAt(500, 400)).toBeGreaterThan(200);
});
