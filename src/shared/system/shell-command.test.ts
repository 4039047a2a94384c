/*
 * Checks for one quoted command line which shell each of three platforms gets and that the inner
 * quotes reach its arguments unchanged.
 */
import { expect, test } from "vitest";
import { shellCommandSpec } from "./shell-command.ts";

test.each([
  ["linux", { bin: "/bin/sh", args: ["-lc", 'say "a b"'], detached: true, windowsVerbatimArguments: false }],
  [
    "darwin",
    { bin: "/bin/zsh", args: ["-lc", 'say "a b"'], detached: true, windowsVerbatimArguments: false },
  ],
  [
    "win32",
    {
      bin: "cmd.exe",
      args: ["/d", "/s", "/c", '"say "a b""'],
      detached: false,
      windowsVerbatimArguments: true,
    },
  ],
] as const)("the shell of %s gets the command line as written", (platform, expected) => {
  // No environment is passed, so the Windows row gets the fallback "cmd.exe".
  expect(shellCommandSpec('say "a b"', platform)).toEqual(expected);
});
