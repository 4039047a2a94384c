/*
 * Checks how threads are grouped, filtered and split into the three sections, and how a range of
 * rows is cut out. Small partial threads run through the real functions, and results are compared
 * by row key.
 */
import { expect, test } from "vitest";
import type { ThreadSummary } from "../../../shared/threads/thread.ts";
import { rowsBetween, type TaskFilter, taskSections } from "./task-rows.ts";

/**
 * The cast lets a test name only the fields it needs; any other field is undefined, so a thread is
 * neither pinned nor archived by default.
 */
const thread = (id: string, more: Partial<ThreadSummary> = {}) =>
  ({ id, title: `Task ${id}`, projectPath: "/site", ...more }) as ThreadSummary;
/**
 * Only these two paths count as listed projects.
 */
const filter: TaskFilter = {
  text: "",
  project: undefined,
  projectNames: new Map([
    ["/site", "Site"],
    ["/api", "Backend"],
  ]),
  noFolderLabel: "No folder",
};
/**
 * Gives the row keys as pinned, recent and archived, in that order.
 */
const keys = (threads: ThreadSummary[], change: Partial<TaskFilter> = {}) => {
  const { pinned, recent, archived } = taskSections(threads, { ...filter, ...change });
  return [pinned, recent, archived].map((rows) => rows.map(({ key }) => key));
};

// The tasks of the comparison are not neighbours in the input, yet share the key made from their
// group.
test("a comparison is one row: pinned with one of its tasks, archived only with all", () => {
  const race = { raceGroup: "g" };
  expect(keys([thread("a", race), thread("b"), thread("c", { ...race, pinned: true })])).toEqual([
    ["race:g"],
    ["b"],
    [],
  ]);
  expect(keys([thread("a", { ...race, archived: true }), thread("c", race)])).toEqual([[], ["race:g"], []]);
});

test.each([
  ["a project's name finds its tasks", { text: " BACK " }, ["b"]],
  ["tasks without a folder are found by that", { text: "no folder" }, ["c"]],
  ["one project's tasks alone", { project: "/site" }, ["a"]],
  ["tasks of removed projects never show", {}, ["a", "b", "c"]],
])("%s", (_name, change, expected) => {
  // Task c is listed though its path belongs to no project, because it has no folder; d has an
  // unlisted path and drops out.
  const threads = [
    thread("a"),
    thread("b", { projectPath: "/api" }),
    thread("c", { noFolder: true, projectPath: "/tmp/x" }),
    thread("d", { projectPath: "/removed" }),
  ];
  expect(keys(threads, change)[1]).toEqual(expected);
});

test("a range holds both ends, whichever was chosen first", () => {
  const { recent } = taskSections([thread("a"), thread("b"), thread("c")], filter);
  // Here c is at 2 and b at 1, so the slice runs from 1 up to but not including 3.
  expect(rowsBetween(recent, "c", "b").map(({ key }) => key)).toEqual(["b", "c"]);
  expect(rowsBetween(recent, "gone", "b")).toEqual([]);
});
