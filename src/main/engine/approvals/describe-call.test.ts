/*
 * Pins the exact text that `describeCall` gives for built-in and MCP tools, first in one shared
 * set of surroundings, then for a remote thread and for a known MCP origin.
 */
import { expect, test } from "vitest";
import { describeCall } from "./describe-call.ts";

const around = { cwd: "/project", pageAddress: "https://page.example" };
/**
 * With these 16 characters, the command in the masking case has 285 + 1 + 3 + 16 = 305 characters
 * before masking and 293 after.
 */
const secret = "a1B2".repeat(4);
/**
 * Seen from `/project`, `../b.ts` lies outside, so it is told as `/b.ts`, while `src/a.ts` stays
 * relative.
 */
const patch = "*** Begin Patch\n*** Update File: src/a.ts\n*** Delete File: ../b.ts\n*** End Patch";

test.each<[string, unknown, string]>([
  ["run_commands", { commands: ["cd a", "npm test"] }, "cd a && npm test"],
  // If the text were cut before masking, half of the key would remain.
  ["run_commands", { commands: [`${"x".repeat(285)} sk-${secret}`] }, `${"x".repeat(285)} [gizli]`],
  ["apply_patch", { input: patch }, "src/a.ts, /b.ts"],
  ["editor", { path: "/project" }, "."],
  ["read_files", { paths: ["a"] }, "read_files"],
  ["request_user_takeover", { reason: "Sign in" }, "Sign in"],
  ["browser_type", { ref: "e1", text: "secret" }, "ref=e1 metin=6 karakter sayfa=https://page.example"],
  ["browser_navigate", { url: "https://other.example" }, "url=https://other.example"],
  ["computer_action", { action: "click", x: 1, y: 2 }, "action=click @1,2"],
  ["browser_back", {}, "sayfa=https://page.example"],
  ["computer_action", {}, "computer_action"],
  ["mcp__files__read", { path: "/a", deep: true }, "sunucu=files araç=read alanlar=path,deep"],
])("%s %j", (toolName, input, expected) => {
  expect(describeCall({ toolName, input }, around)).toBe(expected);
});

test("the home folder of a server has no other name", () => {
  const call = { toolName: "editor", input: { path: "~/.bashrc" } };
  expect(describeCall(call, { ...around, isRemote: true })).toBe("~/.bashrc");
});

test("a tool of an MCP server is told by the names that its server gave", () => {
  // The tool name has `my_files-x` for `my files`, so splitting it at `__`, as in the last case of
  // the table, would give the wrong names; the origin must win.
  const mcpOrigin = { serverId: "1", serverName: "my files", rawToolName: "read it", scopeKey: "global" };
  const call = { toolName: "mcp__my_files-x__read_it-y", input: {} };
  expect(describeCall(call, { cwd: "/", mcpOrigin })).toBe("sunucu=my files araç=read it");
});
