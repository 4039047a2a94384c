/*
 * Checks how withExtraCommands hands out shortcuts when actions ask for keys that are already
 * taken.
 */
import { expect, test } from "vitest";
import { type CommandEntry, withExtraCommands } from "./commands.ts";

test("an action gets no keys that a command or an earlier action has, however they are written", () => {
  const nextTab = { id: "next-tab", shortcut: "Ctrl+Tab" } as CommandEntry;
  const action = (shortcut: string) => ({ id: shortcut, title: "", keywords: "", shortcut, run: () => {} });
  const [, ...actions] = withExtraCommands(
    [nextTab],
    ["Ctrl+Tab", "Ctrl+Alt+T", "control+alt+t", "F7"].map(action),
  );
  // The command holds Ctrl+Tab, and "control+alt+t" is the second action's Ctrl+Alt+T in another
  // spelling. Both actions stay in the list with an empty shortcut.
  expect(actions.map(({ shortcut }) => shortcut)).toEqual(["", "Ctrl+Alt+T", "", "F7"]);
});
