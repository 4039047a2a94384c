/*
 * Pins the shell chosen for a single command line and for an interactive terminal. Both functions
 * only compute a program and its arguments, so plain values are compared and no process starts.
 */
import { expect, test } from "vitest";
import { shellCommandSpec, terminalShellCommand } from "./shell-commands.ts";

test("a command line reaches the shell of its system as it was typed", () => {
  expect(shellCommandSpec('echo "a b"', "win32")).toEqual({
    bin: "cmd.exe",
    args: ["/d", "/s", "/c", '"echo "a b""'],
    detached: false,
    windowsVerbatimArguments: true,
  });
  // "SYSTEMROOT" is found although the code asks for "SystemRoot"; without ComSpec the path is
  // built from it.
  expect(shellCommandSpec("ls", "win32", { SYSTEMROOT: "C:\\Windows" }).bin).toBe(
    "C:\\Windows\\System32\\cmd.exe",
  );
  expect(shellCommandSpec("ls", "darwin")).toMatchObject({
    bin: "/bin/zsh",
    args: ["-lc", "ls"],
    detached: true,
  });
  expect(shellCommandSpec("ls", "linux").bin).toBe("/bin/sh");
});

const powerShell = "C:\\Windows\\System32\\WindowsPowerShell\\v1.0\\powershell.exe";

// The rows cover a trailing backslash that is dropped, a bare name when no system folder is known,
// a preferred shell that is trimmed, and "-NoLogo" for PowerShell names in any letter case.
test.each<[Parameters<typeof terminalShellCommand>[0], string, readonly string[]]>([
  [{ platform: "win32", env: { SystemRoot: "C:\\Windows\\" } }, powerShell, ["-NoLogo"]],
  [{ platform: "win32" }, "powershell.exe", ["-NoLogo"]],
  [{ platform: "win32", preferred: " cmd.exe " }, "cmd.exe", []],
  [{ platform: "win32", preferred: "C:\\Tools\\PWSH.exe" }, "C:\\Tools\\PWSH.exe", ["-NoLogo"]],
  [{ platform: "linux", env: { SHELL: "/bin/fish" } }, "/bin/fish", ["-l"]],
  [{ platform: "linux" }, "/bin/sh", ["-l"]],
  [{ platform: "darwin", preferred: "/bin/bash" }, "/bin/bash", ["-l"]],
])("a terminal with %j opens %s", (options, file, args) => {
  expect(terminalShellCommand(options)).toEqual({ file, args });
});
