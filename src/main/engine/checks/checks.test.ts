import { mkdtemp, symlink } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { errorsIn } from "./check-run.ts";
import { findDebugLeftovers } from "./debug-leftovers.ts";
import { listDiagnostics } from "./describe-diagnostics.ts";
import { projectRelativePath } from "./project-relative-path.ts";
import { readDiagnostics } from "./read-diagnostics.ts";
import { runChecks } from "./run-checks.ts";

test("the output of the usual checkers is read", async () => {
  const output = [
    "src/a.ts(3,7): error TS2304: Cannot find name 'x'.",
    "app/(auth)/a.ts(1,2): error TS2554: Expected f(3,4): error TS1: x.",
    "\x1b[96m/my p/src/b.ts\x1b[0m:4:8 - \x1b[91merror\x1b[0m TS1005: ';' expected.",
    "/my p/src/c.js",
    "  1:2  error    Unexpected var  no-var",
    "  5:1  warning  Missing semicolon",
    "✖ 2 problems (1 error, 1 warning)",
    "  9:9  error  Belongs to no file",
    "./lib/d.py:12: error: Name is not defined",
    "/my p/f.css:3: Unknown word",
    "C:\\q\\e.go:1:2: undefined: x",
    "see https://example.org/a.html:80: more",
  ].join("\r\n");
  const diagnostics = await readDiagnostics(output, "/my p");
  const read = diagnostics.map(({ file, line, column, severity, code, message }) =>
    [file, line, column, severity, code, message].join("|"),
  );
  expect(read).toEqual([
    "src/a.ts|3|7|error|TS2304|Cannot find name 'x'.",
    "app/(auth)/a.ts|1|2|error|TS2554|Expected f(3,4): error TS1: x.",
    "src/b.ts|4|8|error|TS1005|';' expected.",
    "src/c.js|1|2|error|no-var|Unexpected var",
    "src/c.js|5|1|warning||Missing semicolon",
    "lib/d.py|12||error||Name is not defined",
    "f.css|3||error||Unknown word",
    "C:/q/e.go|1|2|error||undefined: x",
  ]);
});

test("a flood of output is read at once", async () => {
  const flood = `${"a.".repeat(1_000_000)}\n${"x ".repeat(500_000)}\n${"1:1 ".repeat(200_000)}`;
  expect(await readDiagnostics(flood, "/p")).toEqual([]);
});

test.each([
  ["/p/src/a.ts", "/p/", "src/a.ts"],
  ["./src/a.ts", "/p", "src/a.ts"],
  ["c:\\P\\a.ts", "C:\\p", "a.ts"],
  ["/P/a.ts", "/p", "P/a.ts"],
])("%s in %s is %s", (file, folder, expected) => {
  expect(projectRelativePath(file, folder)).toBe(expected);
});

const fault = (file: string, line: number) =>
  ({ file, line, severity: "error", message: `Fault ${line}` }) as const;

test("only errors in changed files count, each once", () => {
  const diagnostics = [
    fault("a", 1),
    fault("a", 1),
    fault("b", 2),
    { ...fault("a", 3), severity: "warning" },
  ] as const;
  expect(errorsIn(diagnostics, ["/p/a"], "/p")).toEqual([fault("a", 1)]);
});

test("a long list ends with the number of the others", () => {
  const many = Array.from({ length: 50 }, (_, index) => fault("a.ts", index));
  expect(listDiagnostics(many, 2)).toBe("- a.ts:0: Fault 0\n- a.ts:1: Fault 1\n- …and 48 more errors.");
  const long = many.map((one) => ({ ...one, message: "x".repeat(500) }));
  expect(listDiagnostics(long, 50).length).toBeLessThan(6_100);
});

test("tracing code in added lines is found", async () => {
  const diff = [
    "--- a/src/a.js",
    "+++ b/src/a.js",
    "@@ -1,3 +10,7 @@",
    " kept",
    '-console.log("old")',
    '+console.log("new")',
    "+// console.log is fine to mention",
    "+# [debug] to be removed",
    '+print("hello")',
    "+  debugger;",
  ].join("\n");
  expect(await findDebugLeftovers(diff)).toEqual([
    { file: "src/a.js", line: 11, snippet: 'console.log("new")' },
    { file: "src/a.js", line: 13, snippet: "# [debug] to be removed" },
    { file: "src/a.js", line: 15, snippet: "debugger;" },
  ]);
});

test("a check in a folder that is reached through a link names files by their real path", async () => {
  const folder = await mkdtemp(join(tmpdir(), "checks-"));
  const link = `${folder}-link`;
  await symlink(folder, link);
  const command = String.raw`printf '%s/a.ts\n  1:2  error  Bad  rule\n' "$(pwd -P)"; exit 1`;
  const config = { enabled: true, commands: [command], maxRounds: 1, timeoutSec: 50 };
  expect(await runChecks(config, { cwd: link }, new AbortController().signal)).toMatchObject({
    diagnostics: [{ file: "a.ts", message: "Bad" }],
  });
});
