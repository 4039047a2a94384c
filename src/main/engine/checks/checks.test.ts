/*
 * Tests the way from a checker's printed lines to the errors that a fixing run is given, and the
 * search for leftover tracing in a diff. Most tests feed text straight to one function. The last
 * one goes the whole way: it runs shell commands in a temporary folder and passes their
 * diagnostics on to errorsIn. That function also looks at the disk when a name matches only the
 * end of a changed path, so the tests with "/p" count on no such files being there.
 */
import { symlink } from "node:fs/promises";
import { expect, test } from "vitest";
import { folderWith } from "../../../agent/testing/test-folder.ts";
import { errorsIn } from "./check-run.ts";
import { findDebugLeftovers } from "./debug-leftovers.ts";
import { listDiagnostics } from "./describe-diagnostics.ts";
import { projectRelativePath } from "./project-relative-path.ts";
import { readDiagnostics } from "./read-diagnostics.ts";
import { runChecks } from "./run-checks.ts";

/** What the checkers print, without the lines between. Faults read "file|line|column|severity|code|message". */
test.each([
  [
    "TypeScript",
    [
      "src/a.ts(3,7): error TS2304: Cannot find name 'x'.",
      "app/(auth)/a.ts(1,2): error TS2554: Expected f(3,4): error TS1: x.",
      "/my p/src/b.ts:4:8 - error TS1005: ';' expected.",
    ],
    [
      "src/a.ts|3|7|error|TS2304|Cannot find name 'x'.",
      "app/(auth)/a.ts|1|2|error|TS2554|Expected f(3,4): error TS1: x.",
      "src/b.ts|4|8|error|TS1005|';' expected.",
    ],
  ],
  [
    "ESLint",
    [
      "/my p/my dir/c.mts",
      "  1:1  error    Unexpected var, use let or const instead  no-var",
      "  1:5  warning  'a' is assigned a value but never used    no-unused-vars",
      "",
      "/my p/src/app/app.component.html",
      "  4:9  error  Images must have alternate text  @angular-eslint/template/alt-text",
      "",
      "✖ 3 problems (2 errors, 1 warning)",
      "  9:9  error  Belongs to no file",
    ],
    [
      "my dir/c.mts|1|1|error|no-var|Unexpected var, use let or const instead",
      "my dir/c.mts|1|5|warning|no-unused-vars|'a' is assigned a value but never used",
      "src/app/app.component.html|4|9|error|@angular-eslint/template/alt-text|Images must have alternate text",
    ],
  ],
  [
    "Stylelint",
    ["src/s.css", '  1:5   ✖  Unknown property "colr"  property-no-unknown'],
    ['src/s.css|1|5|error|property-no-unknown|Unknown property "colr"'],
  ],
  [
    "svelte-check",
    [
      "/my p/src/App.svelte:5:1",
      "Warn: `<img>` element should have an alt attribute",
      "https://svelte.dev/e/a11y_missing_attribute (svelte)",
      "",
      "/my p/src/c.ts:1:14",
      "Error: Type 'string' is not assignable to type 'number'. ",
      'export const a: number = "s";',
    ],
    [
      "src/App.svelte|5|1|warning||`<img>` element should have an alt attribute",
      "src/c.ts|1|14|error||Type 'string' is not assignable to type 'number'.",
    ],
  ],
  [
    "Biome",
    [
      "src/f.ts:3:8 lint/suspicious/noExplicitAny ━━━━━━━━━━",
      "",
      "  ! Unexpected any. Specify a different type.",
      "  ",
      "  > 3 │ let x: any = 1",
      "src/f.ts:4:7 lint/suspicious/noDoubleEquals  FIXABLE  ━━━━━━━━━━",
      "",
      "  × Using == may be unsafe if you are relying on type coercion.",
      "  i == is only allowed when comparing against null.",
      "src/f.ts format ━━━━━━━━━━",
      "",
      "  × File content differs from formatting output",
    ],
    [
      "src/f.ts|3|8|warning|lint/suspicious/noExplicitAny|Unexpected any. Specify a different type.",
      "src/f.ts|4|7|error|lint/suspicious/noDoubleEquals|Using == may be unsafe if you are relying on type coercion.",
      "src/f.ts|1||error|format|File content differs from formatting output",
    ],
  ],
  [
    "Pyright and mypy",
    [
      "/my p/pkg/b.py",
      '  /my p/pkg/b.py:1:12 - error: Import "foo" could not be resolved (reportMissingImports)',
      "pkg/b.py:2: error: Name is not defined  [name-defined]",
      "pkg/b.py:2: note: See https://mypy.readthedocs.io",
    ],
    [
      'pkg/b.py|1|12|error||Import "foo" could not be resolved (reportMissingImports)',
      "pkg/b.py|2||error||Name is not defined  [name-defined]",
      "pkg/b.py|2||warning||See https://mypy.readthedocs.io",
    ],
  ],
  [
    "several packages",
    [
      "packages/web lint: /my p/packages/web/a.ts",
      "packages/api lint$ eslint .",
      "packages/api lint: /my p/packages/api/b.ts",
      "packages/web lint:   1:1  error  Unexpected var  no-var",
      "packages/api types: src/c.ts(1,7): error TS2304: Cannot find name 'x'.",
      "web:types: src/d.ts(1,7): error TS2304: Cannot find name 'x'.",
      "[0] src/e.ts(1,7): error TS2304: Cannot find name 'x'.",
    ],
    [
      "packages/web/a.ts|1|1|error|no-var|Unexpected var",
      "packages/api/src/c.ts|1|7|error|TS2304|Cannot find name 'x'.",
      "src/d.ts|1|7|error|TS2304|Cannot find name 'x'.",
      "src/e.ts|1|7|error|TS2304|Cannot find name 'x'.",
    ],
  ],
  [
    "others",
    [
      "./lib/d.py:12:1: F401 'os' imported but unused",
      "C:\\q\\e.go:1:2: undefined: x",
      "see https://example.org/a.html:80: more",
      "    at run (/my p/src/a.js:1:2)",
      "src/a.ts:1:7",
    ],
    ["lib/d.py|12|1|error||F401 'os' imported but unused", "C:/q/e.go|1|2|error||undefined: x"],
  ],
])("the output of %s is read", async (_checker, lines, expected) => {
  // Joining with CRLF makes each case prove as well that a carriage return doesn't end up in a
  // message. The folder has a space in its name, so paths can't be found by splitting at spaces.
  const diagnostics = await readDiagnostics(lines.join("\r\n"), "/my p");
  // A missing column or code is undefined, which join writes as nothing:
  // "src/f.ts|1||error|format|…" has no column.
  const read = diagnostics.map(({ file, line, column, severity, code, message }) =>
    [file, line, column, severity, code, message].join("|"),
  );
  // Compares the whole list in order, so lines that only resemble a fault, such as a link with a
  // port or a stack frame, must yield nothing.
  expect(read).toEqual(expected);
});

