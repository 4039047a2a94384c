/*
 * Checks what the thread view derives from a list of items: its flat rows, the facts that items
 * need of each other, a turn's pictures, search hits, reuse of known objects and the working line.
 * Small builders make the items, and the row tests run them through the real unit builder first,
 * so a change in folding or clustering can fail here too.
 */
import { expect, test } from "vitest";
import type { RunRecord, ThreadItem, ToolItem } from "../../../shared/threads/thread-items.ts";
import { findInThread } from "./find-in-thread.ts";
import { reuseKnownItems } from "./known-items.ts";
import { threadFacts } from "./thread-facts.ts";
import { buildThreadRows } from "./thread-rows.ts";
import { buildThreadUnits } from "./thread-units.ts";
import { turnImagePaths } from "./turn-images.ts";
import { formatElapsedSeconds, workingLabel } from "./working-label.ts";

/**
 * A run is enough for a turn-end row, even without files. It has no `undone` flag, which is why
 * the expected keys end in "undefined".
 */
const run: RunRecord = { before: "a", after: "b", files: [] };
const user = (id: string, more = {}): ThreadItem => ({ kind: "user", id, text: "Go", ...more });
const text = (id: string, more = {}): ThreadItem => ({
  kind: "assistant",
  id,
  text: "Answer",
  streaming: false,
  at: 0,
  ...more,
});
const notice = (id: string, tone: "info" | "error"): ThreadItem => ({ kind: "notice", id, text: "x", tone });
const tool = (id: string, more: Partial<ToolItem> = {}): ToolItem => ({
  kind: "tool",
  id,
  toolName: "x",
  input: {},
  status: "done",
  ...more,
});

/**
 * Shows a row as its key with one "› " for each open header it lies in. The headers whose keys are
 * in `open` count as open.
 */
const rowKeys = (items: readonly ThreadItem[], running: boolean, open: readonly string[] = []) =>
  buildThreadRows(items, buildThreadUnits(items, running), running, (key) => open.includes(key)).map(
    ({ key, depth }) => "› ".repeat(depth) + key,
  );

test.each([
  ["after its last answer", [user("a", { run }), text("b")], false, ["a", "b", "end-a-undefined"]],
  [
    "before what was noted later",
    [user("a", { run }), tool("b"), tool("c"), text("d"), notice("e", "info"), user("f")],
    false,
    ["a", "fold-a", "d", "end-a-undefined", "e", "f"],
  ],
  ["before an error", [user("a", { run }), notice("b", "error")], false, ["a", "end-a-undefined", "b"]],
  ["only once the run has ended", [user("a", { run }), text("b")], true, ["a", "b"]],
  ["not without files or images", [user("a"), text("b"), user("c")], false, ["a", "b", "c"]],
  ["not without a message", [text("b")], false, ["b"]],
])("what a turn made stands %s", (_, items, running, expected) => {
  expect(rowKeys(items, running)).toEqual(expected);
});

test("an open header is followed by what it stands for", () => {
  const items = [user("a"), tool("b"), tool("c"), text("d")];
  expect(rowKeys(items, false)).toEqual(["a", "fold-a", "d"]);
  expect(rowKeys(items, false, ["fold-a", "cluster-b"])).toEqual([
    "a",
    "fold-a",
    "› cluster-b",
    "› › b",
    "› › c",
    "d",
  ]);
});

test("the latest six pictures of a turn are shown, each name once", () => {
  // Seven pictures, 0 to 6, come from patches, and the run lists another 6.png in a different
  // folder. The name counts once, with the path from the patch, and the oldest picture, 0, falls
  // out to leave six.
  const made = Array.from({ length: 7 }, (_, index) =>
    tool(`${index}`, { toolName: "apply_patch", input: `*** Add File: ./out/${index}.png` }),
  );
  const files = [{ path: "elsewhere/6.png", status: "A", additions: 0, deletions: 0 }];
  const expected = ["out/1.png", "out/2.png", "out/3.png", "out/4.png", "out/5.png", "out/6.png"];
  expect(turnImagePaths(made, 0, 6, { ...run, files })).toEqual(expected);
  // An undone run shows no pictures, though its record still lists one.
  expect(turnImagePaths([], 0, 0, { ...run, files, undone: true })).toEqual([]);
});

