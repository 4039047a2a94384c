/*
 * Checks when saving an MCP server asks for approval, and which servers a change restarts. The
 * first test runs a table of changes against a confirm function that answers "no", so a save
 * succeeds there only if nothing was asked. The second starts real processes that each leave a
 * line in a file, and counts the starts from it.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { scriptedServer } from "../../agent/mcp/testing/mcp-servers.ts";
import { folderWith } from "../../agent/testing/test-folder.ts";
import type { McpServerInput } from "../../shared/settings/mcp-servers.ts";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
import { McpServerManager } from "../engine/mcp/mcp-server-manager.ts";
import { mcpHandlers } from "./mcp.ts";
import type { Question } from "./support/confirm.ts";

const local: McpServerInput = {
  name: "a",
  scope: "global",
  transport: "stdio",
  enabled: false,
  command: "npx",
  args: ["b c"],
};
const remote: McpServerInput = { ...local, transport: "sse", url: "https://example.test/sse" };

// The columns are the test's name, the server saved beforehand, the change to it, and the command
// that the question should show. Undefined in the last column means that the save goes through
// without a question.
test.each<[string, McpServerInput | undefined, Partial<McpServerInput>, string | undefined]>([
  ["a new command", undefined, local, 'npx "b c"'],
  ["a new name", local, { name: "b" }, undefined],
  ["one more argument", local, { args: ["b c", "d"] }, 'npx "b c" d'],
  ["a new address", undefined, remote, undefined],
  ["another address", remote, { url: "https://other.test" }, "SSE https://other.test"],
  [
    "a new secret",
    undefined,
    { ...remote, secrets: { Key: "value" } },
    `SSE ${remote.url}\nEnvironment variables / headers: Key`,
  ],
  ["the same secret", { ...remote, secrets: { Key: "value" } }, {}, undefined],
  ["a removed secret", { ...local, secrets: { Key: "value" } }, { secrets: { Key: null } }, 'npx "b c"'],
])("saving %s", async (_, before, change, shownCommand) => {
  const settings = await openTestStore();
  const saved = before && (await settings.upsertMcpServer(before));
  const stored = settings.mcpServers();
  const questions: Question[] = [];
  const { mcpSaveServer } = mcpHandlers({
    settings,
    mcp: new McpServerManager({ settings, home: "/", version: "1" }),
    async confirm(question) {
      questions.push(question);
      return "no";
    },
  });
  const input = { ...before, ...change, id: saved?.id };
  // A bad name has to fail before the question. If it asked first, the list of questions checked
  // below would hold one entry too many.
  await expect(mcpSaveServer({ ...input, name: "no name" })).rejects.toThrow("Server name may only contain");
  if (shownCommand === undefined) {
    expect(await mcpSaveServer(input)).toMatchObject({ statuses: [{ name: input.name, state: "disabled" }] });
  } else {
    await expect(mcpSaveServer(input)).rejects.toThrow("Command execution was not approved.");
    // Blank lines divide the detail into blocks, and the second one holds the command. An argument
    // with a space is shown in quotes, so "b c" can't be mistaken for two arguments.
    expect(questions.map(({ detail }) => detail.split("\n\n")[1])).toEqual([shownCommand]);
    // A refusal leaves the stored servers exactly as they were before the attempt.
    expect(settings.mcpServers()).toEqual(stored);
  }
});

test("saving a server or switching it on restarts only that one", async () => {
  const settings = await openTestStore();
  const folder = await folderWith({});
  const mcp = new McpServerManager({ settings, home: folder, version: "1" });
  onTestFinished(() => mcp.dispose());
  const { mcpSaveServer, mcpToggleServer } = mcpHandlers({ settings, mcp, confirm: async () => "yes" });
  // The shell appends the first letter of the name to the file "starts" and then replaces itself
  // with the scripted server. After the script, sh takes the arguments as $0, $1 and $2: the Node
  // binary, the server's file and the letter.
  const save = (name: string, id?: string) =>
    mcpSaveServer({
      id,
      name,
      scope: "global",
      transport: "stdio",
      enabled: true,
      command: "sh",
      args: ["-c", 'echo "$2" >> starts; exec "$0" "$1"', process.execPath, scriptedServer, name[0]],
    });
  await save("a");
  const { statuses } = await save("b");
  const id = statuses.find(({ name }) => name === "b")?.id ?? "";
  expect(await save("bb", id)).toMatchObject({ statuses: [{ state: "connected" }, { state: "connected" }] });
  await mcpToggleServer({ id, enabled: false, projectPath: undefined });
  await mcpToggleServer({ id, enabled: true, projectPath: undefined });
  // The single "a" shows that its server was left alone. The three "b" lines come from the first
  // save, the save as "bb" and the switching on.
  expect(await readFile(join(folder, "starts"), "utf8")).toBe("a\nb\nb\nb\n");
});