test("a flood of output is read at once", async () => {
  // Three lines of 2,000,000, 1,000,000 and 800,000 characters, made of pieces that look like the
  // start of a path, a word or a position. A pattern that backtracks over them would take so long
  // that the test times out.
  const flood = `${"a.".repeat(1_000_000)}\n${"x ".repeat(500_000)}\n${"1:1 ".repeat(200_000)}`;
  expect(await readDiagnostics(flood, "/p")).toEqual([]);
});

// A drive letter marks a Windows path, where case doesn't matter, so "C:\p" contains "c:\P\a.ts".
// Elsewhere "/P" and "/p" differ: the file lies outside the folder and only loses its leading
// slash.
test.each([
  ["/p/src/a.ts", "/p/", "src/a.ts"],
  ["./src/a.ts", "/p", "src/a.ts"],
  ["c:\\P\\a.ts", "C:\\p", "a.ts"],
  ["/P/a.ts", "/p", "P/a.ts"],
])("%s in %s is %s", (file, folder, expected) => {
  expect(projectRelativePath(file, folder)).toBe(expected);
});

/**
 * Has no column, as with checkers that name only the line. The const assertion keeps the severity
 * a literal, which the type of a diagnostic needs.
 */
const fault = (file: string, line: number) =>
  ({ file, line, severity: "error", message: `Fault ${line}` }) as const;