test("the last answer of a turn that moved files offers to undo that", () => {
  // The facts look for "undo id:" in the output of a finished call of this tool; without it the
  // answer would offer nothing.
  const moved = tool("m", { toolName: "organize_files", output: "undo id: 1" });
  const items = [
    user("a"),
    text("b"),
    moved,
    text("c"),
    text("d", { text: " " }),
    user("e"),
    moved,
    text("f"),
  ];
  // The blank text "d" is no answer, so the offer stays with "c". "f" joins once the task is idle,
  // because the last turn has not ended before.
  expect([...threadFacts(items, true).undoOutputs.keys()]).toEqual(["c"]);
  expect([...threadFacts(items, false).undoOutputs.keys()]).toEqual(["c", "f"]);
});

test("a text is an answer until another step of its turn follows", () => {
  const items = [user("a"), text("b"), tool("c"), text("d"), text("e"), notice("f", "info"), user("g")];
  // "b" becomes a remark through the call after it. "d" does not, since it is followed by another
  // text, and just a call or a thought makes a remark.
  expect([...threadFacts(items, true).remarkIds]).toEqual(["b"]);
});

test("the last answer stays one when the task was stopped in a later step", () => {
  const items = [user("a"), text("b"), tool("c"), notice("d", "info")];
  expect([...threadFacts(items, true).remarkIds]).toEqual(["b"]);
  // The same items give another result when idle: "b" is then the last answer of the thread and is
  // taken out of the remarks.
  expect([...threadFacts(items, false).remarkIds]).toEqual([]);
});

test("a task goes on only after an error that follows the last message", () => {
  // The info notice after the error changes nothing. What counts is that the last error, at 1,
  // comes after the last message, at 0; a new message at 3 turns that round.
  const failed = [user("a"), notice("b", "error"), notice("c", "info")];
  expect(threadFacts(failed, false).continuableId).toBe("b");
  expect(threadFacts(failed, true).continuableId).toBeUndefined();
  expect(threadFacts([...failed, user("d")], false).continuableId).toBeUndefined();
});

test("items are found by what they say, whatever the case", () => {
  const items = [user("a", { text: "Read README" }), tool("b", { input: { path: "readme.md" } }), text("c")];
  // The query is trimmed and matched without regard to case, in a call's input as well as in a
  // message. A blank one finds nothing, not everything.
  expect(findInThread(items, " readme ")).toEqual(["a", "b"]);
  expect(findInThread(items, "  ")).toEqual([]);
});

test("items that say the same stay the same objects", () => {
  const items = [user("a"), tool("b", { input: { list: [1, { deep: true }] } }), text("c")];
  // The clone is equal in content but made of new objects, so `toBe` proves that the old ones came
  // back. The caches of the thread units go by object and would miss otherwise.
  const known = reuseKnownItems({ pushed: items, items }, structuredClone(items));
  expect(known.items).toBe(items);
  const [first, second] = known.pushed as readonly [ThreadItem, ThreadItem];
  const grown = reuseKnownItems(known, [first, second, text("c", { text: "More" })]);
  expect(grown.items.map((item, index) => item === items[index])).toEqual([true, true, false]);
});

test.each([
  ["a running call", [tool("a", { toolName: "read_files", status: "running" })], "Reading files"],
  ["a finished call", [tool("a", { toolName: "read_files" })], "Thinking"],
  ["a notice on the way", [tool("a", { status: "running" }), notice("b", "info")], "x running"],
])("the working line tells of %s", (_, items, expected) => {
  expect(workingLabel(items, false, undefined)).toBe(expected);
  // A waiting approval takes precedence over whatever the items say.
  expect(workingLabel(items, true, undefined)).toBe("Waiting for your approval");
});

test("the time of a run is told in seconds, then in minutes too", () => {
  expect([null, 59, 75].map(formatElapsedSeconds)).toEqual(["", "59 sec", "1 min 15 sec"]);
});
