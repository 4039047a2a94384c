/*
 * Checks the path rules with tables of spellings, platforms and expected results. The platform is
 * an argument, so Windows and macOS cases run on any machine, and the paths need not exist because
 * the rules look at text alone.
 */
import { expect, test } from "vitest";
import {
  comparablePath,
  isAbsoluteAnyPlatform,
  isNetworkPath,
  isOnOtherShare,
  isRootLikeFolder,
  isWithin,
} from "./platform-paths.ts";

// "C:" alone is refused because Windows reads it as the current folder of that drive.
test.each([
  ["/a", true],
  ["c:\\a", true],
  ["C:/a", true],
  ["\\\\server\\share", true],
  ["C:", false],
  ["a/b", false],
])("%s is absolute: %s", (path, expected) => {
  expect(isAbsoluteAnyPlatform(path)).toBe(expected);
});

// A drive letter lowers the case even on "darwin", while "/Users/Ada" keeps its own. One slash
// always survives, so "//" becomes "/".
test.each<[string, NodeJS.Platform, string]>([
  ["C:\\Users\\Ada\\", "win32", "c:/users/ada"],
  ["C:\\Users\\Ada\\", "darwin", "c:/users/ada"],
  ["/Users/Ada//", "darwin", "/Users/Ada"],
  ["//", "linux", "/"],
  ["", "linux", ""],
])("%s on %s is compared as %s", (path, platform, expected) => {
  expect(comparablePath(path, platform)).toBe(expected);
});

// "/a/bc" begins with "/a/b" but not with "/a/b/", so it lies outside. An empty root holds
// nothing.
test.each<[string, string, NodeJS.Platform, boolean]>([
  ["/a/b", "/a/b/", "linux", true],
  ["/a/b/", "/a/b/c", "linux", true],
  ["/a/b", "/a/bc", "linux", false],
  ["/", "/a", "linux", true],
  ["", "/a", "linux", false],
  ["C:\\Code", "c:/code/app", "win32", true],
])("%s holds %s on %s: %s", (root, path, platform, expected) => {
  expect(isWithin(root, path, platform)).toBe(expected);
});

test.each<[string, NodeJS.Platform, boolean]>([
  ["/", "linux", true],
  ["C:\\", "win32", true],
  ["C:\\Code", "win32", false],
  ["/volumes/Backup/", "darwin", true],
  ["/Volumes/Backup/code", "darwin", false],
])("%s on %s is the top of a disk: %s", (path, platform, expected) => {
  expect(isRootLikeFolder(path, platform)).toBe(expected);
});

test.each([
  ["\\\\server\\share", true],
  ["//server/share", true],
  ["\\\\server", false],
  ["/server/share", false],
])("%s lies on the network: %s", (path, expected) => {
  expect(isNetworkPath(path)).toBe(expected);
});

// The share of the path must contain one of the folders: "//nas/code" holds "//nas/code/app", so
// that case is false, while "//nas/private" on the same server is another share. The "\\?\UNC"
// spelling reads as the share "//?/unc", which holds no folder here, so it counts as foreign.
test.each<[string, string, NodeJS.Platform, boolean]>([
  ["//evil.example/text/a.png", "C:\\Code", "win32", true],
  ["\\\\evil.example\\text", "\\\\nas\\code\\app", "win32", true],
  ["\\\\?\\UNC\\evil.example\\text", "C:\\Code", "win32", true],
  ["\\/evil.example", "C:\\Code", "win32", true],
  ["//NAS/code/notes.txt", "\\\\nas\\code\\app", "win32", false],
  ["\\\\nas\\private\\a", "\\\\nas\\code\\app", "win32", true],
  ["C:\\Windows", "C:\\Code", "win32", false],
  ["//tmp/a", "/project", "linux", false],
])("%s is on another share than %s on %s: %s", (path, folder, platform, expected) => {
  expect(isOnOtherShare(path, [folder], platform)).toBe(expected);
});
