/*
 * Runs a history through its plain functions, with no editor involved. Each test builds its
 * history with `visit`, which pushes places in order onto an empty one, and then reads the entries
 * and index that come back.
 */
import { expect, test } from "vitest";
import {
  canHistoryGoBack,
  canHistoryGoForward,
  newEditorHistory,
  normalizeEditorLocation,
  pushEditorLocation,
  stepEditorHistory,
} from "./editor-history.ts";

const at = (path: string, line: number) => ({ root: "/site", path, line, column: 1 });
const visit = (...places: readonly ReturnType<typeof at>[]) =>
  places.reduce(pushEditorLocation, newEditorHistory());

test("places close to each other are one, and going on from an earlier one forgets what lay ahead", () => {
  const history = visit(at("a", 10), at("a", 13), at("a", 17), at("b", 17));
  expect(history.entries.map(({ path, line }) => `${path}${line}`)).toEqual(["a13", "a17", "b17"]);
  const back = stepEditorHistory(history, "back");
  expect(back.target).toEqual(at("a", 17));
  expect([canHistoryGoBack(back.history), canHistoryGoForward(back.history)]).toEqual([true, true]);
  // Pushed from index 1, so "b17" is cut off before "c" is added.
  const moved = pushEditorLocation(back.history, at("c", 1));
  expect(moved.entries.map(({ path }) => path)).toEqual(["a", "a", "c"]);
  expect(stepEditorHistory(moved, "forward")).toEqual({ history: moved });
});

test("the latest fifty places are kept", () => {
  const { entries, index } = visit(...Array.from({ length: 60 }, (_, file) => at(`${file}`, 1)));
  // Files "0" to "9" fall off the front, and the index moves with them to stay on the last entry.
  expect([entries.length, index, entries[0]?.path]).toEqual([50, 49, "10"]);
});

test("a place that can't be is the nearest that can", () => {
  expect(normalizeEditorLocation({ ...at("a", 0), column: 3.7 })).toMatchObject({ line: 1, column: 3 });
  expect(normalizeEditorLocation(at("a", Number.NaN)).line).toBe(1);
});
