/*
 * Checks the built menu as data, without a desktop that shows it. A helper builds it with
 * callbacks that all write to one list, flattens the submenus and finds entries by label. The
 * tests then compare labels, accelerators and the notes that a click leaves behind.
 */
import { expect, test } from "vitest";
import type { MenuCommand, MenuEntry } from "../../desktop/desktop.ts";
import { buildAppMenu, type MenuOptions } from "./app-menu.ts";

/**
 * Builds a Linux development menu unless told otherwise. Replacing a callback through `options`
 * also takes away its note in `done`.
 */
function openMenu(options: Partial<MenuOptions> = {}) {
  const done: unknown[] = [];
  const menu = buildAppMenu({
    platform: "linux",
    isPackaged: false,
    shortcuts: {},
    send: (command) => done.push(command),
    toggleQuickWindow: () => done.push("quick"),
    stepZoom: (step) => done.push(step),
    gatewayUrl: () => "https://gateway.example",
    openAddress: (address) => done.push(address),
    ...options,
  });
  // A submenu stays in the list ahead of its own entries, so its label can be found as well.
  const flatten = (entries: readonly MenuEntry[]): readonly MenuEntry[] =>
    entries.flatMap((entry) => (entry.kind === "submenu" ? [entry, ...flatten(entry.entries)] : [entry]));
  const entries = flatten(menu).filter((entry) => entry.kind !== "separator");
  // The first match wins, which matters for labels that occur twice, such as "Close Window".
  const find = (label: string) => entries.find((entry) => entry.label === label);
  // The cast is not checked: a label that belongs to a role or to no entry makes this throw.
  const run = (label: string) => (find(label) as MenuCommand).run(undefined);
  return { menu, entries, find, run, done };
}

const labels = (entries: readonly MenuEntry[]) =>
  entries.map((entry) => (entry.kind === "separator" ? "-" : entry.label));

test("the application's own entries stand where the system has them", () => {
  const submenus = (platform: NodeJS.Platform) =>
    openMenu({ platform }).menu.flatMap((entry) => (entry.kind === "submenu" ? [entry] : []));
  const [linuxFile] = submenus("linux");
  expect(labels(submenus("linux"))).toEqual(["File", "Edit", "View", "Tabs", "Window", "Help"]);
  // The last five entries include the separator, which shows that the application's entries form a
  // group of their own.
  expect(labels(linuxFile?.entries ?? []).slice(-5)).toEqual([
    "-",
    "Settings…",
    "Check for Updates…",
    "Sign Out…",
    "Quit Tavrino",
  ]);
  // On macOS an application menu comes first, so File is the second submenu there and ends with
  // closing the window.
  const [application, macFile] = submenus("darwin");
  expect(labels(application?.entries ?? [])).toContain("Keyboard Shortcuts");
  expect(labels(macFile?.entries ?? []).at(-1)).toBe("Close Window");
  expect(openMenu({ isPackaged: true }).find("Developer Tools")).toBeUndefined();
});

test("commands that no menu shows have their accelerators all the same", () => {
  const hidden = (shortcuts: MenuOptions["shortcuts"]) =>
    openMenu({ shortcuts }).entries.flatMap((entry) =>
      entry.kind === "command" && entry.isHidden ? [entry.accelerator] : [],
    );
  expect(hidden({})).toEqual([
    "CmdOrCtrl+Shift+L",
    "CmdOrCtrl+F",
    "CmdOrCtrl+Shift+C",
    "CmdOrCtrl+Shift+Y",
    "CmdOrCtrl+Shift+U",
    "CmdOrCtrl+Shift+A",
  ]);
  // The override takes the place of the command's default accelerator, and the command remains
  // hidden.
  expect(hidden({ "find-in-chat": "", "compact-context": "F7" })).toContain("F7");
  // An empty shortcut removes the hidden entry altogether, which leaves five of the six above.
  expect(hidden({ "find-in-chat": "" })).toHaveLength(5);
});

test.each<[MenuOptions["shortcuts"], string | undefined]>([
  [{}, "CmdOrCtrl+Shift+]"],
  [{ "next-tab": "CmdOrCtrl+Shift+]" }, undefined],
  [{ "new-tab": "Ctrl+Shift+]" }, undefined],
])("with %j the alternate way to the next tab has the keys %s", (shortcuts, expected) => {
  // The third case writes `Ctrl` where the menu writes `CmdOrCtrl`. On Linux both mean the same
  // keys, so the alternate entry has to give way there too.
  const entry = openMenu({ shortcuts }).find("Next Tab (Alternate)") as MenuCommand;
  expect(entry.accelerator).toBe(expected);
});

test("a click does what the entry says", () => {
  // Without a shortcut "New Tab" loses its accelerator but must still work by click.
  const { run, done } = openMenu({ shortcuts: { "new-tab": "" } });
  for (const label of ["New Tab", "Quick Chat Window", "Tab 3", "Zoom Out", "Documentation"]) run(label);
  expect(done).toEqual(["new-tab", "quick", "goto-tab-3", "out", "https://gateway.example/docs"]);
  // An address that is not http or https opens nothing, so the list stays empty.
  const local = openMenu({ gatewayUrl: () => "file:///etc" });
  local.run("Documentation");
  expect(local.done).toEqual([]);
});
