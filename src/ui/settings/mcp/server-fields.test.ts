/*
 * Tests the text handling behind the MCP settings: spotting secrets in arguments, turning form
 * fields into a server input, and parsing grants. The tables pair each input with its expected
 * result, edge cases included.
 */
import { expect, test } from "vitest";
import { parseAlwaysAllowEntry } from "../../../shared/settings/mcp-names.ts";
import { secretLikeArgIndexes } from "./secret-arguments.ts";
import { serverFields, serverInputOf } from "./server-fields.ts";

/**
 * Repeats "aB3" up to 60 characters, so from three on it mixes both cases and a digit. Lengths 31
 * and 32 then test the length limit alone.
 */
const mixed = (length: number) => "aB3".repeat(20).slice(0, length);

test.each([
  [["--api-key", "abc"], [1]],
  [["--api-key", "--verbose", "--token"], []],
  [["-y", "--AuthToken=xyz"], [1]],
  [["--secret", mixed(40)], [1]],
  [[`KEY=${mixed(40)}`, `/a=${mixed(40)}`], [0]],
  [[mixed(31), mixed(32)], [1]],
  [
    [`sk-${"a".repeat(16)}`, `ghp_${"a".repeat(12)}`, "@modelcontextprotocol/server-filesystem"],
    [0, 1],
  ],
])("of the arguments %j, %j look like secrets", (args, indexes) => {
  expect(secretLikeArgIndexes(args)).toEqual(indexes);
});

test("stored secrets stay, are forgotten or are replaced, as their rows say", () => {
  const fields = serverFields({ name: "a", secretKeys: ["KEPT"] });
  const row = (key: string, value: string) => ({ id: key, key, value, isSaved: false });
  const secretRows = [...fields.secretRows, row(" AGAIN ", " new "), row("", "ignored")];
  // KEPT has an empty value and is left out, which leaves the stored secret alone. AGAIN is both
  // removed and entered anew, and the trimmed new value wins over null.
  const { secrets } = serverInputOf({ ...fields, secretRows, removedSecretKeys: ["GONE", "AGAIN"] }, true);
  expect(secrets).toEqual({ GONE: null, AGAIN: "new" });
  expect(() => serverInputOf({ ...fields, secretRows: [row("KEY", " ")] }, true)).toThrow(
    'a value for "KEY"',
  );
});

test("the time-out is a whole number in its range", () => {
  const read = (timeoutSec: string) => serverInputOf({ ...serverFields({}), timeoutSec }, true).timeoutSec;
  // Blank text takes the default of 30, and "1e1" passes because Number reads it as 10.
  expect([" ", "1e1"].map(read)).toEqual([30, 10]);
  for (const text of ["4", "301", "12.5", "x"]) expect(() => read(text)).toThrow("between 5 and 300");
});

// Separators after the server's name belong to the tool, as in "a::b".
test.each([
  ["project:/p/x::fs::read", { projectPath: "/p/x", server: "fs", tool: "read" }],
  ["global::fs::a::b", { server: "fs", tool: "a::b" }],
  ["fs::read", { server: "fs", tool: "read" }],
  ["fs", { server: "fs", tool: "*" }],
])("the grant %s is %j", (entry, expected) => {
  expect(parseAlwaysAllowEntry(entry)).toEqual(expected);
});
