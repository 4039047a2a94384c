/*
 * Checks what the preference schema accepts, stores and lets an import change. Single values go
 * through `validatePreference`; whole records go through loading, importing and picking, where a
 * bad or foreign entry must not affect its neighbours.
 */
import { expect, test } from "vitest";
import {
  defaultPreferences,
  importablePrefs,
  loadPreferences,
  type PreferenceKey,
  pickPreferences,
  validatePreference,
  validatePrefs,
} from "./preferences.ts";

/**
 * 700 characters: too long for the lists limited to 120 or 160, but within the limit for keys that
 * hold a project's path.
 */
const longPath = "/folder".repeat(100);

// Undefined means refused. Number ranges don't accept text, but a choice does: "4" becomes 4. A
// local agent is kept as `fallbackModel` and turns to null in the gateway models. A list's length
// is checked before blanks are dropped, so 101 empty entries are refused.
test.each<[PreferenceKey, unknown, unknown]>([
  ["uiZoom", 75, 75],
  ["uiZoom", 74.5, undefined],
  ["uiZoom", 151, undefined],
  ["uiZoom", "100", undefined],
  ["lowBalanceUsd", Number.NaN, undefined],
  ["defaultBudgetUsd", null, null],
  ["defaultBudgetUsd", 0, undefined],
  ["mode", "plan", "plan"],
  ["mode", "everything", undefined],
  ["editorTabSize", 4, 4],
  ["editorTabSize", "4", 4],
  ["editorTabSize", 3, undefined],
  ["defaultModel", null, null],
  ["fallbackModel", "local:codex", "local:codex"],
  ["reviewModel", "local:codex", null],
  ["computerModel", "local:codex", null],
  ["customInstructions", "x".repeat(6000), "x".repeat(6000)],
  ["customInstructions", "x".repeat(6001), undefined],
  ["terminalEnv", "A=\0", undefined],
  ["blockedCommands", ["rm -rf", " rm -rf ", ""], ["rm -rf"]],
  ["blockedCommands", Array(101).fill(""), undefined],
  ["blockedCommands", ["ls", 1], undefined],
  ["blockedCommands", ["ls", "x".repeat(121)], undefined],
  ["mcpAlwaysAllow", [`project:${longPath}::files::*`], [`project:${longPath}::files::*`]],
  ["disabledSkills", [`project:${longPath}:style`], [`project:${longPath}:style`]],
  ["disabledRules", [`project:${longPath}:style.md`], [`project:${longPath}:style.md`]],
  ["shortcuts", { "new-tab": "cmd+shift+1" }, { "new-tab": "CmdOrCtrl+Shift+1" }],
])("%s: %j is kept as %j", (key, value, expected) => {
  expect(validatePreference(key, value)).toEqual(expected);
});

test("a bad value in a stored file falls back to its default and costs nothing else", () => {
  // Only `theme` survives: the zoom is out of range, null is no mode, and `unknown` isn't in the
  // schema.
  const loaded = loadPreferences({ theme: "dark", uiZoom: 1000, unknown: true, mode: null });
  expect(loaded).toEqual({ ...defaultPreferences, theme: "dark" });
  expect(loadPreferences([])).toEqual(defaultPreferences);
  expect(validatePrefs("text")).toEqual({});
});

test("an imported file changes looks but nothing that loosens safety", () => {
  // One usable shortcut is kept although the others in the map are dropped.
  const shortcuts = { "new-tab": "F5", "quick-chat": "F2", "make-coffee": "F6" };
  // `mode` is valid here but marked `isOwn` in the schema, so the import leaves it out.
  const imported = { mode: "plan", theme: "dark", auditLog: 1, shortcuts };
  expect(importablePrefs(imported, { platform: "linux", current: {} })).toEqual({
    theme: "dark",
    shortcuts: { "new-tab": "F5" },
  });
  expect(importablePrefs([], { platform: "linux", current: {} })).toEqual({});
});

test("only preferences are picked out of the settings", () => {
  // `projects` stands for data stored beside the preferences; the cast lets the extra key past the
  // type check.
  expect(pickPreferences({ ...defaultPreferences, projects: [] } as never)).toEqual(defaultPreferences);
});
