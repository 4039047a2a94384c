/*
 * Runs a test engine with a real server manager and a scripted MCP server, and checks that a
 * thread already begun is offered tools that appear later.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { scriptedServer } from "../../../agent/mcp/testing/mcp-servers.ts";
import { openTestStore } from "../../core/store/testing/open-test-store.ts";
import { openTestEngine } from "../testing/open-test-engine.ts";
import { McpServerManager } from "./mcp-server-manager.ts";
import { mcpToolSource } from "./mcp-tool-source.ts";

test("an open task gets the tools of a server that was down, and those that a server adds", async () => {
  const settings = await openTestStore();
  const mcp = new McpServerManager({ settings, home: "/", version: "1.0" });
  onTestFinished(() => mcp.dispose());
  const toolSources = [mcpToolSource(mcp, () => ({ recordText() {} }))];
  const { engine, gateway, project, request, seen, send } = await openTestEngine({ toolSources });
  // Exits with a failure until a file named ready lies in the working folder. Then exec replaces
  // the shell with Node, passed as $0, which runs the scripted server, passed as $1.
  const script = '[ -e ready ] && exec "$0" "$1"';
  const args = ["-c", script, process.execPath, scriptedServer];
  const server = { name: "s", scope: "global", transport: "stdio", enabled: true, command: "sh", args };
  await settings.upsertMcpServer(server);
  // The tool names in the latest request to the gateway.
  const offered = () => (gateway.chats.at(-1)?.tools ?? []).map((tool) => tool.function.name);

  const grow = { toolCalls: [{ name: "mcp__s__grow", input: {} }] };
  gateway.answer({ text: "No tool." }, grow, { text: "Grown." }, { text: "More tools." });
  const threadId = await engine.startThread(request());
  const answered = (text: string) =>
    seen(
      threadId,
      ({ running, items }) => !running && items.some((item) => "text" in item && item.text === text),
    );

  await answered("No tool.");
  expect(offered()).not.toContain("mcp__s__grow");

  await writeFile(join(project, "ready"), "");
  // Connects again now that the server can start. Its tools differ from the empty list that the
  // thread was given, which raises the revision.
  await mcp.statuses(project);
  await send(threadId, "Grow");
  await answered("Grown.");
  expect(offered()).toContain("mcp__s__grow");

  // By now the call of grow should have given the server one more tool.
  await send(threadId, "Go on");
  await answered("More tools.");
  expect(offered()).toContain("mcp__s__grown");
});
