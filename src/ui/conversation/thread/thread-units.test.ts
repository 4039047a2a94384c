/*
 * Checks how items are laid out as single items, clusters and folds, and how clusters and
 * durations are put into words. The layout tests reduce the units to a short text of indexes, so
 * that an expectation shows at once what joined and what stayed outside. Ids come from a counter
 * that runs through the whole module, and some items are made once and shared by several cases.
 */
import { expect, test } from "vitest";
import type { ThreadItem, ToolItem } from "../../../shared/threads/thread-items.ts";
import { diffLineCounts } from "./classify-tool-step.ts";
import { clusterText, workedForText } from "./step-texts.ts";
import { buildThreadUnits, type ThreadUnit } from "./thread-units.ts";

let count = 0;
const id = () => `${++count}`;
const user = (more = {}): ThreadItem => ({ kind: "user", id: id(), text: "Go", ...more });
const text = (text = "Answer"): ThreadItem => ({
  kind: "assistant",
  id: id(),
  text,
  streaming: false,
  at: 0,
});
const thought: ThreadItem = { kind: "reasoning", id: id(), text: "Hm" };
const error: ThreadItem = { kind: "notice", id: id(), text: "Broken", tone: "error" };
const note: ThreadItem = { kind: "notice", id: id(), text: "Stopped.", tone: "info" };
const hook = (ok: boolean): ThreadItem => ({
  kind: "hook",
  id: id(),
  event: "after_edit",
  command: "lint",
  ok,
  durationMs: 1,
});
const tool = (toolName = "x", input: unknown = {}, more: Partial<ToolItem> = {}): ToolItem => ({
  kind: "tool",
  id: id(),
  toolName,
  input,
  status: "done",
  ...more,
});
/**
 * Neither this call nor the running one joins a cluster. A waiting call stays out of folds as
 * well, while a running one folds when its turn is no longer in progress.
 */
const awaiting = tool("x", {}, { status: "awaiting" });
const working = tool("x", {}, { status: "running" });

/** "0 [1-2 4] 5": items by their place, clusters with a dash, folds in brackets. */
const shape = (units: readonly ThreadUnit[]): string =>
  units
    .map((unit) => {
      if (unit.type === "item") return unit.index;
      if (unit.type === "cluster") return unit.cluster.indexes.join("-");
      return `[${shape(unit.units)}]`;
    })
    .join(" ");

// A lone call folds only if at least three items would go into the fold. Calls 1 and 3 lie side by
// side in "[1 3]" yet form no cluster, because the waiting call stands between them in the thread.
// The blank text in the third case is no answer, so it folds with the calls.
test.each([
  ["one call and an answer stay", [user(), tool(), text()], "0 1 2"],
  [
    "one call folds with what was said before",
    [user(), tool(), thought, text("First"), text()],
    "0 [1 2 3] 4",
  ],
  ["two calls fold without an answer", [user(), tool(), tool(), text(" ")], "0 [1-2 3]"],
  [
    "what waits and what failed stays outside",
    [user(), tool(), awaiting, tool(), error, text()],
    "0 [1 3] 2 4 5",
  ],
  ["calls after the answer fold too", [user(), text(), tool(), tool()], "0 1 [2-3]"],
  ["what is noted at the end stays outside", [user(), tool(), note, tool(), note], "0 [1 2 3] 4"],
  [
    "the latest failure of a hook stays outside",
    [user(), hook(true), tool(), hook(false), tool(), hook(false), text()],
    "0 [1 2 3 4] 5 6",
  ],
  ["a thought between calls keeps them apart", [user(), tool(), thought, tool(), text()], "0 [1 2 3] 4"],
  ["what comes before the first message never folds", [tool(), tool(), text()], "0-1 2"],
] as const)("%s", (_, items, expected) => {
  expect(shape(buildThreadUnits(items, false))).toBe(expected);
});

test("the turn in progress does not fold", () => {
  const items = [user(), tool(), tool(), text(), user(), tool(), tool(), working];
  expect(shape(buildThreadUnits(items, true))).toBe("0 [1-2] 3 4 5-6 7");
  // Once the task is idle, the running call 7 goes into the fold, but as an item beside the
  // cluster 5-6.
  expect(shape(buildThreadUnits(items, false))).toBe("0 [1-2] 3 4 [5-6 7]");
});

const clusterOf = (...items: readonly ToolItem[]) => {
  // Calls without a message before them never fold, so two or more finished ones come back as a
  // single cluster. One call alone is a plain item and throws below.
  const [unit] = buildThreadUnits(items, true);
  if (unit?.type !== "cluster") throw new Error("The calls are no cluster.");
  return unit.cluster;
};
const read = (path: string) => tool("read_file", { path });
/**
 * Shared, and even used twice in one case: it is classified once, as steps are cached by object,
 * but counted each time it occurs.
 */
const command = tool("run_commands", { command: "npm test" });
const inApp = (app: string) => tool("computer_state", { app });

// Parts are grouped by kind and app over the whole cluster, in order of first appearance, so the
// Notes calls join across the one in Mail. The same file read twice still reads "2 files", because
// calls are counted, not paths.
test.each([
  ["Read report.md, ran 1 command", [read("a/report.md"), command]],
  ["Read 2 files, ran 2 commands", [read("a"), read("b"), command, command]],
  ["Read 2 files", [read("a"), read("a")]],
  ["Ran 1 command, Edited report.md", [command, tool("write_to_file", { path: "report.md" })]],
  ["2 actions in Notes, 1 action in Mail", [inApp("com.apple.Notes"), inApp("Mail"), inApp("Notes")]],
  [
    "Created logo.svg with code, searched 1 time",
    [tool("apply_patch", "*** Add File: logo.svg\n+<svg/>"), tool("search_files")],
  ],
  ["1 action in Mail, 1 other step", [tool("computer_script", { code: "await app( 'Mail' )" }), tool()]],
])("%s", (expected, items) => {
  expect(clusterText(clusterOf(...items))).toBe(expected);
});

test("a cluster counts lines and failures", () => {
  // The "---" and "+++" lines are not counted, which leaves two added and one removed. The totals
  // stay the same with the failed call, so that one adds an error but no lines.
  const patch = "*** Begin Patch\n*** Update File: a\n--- a\n+++ b\n@@\n-one\n+two\n+three";
  const failed = tool("apply_patch", patch, { status: "error" });
  expect(clusterOf(tool("apply_patch", { input: patch }), failed)).toMatchObject({
    added: 2,
    removed: 1,
    errors: 1,
  });
  // The empty piece after the last newline counts as a line, hence 3 for two lines of text.
  expect(diffLineCounts(tool("write_to_file", { content: "a\nb\n" }))).toEqual({ added: 3, removed: 0 });
});

// One case for each form: seconds alone, minutes with seconds, hours with minutes.
test.each([
  [300, "Worked for 1s"],
  [64_000, "Worked for 1m 4s"],
  [3_720_000, "Worked for 1h 2m"],
])("%i ms reads %j", (ms, expected) => {
  expect(workedForText(ms)).toBe(expected);
});