test("only errors in changed files count, each once", async () => {
  // Of these four, the second repeats the first, "b" is not among the changed files, and the last
  // is only a warning.
  const diagnostics = [
    fault("a", 1),
    fault("a", 1),
    fault("b", 2),
    { ...fault("a", 3), severity: "warning" },
  ] as const;
  expect(await errorsIn(diagnostics, ["/p/a"], "/p")).toEqual([fault("a", 1)]);
  // Both packages have a changed file that ends in "/a", and "/p/a" itself doesn't exist. The
  // error must be kept, under the name the checker gave, since either file could be meant.
  expect(await errorsIn([fault("a", 1)], ["/p/one/a", "/p/two/a"], "/p")).toEqual([fault("a", 1)]);
});

test("a long list ends with the number of the others", () => {
  const many = Array.from({ length: 50 }, (_, index) => fault("a.ts", index));
  // Two of 50 are shown, which leaves 48 for the last line.
  expect(listDiagnostics(many, 2)).toBe("- a.ts:0: Fault 0\n- a.ts:1: Fault 1\n- …and 48 more errors.");
  // With 49 shown a single one is left, and the noun must be singular.
  expect(listDiagnostics(many, 49)).toMatch(/…and 1 more error\.$/);
  const long = many.map((one) => ({ ...one, message: "x".repeat(500) }));
  // The messages alone have 50 × 500 = 25,000 characters, so the limit holds only if long ones are
  // cut.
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
    '+print("Temperature:", t)',
    '+print("TEMPLATE")',
    '+print("DEBUG: t", t)',
    "+  debugger;",
  ].join("\n");
  expect(await findDebugLeftovers(diff)).toEqual([
    { file: "src/a.js", line: 11, snippet: 'console.log("new")' },
    { file: "src/a.js", line: 13, snippet: "# [debug] to be removed" },
    { file: "src/a.js", line: 16, snippet: 'print("DEBUG: t", t)' },
    { file: "src/a.js", line: 17, snippet: "debugger;" },
  ]);
});

test("files are recognised however the checker was started", async () => {
  // "own.ts" exists both in the folder and in the package, so a fault in "src/own.ts" can be
  // traced to the unchanged one.
  const folder = await folderWith({ "src/own.ts": "", "web/src/a.ts": "", "web/src/own.ts": "" });
  const link = `${folder}-link`;
  // The checks are started through the link while "pwd -P" prints the real path, so the two differ
  // in every absolute path.
  await symlink(folder, link);
  // The text serves as printf's format inside single quotes, so it must contain neither a percent
  // sign nor a single quote. Exit code 1 is how a checker reports that it found something.
  const print = (text: string) => `printf '${text}\\n'; exit 1`;
  // Each command reports another line number, 1 to 4, which shows below whose fault was
  // recognised.
  const commands = [
    // By the real path, and with a link for the terminal, as "biome ci" writes it.
    String.raw`printf '%s/web/src/a.ts\n  1:2  error  Bad  \033]8;;https://b.example\033\\rule\033]8;;\033\\\n' "$(pwd -P)"; exit 1`,
    `cd web && ${print("src/a.ts(2,1): error TS1: Bad")}`,
    // Such as "npm run types --workspace web".
    `(cd web; ${print("src/a.ts(3,1): error TS1: Bad")})`,
    print("src/own.ts(4,1): error TS1: Not changed"),
  ];
  const config = { enabled: true, commands, maxRounds: 1, timeoutSec: 50 };
  const outcome = await runChecks(config, { cwd: link }, new AbortController().signal);
  // A blocked or timed out check gives an empty list, so the comparison below fails instead of
  // passing unnoticed.
  const diagnostics = outcome.kind === "finished" ? outcome.diagnostics : [];
  // Only the named fields are compared, but the number of entries must match. The fourth fault
  // therefore has to be dropped, although the changed "web/src/own.ts" ends with its path. The
  // code "rule" shows that the terminal link around it was removed.
  expect(await errorsIn(diagnostics, ["web/src/a.ts", "web/src/own.ts"], link)).toMatchObject([
    { file: "web/src/a.ts", line: 1, code: "rule" },
    { file: "web/src/a.ts", line: 2 },
    { file: "web/src/a.ts", line: 3 },
  ]);
});
