/*
 * Tests the built-in tools as the model would call them, by name and with raw input. They run once
 * against real folders and a real shell, and once against a small fake server passed in as
 * executors, which shows what the tools add around an executor. A last table checks how long
 * command output is shortened.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { folderWith, toolContext } from "../testing/test-folder.ts";
import { createBuiltInTools } from "./built-in-tools.ts";
import { CommandExitError, truncateCommandOutput } from "./command-output.ts";
import type { ToolExecutors } from "./tool-executors.ts";

type Tools = ReturnType<typeof createBuiltInTools>;

/**
 * A name that is not offered gives undefined instead of an error, so a mistyped name shows up only
 * in the expectation.
 */
const call = async (tools: Tools, name: string, input: unknown) =>
  tools.find((tool) => tool.name === name)?.execute(input, toolContext());

test("tools are offered in the same words each time, without those that are switched off", async () => {
  const options = { cwd: "/project", platform: "linux", switches: { editor: false } } as const;
  const described = JSON.stringify(createBuiltInTools(options));
  // Serialising compares names, descriptions and schemas; functions drop out of JSON.
  expect(JSON.stringify(createBuiltInTools(options))).toBe(described);
  expect(createBuiltInTools(options).map((tool) => tool.name)).toEqual([
    "read_files",
    "search_codebase",
    "run_commands",
    "apply_patch",
    "fetch_web_content",
  ]);
});

test("an approved edit reaches outside the project, and commands run without a terminal", async () => {
  const elsewhere = await folderWith({ "a.txt": "one\n" });
  const tools = createBuiltInTools({ cwd: await folderWith({}) });
  // The null for insert_line is removed before validation, so this counts as a plain replacement.
  await call(tools, "editor", {
    path: join(elsewhere, "a.txt"),
    old_text: "one",
    new_text: "1",
    insert_line: null,
  });
  expect(await readFile(join(elsewhere, "a.txt"), "utf8")).toBe("1\n");
  const patch = `*** Begin Patch\n*** Delete File: ${join(elsewhere, "a.txt")}\n*** End Patch`;
  expect(await call(tools, "apply_patch", patch)).toContain("Deleted");
  // FORCE_COLOR is taken out of the environment, so nothing follows "true".
  expect(await call(tools, "run_commands", 'echo "$TERM $GIT_EDITOR $FORCE_COLOR"')).toBe("dumb true");
  await expect(call(tools, "editor", { path: "a.txt" })).rejects.toThrow("new_text");
});

class ConnectionLost extends Error {}

/** A remote server that knows only these responses. */
const server: ToolExecutors = {
  // A command that fails throws, as an exit code other than 0 does for a real one.
  bash: async (command) => {
    if (command === "fail") throw new CommandExitError(2, "bad");
    return `ran ${command}`;
  },
  readFile: async ({ path, start_line: first }) => {
    if (path === "lost") throw new ConnectionLost("no connection");
    return `${path} from ${first}`;
  },
  search: async (pattern) => `found ${pattern}`,
  editor: async ({ path }) => `edited ${path}`,
  applyPatch: async ({ input }) => `applied ${input.length}`,
};

test("with executors, the tools work where the project lies", async () => {
  const tools = createBuiltInTools({ cwd: "/srv/app", executors: server });
  // With several files, a failure is reported in its file's place and the others are still read.
  expect(await call(tools, "read_files", { paths: ["a", "lost"], start_line: 3 })).toBe(
    "=== a ===\na from 3\n\n=== lost ===\nno connection",
  );
  // With a single file, the executor's own error comes through with its class intact.
  await expect(call(tools, "read_files", { paths: ["lost"] })).rejects.toBeInstanceOf(ConnectionLost);
  expect(await call(tools, "search_codebase", { queries: ["x"] })).toBe("found x");
  // An argument with a blank is quoted, so the shell takes it as one word.
  expect(await call(tools, "run_commands", { command: "ls", args: ["a b"] })).toBe("ran ls 'a b'");
  // The first failure ends the list: "never" is not run, and the error holds the output of both
  // commands before it.
  await expect(call(tools, "run_commands", { commands: ["ls", "fail", "never"] })).rejects.toMatchObject({
    code: 2,
    output: "$ ls\nran ls\n\n$ fail\nbad",
  });
  expect(await call(tools, "editor", { path: "a", new_text: "" })).toBe("edited a");
  expect(await call(tools, "apply_patch", { input: "*** Begin" })).toBe("applied 9");
});

// The second text has 100,003 characters. Cut at line ends, 9,999 remain at the start and 19,999
// at the end, which leaves out 70,005. The third has no line ends, so exactly 10,000 and 20,000 of
// its 40,000 characters stay; the limits count characters, not bytes.
test.each([
  ["short\r\n", "short"],
  [`${"a\n".repeat(50_000)}end`, /^(a\n){100}.*\[… about 7\d{4} characters left out …\].*a\nend$/s],
  [`${"é".repeat(40_000)}`, /^é{10000}\n\n\[… about 10000 characters left out …\]\n\né{20000}$/],
])("command output is cut in the middle", (text, expected) => {
  expect(truncateCommandOutput(text)).toMatch(expected);
});
