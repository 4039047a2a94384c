/*
 * Checks that the in-memory desktop takes queued answers in order and refuses choices that are not
 * on offer, both in message boxes and in menus.
 */
import { expect, test } from "vitest";
import { StandInDesktop } from "./stand-in.ts";

test("the test answers as a person would, and can't do what a person could not", async () => {
  const desktop = new StandInDesktop();
  const box = { kind: "warning", message: "Sure?", buttons: ["Do it", "Cancel"], defaultIndex: 1 } as const;
  desktop.answerMessage("Do it");
  expect(await desktop.showMessage({ ...box, cancelIndex: 1 })).toBe(0);
  // The one queued answer is used up, so this box counts as cancelled and gives index 1.
  expect(await desktop.showMessage({ ...box, cancelIndex: 1 })).toBe(1);
  desktop.answerMessage("Maybe");
  await expect(desktop.showMessage({ ...box, cancelIndex: 1 })).rejects.toThrow("Maybe");

  const chosen: unknown[] = [];
  const window = desktop.createWindow({ title: "", width: 1, height: 1, background: "", address: "" });
  const command = { kind: "command", label: "New", run: (target: unknown) => chosen.push(target) } as const;
  desktop.setMenu([{ kind: "submenu", label: "File", entries: [command] }]);
  // A command receives the focused window, so there has to be one.
  window.focus();
  desktop.chooseFromMenu("New");
  expect(chosen).toEqual([window]);
  // The label still matches, but a disabled command throws.
  desktop.setMenu([{ ...command, isDisabled: true }]);
  expect(() => desktop.chooseFromMenu("New")).toThrow();
});
