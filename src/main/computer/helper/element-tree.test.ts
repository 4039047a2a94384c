/*
 * Runs a helper against an element tree that the tests make up, and checks what it reports, what
 * it presses and which input it sends. `show` writes the tree to a file whose path the helper gets
 * in its environment, and later calls act on elements by the numbers that a read gave them. The
 * tests share the desktop, the helper and this file, so they must run one after another.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { runChild } from "../../../shared/node/run-child.ts";
import { windowState } from "../helper-tools/helper-records.ts";
import type { ComputerHelper } from "./computer-helper.ts";
import { joinSources, logicFolders } from "./native-sources.ts";
import { type HelperDesktop, nativeFiles, openHelperDesktop } from "./testing/open-helper.ts";
import { watchInput } from "./testing/watch-input.ts";

let desktop: HelperDesktop;
let helper: ComputerHelper;
let pid: number;
let treeFile: string;

beforeAll(async () => {
  desktop = await openHelperDesktop();
  ({ pid } = await desktop.open("galculator"));
  treeFile = join(desktop.folder, "tree.json");
  // On Linux the helper is built from the logic folders and `linux/` alone, so a file
  // `testing/x.cs` must pass as `linux/x.cs` to be compiled in.
  const files = Object.entries(nativeFiles)
    .filter(([path]) => !path.startsWith("linux/accessibility/"))
    .map(([path, text]) => [path.replace("testing/", "linux/"), text]);
  helper = desktop.createHelper({
    env: { ...desktop.env, TREE_FILE: treeFile },
    loadFiles: async () => Object.fromEntries(files),
  });
});
afterAll(() => desktop.close());

/**
 * The window spans x 100 to 600 and y 100 to 500 on the screen. Children have screen coordinates
 * too, as x, y, width and height.
 */
const show = (children: readonly object[]) =>
  writeFile(
    treeFile,
    JSON.stringify({ id: 0, type: "Window", name: "Main", frame: [100, 100, 500, 400], children }),
  );
const call = (method: string, params: object) =>
  helper.call(method, { pid, settle: false, ...params }, { timeoutMs: 50_000 });
const read = async (params: object = {}) => windowState.parse(await call("get_window_state", params));
/**
 * The ids stay the same whatever `renamed` is, so a second tree has changed elements and not new
 * ones.
 */
const buttons = (count: number, renamed = 0) =>
  Array.from({ length: count }, (_, index) => ({
    id: 1000 + index,
    type: "Button",
    name: index < renamed ? "new" : "old",
  }));
const numberOf = async (label: string) =>
  (await read({ structured: true })).items.find((item) => item.label === label)?.id;

test("the tree leaves out layout, repeats and what is out of sight, and never shows a password", async () => {
  const long = `two\nlines ${"x".repeat(400)}`;
  // Here the pane is mere layout, the text "Save" repeats its button, the image has nothing to
  // tell, and "Beside" starts at x 603, past the window's right edge at 600.
  await show([
    {
      type: "Pane",
      children: [
        {
          type: "Button",
          name: "Save all",
          accelerator: "Ctrl+S",
          children: [{ type: "Text", name: "Save" }],
        },
      ],
    },
    { type: "Edit", isPassword: true, value: "secret" },
    { type: "Edit", value: "" },
    { type: "Slider", help: "Volume", range: 0.5, frame: [110, 120, 30, 40] },
    { type: "Hyperlink", name: long, value: long },
    { type: "Image" },
    { type: "Button", name: "Hidden", isOffscreen: true },
    { type: "Button", name: "Beside", frame: [603, 100, 10, 10] },
  ]);
  expect((await read()).tree.split("\n")).toEqual([
    '[0] Window "Main"',
    ' [1] Button "Save all" [Ctrl+S] (Press)',
    " [2] TextField = (hidden)",
    ' [3] TextField = ""',
    ' [4] Slider "Volume" = "0.5"',
    ` [5] Link "two lines ${"x".repeat(80)}…"`,
  ]);
  const { items } = await read({ structured: true });
  expect(JSON.stringify(items)).not.toContain("secret");
  // Items 0 and 1 are the window and "Save all". Frames are reported relative to the window: 110,
  // 120 on the screen becomes 10, 20. A label keeps 300 characters, where the tree cuts the same
  // name after 90.
  expect(items.slice(2)).toMatchObject([
    { secure: true },
    {},
    { frame: [10, 20, 30, 40] },
    { label: long.slice(0, 300) },
  ]);
});

// Two limits decide between a list of changes and the whole tree. Of 100 elements, 50 changes are
// listed and 51 are not; of 60, already 41 are too many. A tree beyond the 350 elements of a
// default read is shown whole even when nothing changed.
test.each([
  [100, 0, /^No changes since the last read \(100 elements, same numbers\)\.$/],
  [100, 50, /^Changes since the last read .*:(\n~ \[\d+\] Button "new" \(Press\)){50}$/],
  [100, 51, /^\[0\] Window/],
  [60, 40, /^Changes/],
  [60, 41, /^\[0\] Window/],
  [351, 0, /^\[0\] Window.*\n… more elements not shown \(limit 350\)/s],
])("a second read of %i elements with %i changes", async (count, changes, expected) => {
  // The window counts as an element, hence one button less.
  await show(buttons(count - 1));
  await read();
  await show(buttons(count - 1, changes));
  expect((await read({ diff: true })).tree).toMatch(expected);
});

