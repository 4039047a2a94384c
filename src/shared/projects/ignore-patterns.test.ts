/*
 * Checks which paths isIgnoredPath hides under compiled lines, and how relativeToRoot places a
 * path. The tables go from the default and the person's lines to a project's own, which rank
 * lowest: they can hide more, but they uncover a file that a default hides only if it is tracked
 * and inside the project.
 */
import { expect, test } from "vitest";
import {
  compileIgnorePatterns,
  defaultIgnorePatterns,
  type IgnorePatterns,
  isIgnoredPath,
  relativeToRoot,
} from "./ignore-patterns.ts";

const defaults = defaultIgnorePatterns;

// "secrets" stays visible because a pattern for folders is tested against a file's parent, which
// is empty here. The slash inside "docs/secret.md" ties it to the root, and brackets are ordinary
// characters.
test.each<[readonly string[], string, boolean]>([
  [defaults, "app/.env.local", true],
  [defaults, ".ENV", true],
  [defaults, "keys/Server.KEY", true],
  [defaults, "envfile.txt", false],
  [defaults, "", false],
  [defaults, "/project", false],
  [defaults, "/home/ada/.netrc", true],
  [defaults, "secrets/a.txt", true],
  [defaults, "config/secrets/deep/a.txt", true],
  [defaults, "secrets", false],
  [[...defaults, " ! .env.example "], ".env.example", false],
  [[...defaults, "!.env.example"], ".env.local", true],
  [["*.log", "!keep.log"], "keep.log", false],
  [["!keep.log", "*.log"], "keep.log", true],
  [["/build"], "build/main.c", true],
  [["/build"], "src/build/main.c", false],
  [["docs/secret.md"], "docs/secret.md", true],
  [["docs/secret.md"], "old/docs/secret.md", false],
  [["[ab].txt"], "a.txt", false],
  [["", "# a.txt", "!", "/"], "a.txt", false],
])("with %j, %s is kept from the agent: %s", (lines, path, expected) => {
  expect(isIgnoredPath(path, "/project", compileIgnorePatterns(lines))).toBe(expected);
});

/** With files that git tracks, one of them named like a place outside the project. */
const withProject = (...lines: readonly string[]): IgnorePatterns => [
  ...defaults,
  "!mine.pem",
  "notes*",
  { lines, tracked: [".env.example", "config/.env", "home/ada/.env"] },
];

// In the last case the default has hidden the file already, so the project's weaker ".env.example"
// changes nothing and the tracked file can still be shown. ".ENV.EXAMPLE" stays hidden because
// tracked names are compared with their exact letters.
test.each([
  [["*.log", "!keep.log"], "keep.log", false],
  [["!.env*"], ".env.example", false],
  [["!.env*"], "/project/src/../.env.example", false],
  [["!.env*"], ".env", true],
  [["!.ENV.example"], ".ENV.EXAMPLE", true],
  [["!.env*"], "/home/ada/.env", true],
  [["!.env*"], "../config/.env", true],
  [["!notes.md"], "notes.md", true],
  [["mine.pem"], "mine.pem", true],
  [[".env.example", "!.env.example"], ".env.example", false],
])("with %j in the project's own file, %s is kept from the agent: %s", (lines, path, expected) => {
  expect(isIgnoredPath(path, "/project", compileIgnorePatterns(withProject(...lines)))).toBe(expected);
});

test("a pattern for folders holds for a folder itself only when it is one", () => {
  const rules = compileIgnorePatterns(["secrets/"]);
  expect(isIgnoredPath("/project/secrets", "/project", rules, true)).toBe(true);
  expect(isIgnoredPath("/project/secrets", "/project", rules)).toBe(false);
});

// "/projects/a.ts" begins with the root's text but not with the root and a slash, so it is
// outside. On a drive the path takes the root's letter case.
test.each([
  ["/project/src/a.ts", "/project/", "src/a.ts", false],
  ["/projects/a.ts", "/project", "projects/a.ts", true],
  ["./a.ts", "/project", "a.ts", false],
  ["../a.ts", "/project", "../a.ts", true],
  ["c:\\CODE\\App\\a.ts", "C:\\code\\app", "a.ts", false],
  ["D:\\a.ts", "C:\\code", "a.ts", true],
  ["a.ts", "", "a.ts", false],
])("%s in %s is %s, outside: %s", (path, root, relPath, outsideCwd) => {
  expect(relativeToRoot(path, root)).toEqual({ relPath, outsideCwd });
});
