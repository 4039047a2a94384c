/*
 * Tests the search for missing programs on an imaginary disk for both systems, and holds its
 * browser paths against those that the application itself tries.
 */
import { expect, test } from "vitest";
import { findBrowser } from "../src/desktop/chromium/find-browser.ts";
import { findMissingPrograms } from "./missing-programs.mjs";

test.each([
  ["darwin", { HOME: "/Users/a", PATH: "/usr/bin" }, ["/usr/bin/git", "/opt/homebrew/bin/rg"]],
  [
    "win32",
    { LOCALAPPDATA: "C:\\L", PROGRAMFILES: "C:\\P", "PROGRAMFILES(X86)": "C:\\X", PATH: '"C:\\a b";D:\\' },
    ["C:\\a b\\git.exe", "D:\\rg.exe"],
  ],
] as const)(
  "on %s what is missing is named, and any browser that the application finds will do",
  (platform, env, tools) => {
    const missing = (present: readonly string[], more = {}) =>
      findMissingPrograms(platform, { ...env, ...more }, (path) => present.includes(path)).map(
        (line) => line.split(":")[0],
      );
    expect(missing([])).toEqual(["Chromium, Chrome or Edge", "git", "ripgrep"]);
    expect(missing([tools[0]], { TAVRINO_BROWSER: "mine" })).toEqual(["ripgrep"]);

    const browsers: string[] = [];
    // `push` returns the new length, which is never 0, so each path is recorded and reported as
    // absent, and the search goes on.
    findBrowser({ platform, env, exists: (path) => browsers.push(path) === 0 });
    // With no recorded paths the next check would pass without testing anything.
    expect(browsers).not.toEqual([]);
    expect(browsers.flatMap((browser) => missing([browser, ...tools]))).toEqual([]);
  },
);