test("the number of a rebuilt element passes to the nearest one like it", async () => {
  const buy = (id: number, y: number) => ({ id, type: "Button", name: "Buy", frame: [110, y, 10, 10] });
  await show([buy(1, 300)]);
  const element = await numberOf("Buy");
  // The old button was at y 300, so the one at 310 is nearer than the one at 110, and id 3 must
  // receive the press.
  await show([buy(2, 110), buy(3, 310)]);
  await call("click", { element });
  expect(await readFile(`${treeFile}.pressed`, "utf8")).toBe("3");
  await show([]);
  await expect(call("click", { element })).rejects.toThrow(`element ${element} (Button "Buy") is gone`);
});

test("a press that opens a modal dialog is answered while the dialog is open", async () => {
  await show([{ id: 4, type: "Button", name: "Open", opensModalDialog: true }]);
  expect(await call("click", { element: await numberOf("Open") })).toMatchObject({ via: "accessibility" });
});

test("a field that takes no value directly is emptied with the keyboard", async () => {
  const { pid, events } = await watchInput(desktop);
  await show([{ id: 6, type: "Edit", value: "old", frame: [190, 190, 20, 20] }]);
  // The field gets its number 1 from this read, which must therefore name the same process.
  await read({ pid });
  expect(await call("set_value", { pid, element: 1, value: "" })).toMatchObject({ via: "keyboard" });
  await expect.poll(events).toMatch(/\+Control_L .*\+a -a .*-Control_L .*\+Delete -Delete/);
});

test("a click reaches the part of an element that can be seen, and never what covers it", async () => {
  const { pid, events } = await watchInput(desktop);
  const row = (id: number, name: string, y: number) => ({
    id,
    type: "ListItem",
    name,
    frame: [110, y, 200, 23],
  });
  // "Last" spans y 155 to 178, but the list ends at 160, where "Cancel" begins, so its middle is
  // covered and the click has to land above 160. "Below" lies wholly under "Cancel". Of "Cut",
  // only y 110 to 112 is within the list.
  await show([
    { id: 1, type: "List", frame: [110, 110, 200, 50], children: [row(2, "Last", 155), row(5, "Cut", 89)] },
    { id: 3, type: "Text", name: "Below", frame: [120, 170, 20, 20] },
    { id: 4, type: "Button", name: "Cancel", frame: [110, 160, 200, 60] },
  ]);
  const { items } = await read({ pid, structured: true });
  const click = (label: string, params: object) =>
    call("click", { pid, element: items.find((item) => item.label === label)?.id, ...params });
  await click("Last", {});
  await expect(click("Below", { count: 2 })).rejects.toThrow('nothing was clicked: Button "Cancel" is at');
  await expect(click("Cut", {})).rejects.toThrow("nothing was clicked");
  // The key marks the end of the input: with nothing between the first click and `z`, the refused
  // clicks have sent no events.
  await call("press_key", { pid, key: "z" });
  await expect.poll(events).toBe("+1@210,156 -1@210,156 +z -z");
});

test("a point on the window's edge is inside, and one beyond is not", async () => {
  await show([]);
  await call("click", { x: 500, y: 400 });
  await expect(call("click", { x: 501.5, y: 400 })).rejects.toThrow(
    "point (501, 400) is outside the window (500×400)",
  );
});

test("a read lists 50 to 3000 elements, and after 20,000 numbers they begin anew", async () => {
  await show(Array.from({ length: 3100 }, () => ({ type: "Button" })));
  expect((await read({ max_elements: 10 })).elements).toBe(50);
  // Seven reads of 3000 elements use up to 21,000 numbers, just enough to pass 20,000.
  for (let round = 0; round < 7; round++) expect((await read({ max_elements: 10_000 })).elements).toBe(3000);
  await expect(call("click", { element: 1 })).rejects.toThrow("element 1 is not known");
  expect((await read()).tree).toContain("\n [1] Button");
});

// `Add-Type` in Windows PowerShell compiles C# 5, so newer syntax would fail only there.
// `SendInput` rejects events of a wrong size; in a 64-bit process an `INPUT` takes 40 bytes.
test("the Windows part compiles as C# 5 without a warning, and an input event has the size that Windows expects", async () => {
  const [source, program] = [join(desktop.folder, "windows.cs"), join(desktop.folder, "windows.exe")];
  const main =
    "class P { static void Main() { System.Console.Write(System.Runtime.InteropServices.Marshal.SizeOf(typeof(Tavrino.INPUT))); } }";
  await writeFile(
    source,
    joinSources(nativeFiles, [...logicFolders, "windows/", "linux/automation/", "testing/"]) + main,
  );
  const references =
    "-r:WindowsBase,System.Drawing,System.Web.Extensions,System.Windows.Forms,Microsoft.CSharp";
  const { stderr } = await runChild("mcs", [
    "-langversion:5",
    "-warnaserror",
    references,
    `-out:${program}`,
    source,
  ]);
  expect(String(stderr)).toBe("");
  expect(String((await runChild("mono", [program])).stdout)).toBe("40");
});
