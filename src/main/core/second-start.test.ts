/*
 * Takes one `Windows` instance through a start: `showAnyWindow` opens nothing before the first
 * window, adds none while it is open, and opens a main window once it has been destroyed.
 */
import { expect, test } from "vitest";
import { StandInDesktop } from "../../desktop/testing/stand-in.ts";
import { Windows } from "./windows.ts";

test("a second start opens a main window after the last one has closed, but not before the first", () => {
  const windows = new Windows({ desktop: new StandInDesktop(), isDark: () => false, zoom: () => 1 });
  windows.showAnyWindow();
  expect(windows.all.size).toBe(0);

  const first = windows.createMainWindow();
  windows.showAnyWindow();
  expect([...windows.all]).toEqual([first]);

  first.destroy();
  windows.showAnyWindow();
  expect(windows.main?.isOpen).toBe(true);
});
