/*
 * Checks the rules for changing shortcuts: which keys collide, which stored maps are accepted and
 * what is kept of them. Maps and single changes go through the same normalising and pruning, so
 * the expected values hold canonical spellings and no defaults. The platform matters because
 * CmdOrCtrl is Ctrl everywhere but on macOS.
 */
import { expect, test } from "vitest";
import {
  effectiveShortcut,
  findShortcutConflict,
  type ShortcutOverrides,
  setShortcutOverride,
  shortcutCommands,
  validateShortcutMap,
} from "./shortcuts.ts";

test("the defaults collide neither with each other nor with what is reserved", () => {
  for (const platform of ["darwin", "linux"] as const) {
    for (const { id, defaultShortcut } of shortcutCommands) {
      expect(findShortcutConflict(id, defaultShortcut, {}, platform)).toBeNull();
    }
  }
});

// One bad entry refuses the whole map, even if the others are fine. An entry that equals its
// default is valid but dropped, so "cmd+," for the settings leaves an empty map.
test.each<[string, unknown, ShortcutOverrides | undefined]>([
  ["keys that an earlier command has", { "new-tab": "CmdOrCtrl+K" }, undefined],
  [
    "keys that an earlier command gave up",
    { "new-tab": "CmdOrCtrl+K", "command-palette": "" },
    { "command-palette": "", "new-tab": "CmdOrCtrl+K" },
  ],
  ["reserved keys", { "new-tab": "F2" }, undefined],
  ["a default", { "open-settings": "cmd+," }, {}],
  ["nothing where nothing was", { "quick-chat": "" }, {}],
  ["an unknown command", { "new-tab": "F5", "make-coffee": "F6" }, undefined],
  ["a number", { "new-tab": 5 }, undefined],
  ["a list", [], undefined],
])("a map with %s", (_, map, expected) => {
  expect(validateShortcutMap(map)).toEqual(expected);
});

test("off macOS Ctrl and CmdOrCtrl are one key, but a map that was stored before still loads", () => {
  // On Linux the first collides with the command palette and the second with the reserved quit
  // keys; on macOS both are free.
  const stored = { "new-task": "Ctrl+K", "close-tab": "Ctrl+Q" } as const;
  expect(validateShortcutMap(stored)).toEqual(stored);
  expect(validateShortcutMap(stored, { platform: "linux", current: {} })).toBeUndefined();
  expect(validateShortcutMap(stored, { platform: "darwin", current: {} })).toEqual(stored);

  const changed = { ...stored, "new-tab": "F5" };
  // Conflicts that `current` already has are tolerated, so F5 passes. Ctrl+P below is a new
  // conflict, with quick-open, and is refused.
  expect(validateShortcutMap(changed, { platform: "linux", current: stored })).toEqual(changed);
  const worse = { ...stored, "new-tab": "Ctrl+P" };
  expect(validateShortcutMap(worse, { platform: "linux", current: stored })).toBeUndefined();
});

test("a conflict names who has the keys", () => {
  expect(findShortcutConflict("new-tab", "Ctrl+Q", {}, "linux")).toEqual({
    kind: "reserved",
    id: "CmdOrCtrl+Q",
    title: "Quit Tavrino",
    accelerator: "Ctrl+Q",
  });
  expect(findShortcutConflict("new-tab", "⌘N", {}, "darwin")).toMatchObject({
    kind: "command",
    id: "new-task",
  });
  expect(findShortcutConflict("new-tab", "⌘N", { "new-task": "" }, "darwin")).toBeNull();
  expect(findShortcutConflict("new-tab", "", {}, "linux")).toBeNull();
});

test("only what differs from the defaults is kept", () => {
  const moved = setShortcutOverride({ "new-task": "" }, "command-palette", "ctrl+shift+p");
  expect(moved).toEqual({ "command-palette": "Ctrl+Shift+P", "new-task": "" });
  expect(setShortcutOverride(moved, "command-palette", "cmd+k")).toEqual({ "new-task": "" });
  // A lone "p" is no usable accelerator, so the map stays as it was.
  expect(setShortcutOverride(moved, "command-palette", "p")).toEqual(moved);
  expect(effectiveShortcut("new-task", moved)).toBe("");
  expect(effectiveShortcut("new-tab", { "new-tab": "nonsense" })).toBe("CmdOrCtrl+T");
});
