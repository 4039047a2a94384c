import { expect, test } from "vitest";
import {
  formatCommandLine,
  isMcpAlwaysAllowed,
  mcpApprovalKey,
  mcpCallSummary,
  mcpNamePart,
  mcpServerName,
  mcpToolName,
  mergeMcpServers,
  parseMcpToolName,
} from "./mcp-names.ts";

test.each([
  ["github", "create_issue", "mcp__github__create_issue"],
  ["my server", "search docs", "mcp__my_server-zorab2__search_docs-xqoyyc"],
])("the tool %s %s is called %s", (server, tool, expected) => {
  expect(mcpToolName(server, tool)).toBe(expected);
});

test("long and foreign names stay distinct within the length that models accept", () => {
  expect(mcpNamePart("Ünicode", 22)).toBe("nicode-vb8n6n");
  expect(mcpToolName("s".repeat(30), "t".repeat(40))).toMatch(/^mcp__s{15}-\w{6}__t{29}-\w{5}$/);
  expect(mcpNamePart("___", 22)).toMatch(/^x-\w{6}$/);
});

test.each([
  ["mcp__a__b__c", { serverName: "a", toolName: "b__c" }],
  ["mcp____x", undefined],
  ["mcp__a__", undefined],
  ["mcp_a__b", undefined],
])("%s is split into server and tool", (name, expected) => {
  expect(parseMcpToolName(name)).toEqual(expected);
});

test.each([
  [" srv-1 ", "srv-1"],
  ["", undefined],
  ["a b", undefined],
  ["a.b", undefined],
  ["x".repeat(49), undefined],
  [5, undefined],
])("a server may be called %j: %j", (value, expected) => {
  expect(mcpServerName(value)).toBe(expected);
});

test.each<[readonly string[], string, string | undefined, boolean]>([
  [["global::github::*"], "create_issue", undefined, true],
  [["global::github::*"], "create_issue", "project:/a", false],
  [["global::github::create_issue"], "create_issue", undefined, true],
  [["global::github::create_issue"], "delete_repo", undefined, false],
  [["project:/a::github::x"], "x", "project:/a", true],
  [[], "x", undefined, false],
])("with %j the tool %s of %s is always allowed: %s", (keys, tool, scope, expected) => {
  expect(isMcpAlwaysAllowed("github", tool, keys, scope)).toBe(expected);
});

test("a tool that calls itself * can't stand for its server", () => {
  expect(mcpApprovalKey("github", "*")).toBeUndefined();
});

test("a project's server replaces the global one of its name, in place", () => {
  const [a, b, ownA, ownC] = [{ name: "A" }, { name: "b" }, { name: "a" }, { name: "c" }];
  expect(mergeMcpServers([a, b], [ownC, ownA])).toEqual([ownA, b, ownC]);
});

test("a command is shown so that its parts can be told apart", () => {
  expect(formatCommandLine(" npx ", ["-y", "@scope/server", "my dir", ""])).toBe(
    'npx -y @scope/server "my dir"',
  );
});

test("a call is summed up without its values", () => {
  expect(mcpCallSummary("s", "t", { token: "x", b: 1 }, "error")).toBe(
    "sunucu=s araç=t alanlar=token,b durum=hata",
  );
  expect(mcpCallSummary("s", "t", ["x"])).toBe("sunucu=s araç=t");
});
