/*
 * Checks the reason that classifyProjectFolder gives for each path, with one context shared by all
 * cases.
 */
import { expect, test } from "vitest";
import { classifyProjectFolder } from "./classify-project-folder.ts";

const context = {
  platform: "darwin",
  home: "/Users/ada",
  appData: "/Users/ada/Library/Application Support/Tavrino",
  worktrees: "/Users/ada/Library/Application Support/Tavrino/worktrees",
  existing: ["/Users/ada/app", "//server/share/app"],
} as const;

// Some paths fit two reasons, so the order of the checks counts: the listed share is still
// "network", and a folder in worktrees is "worktree" although it also lies in appData.
test.each([
  ["/Users/ada/code", undefined],
  ["/Users/ada/app/", "duplicate"],
  ["//server/share/app", "network"],
  ["/Users/ada", "protected"],
  ["/Volumes/Backup", "protected"],
  ["/Users/ada/Library", "protected"],
  [`${context.appData}/threads`, "protected"],
  [`${context.worktrees}/task`, "worktree"],
])("%s as a project: %s", (path, expected) => {
  expect(classifyProjectFolder(path, context)).toBe(expected);
});
