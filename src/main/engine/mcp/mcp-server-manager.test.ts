/*
 * Checks McpServerManager against real server processes, over stdio, HTTP and SSE. Each test adds
 * servers to a store of its own, asks the manager for the project's tools and calls them as an
 * agent would. A list of tools is often kept across a crash, a restart or a change of settings,
 * since its tools must find the current connection by themselves. Process ids show whether a
 * server was kept or started anew.
 */
import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import {
  referenceServer,
  scriptedServer,
  startRemoteServer,
} from "../../../agent/mcp/testing/mcp-servers.ts";
import { folderWith, toolContext } from "../../../agent/testing/test-folder.ts";
import type { AgentTool } from "../../../agent/tool.ts";
import { isProcessAlive } from "../../../shared/node/is-process-alive.ts";
import { mcpToolName } from "../../../shared/settings/mcp-names.ts";
import type { McpServerInput } from "../../../shared/settings/mcp-servers.ts";
import { openTestStore } from "../../core/store/testing/open-test-store.ts";
import { McpServerManager } from "./mcp-server-manager.ts";

/**
 * Written into the project as a file, and expected back from the file server as the same text.
 */
const pixel =
  "iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg==";

async function openManager() {
  const settings = await openTestStore();
  const project = await folderWith({ "pixel.png": Buffer.from(pixel, "base64") });
  await settings.addProject(project);
  const manager = new McpServerManager({ settings, home: project, version: "1.0" });
  // Ends the servers also when a test fails half-way.
  onTestFinished(() => manager.dispose());
  const calls: string[] = [];
  return {
    settings,
    project,
    manager,
    calls,
    async add(name: string, fields: Partial<McpServerInput> = {}) {
      // Unless told otherwise, a server is the scripted one, run by the same Node.js as the test.
      // An id among the fields changes an existing server instead of adding one.
      const defaults = { scope: "global", enabled: true, transport: "stdio", command: process.execPath };
      return (await settings.upsertMcpServer({ ...defaults, args: [scriptedServer], name, ...fields })).id;
    },
    tools: () => manager.toolsForProject(project, project, (summary) => calls.push(summary)),
  };
}

/**
 * Fails with "is not offered" when the list lacks the tool, which keeps that case apart from a
 * tool that is listed but refuses to run.
 */
async function call(tools: readonly AgentTool[], server: string, tool: string, input = {}) {
  const found = tools.find(({ name }) => name === mcpToolName(server, tool));
  if (!found) throw new Error(`${tool} is not offered`);
  return found.execute(input, toolContext());
}

test("the reference servers' tools work over stdio, with their secrets and none of ours", async () => {
  const { add, tools, project, calls } = await openManager();
  await add("all", { args: [referenceServer("everything"), "stdio"], secrets: { GIVEN: "yes" } });
  await add("fs", { args: [referenceServer("filesystem"), project] });
  const offered = await tools();

  const env = JSON.parse(String(await call(offered, "all", "get-env")));
  expect(env.GIVEN).toBe("yes");
  // Vitest sets this variable in the test's own process, so it would show up if the environment
  // were handed on whole.
  expect(env.VITEST).toBeUndefined();
  expect(await call(offered, "fs", "read_media_file", { path: join(project, "pixel.png") })).toEqual([
    { type: "image", data: pixel, mediaType: "image/png" },
  ]);
  await expect(call(offered, "fs", "read_text_file", { path: "/etc/passwd" })).rejects.toThrow(
    "Access denied",
  );
  // The first entry belongs to get-env. A summary names the input's fields but not their values,
  // so the paths don't appear in it.
  expect(calls.slice(1)).toEqual([
    "sunucu=fs araç=read_media_file alanlar=path durum=başarılı",
    "sunucu=fs araç=read_text_file alanlar=path durum=hata",
  ]);
  expect(offered.find(({ name }) => name === "mcp__fs__read_text_file")?.executionMode).toBe("parallel");
  await expect(call(offered, "all", "simulate-research-query")).rejects.toThrow("is not offered");
});

test.each(["http", "sse"] as const)(
  "a %s server that dies costs that call, and is connected again",
  async (transport) => {
    const { add, tools, manager } = await openManager();
    const server = await startRemoteServer(transport);
    onTestFinished(server.kill);
    // The limit of 300 s lies above the 200 s of the slow call, so that call can fail only through
    // the death of the server.
    await add("all", { transport, url: server.url, timeoutSec: 300 });
    const offered = await tools();
    // The error is turned into text at once, as the rejection comes before the line that awaits
    // it.
    const slow = call(offered, "all", "trigger-long-running-operation", { duration: 200, steps: 1 }).catch(
      String,
    );
    // An answer to this call shows that the slow one does not block the connection.
    expect(await call(offered, "all", "echo", { message: "one" })).toBe("Echo: one");
    await server.kill();
    expect(await slow).toMatch(/connection to the server was lost|could not be reached/);
    expect(await manager.statuses()).toMatchObject([
      { state: "error", error: expect.stringContaining("could not be reached") },
    ]);

    onTestFinished((await startRemoteServer(transport, server.port)).kill);
    // The tools listed before the crash are used again: the call itself has to bring the
    // connection back.
    expect(await call(offered, "all", "echo", { message: "two" })).toBe("Echo: two");
  },
);

// No call is under way when the server is replaced. The next one meets a process that doesn't know
// its session, and must succeed without the caller noticing.
test("a restarted HTTP server, which no longer knows the session, costs no call", async () => {
  const { add, tools } = await openManager();
  const server = await startRemoteServer("http");
  await add("all", { transport: "http", url: server.url });
  const offered = await tools();
  await server.kill();
  onTestFinished((await startRemoteServer("http", server.port)).kill);
  expect(await call(offered, "all", "echo", { message: "one" })).toBe("Echo: one");
});

test("servers connect side by side, callers share each attempt, and a silent one is left out", async () => {
  const { add, tools, manager, project } = await openManager();
  // Sleeps far longer than its limit of 5 s and never speaks the protocol.
  await add("silent", { command: "sleep", args: ["60"], timeoutSec: 5 });
  // Each of these answers only when all of them have been started.
  const script = 'echo >> starts; until [ "$(wc -l < starts)" -ge 4 ]; do sleep 0.05; done; exec "$0" "$1"';
  // Connecting one after the other would leave "a" waiting for the other three until it timed out.
  const names = ["a", "b", "c", "d"];
  for (const name of names)
    await add(name, { command: "sh", args: ["-c", script, process.execPath, scriptedServer] });

  // Three callers ask at the same moment, one of them for a reconnection.
  const [offered, , statuses] = await Promise.all([tools(), tools(), manager.statuses(project, true)]);
  expect([...new Set(offered.map(({ name }) => name.split("__")[1]))]).toEqual(names);
  expect(statuses[0]).toMatchObject({ state: "error", error: "The server did not answer within 5 s." });
  // Each start adds one line break, so four characters mean four starts: one per server, not one
  // per caller.
  expect(await readFile(join(project, "starts"), "utf8")).toHaveLength(4);
});

test("a server is started anew after a fault or a change of its settings, and not otherwise", async () => {
  const { add, tools, settings, manager } = await openManager();
  const id = await add("s");
  const offered = await tools();
  const pids = [await call(offered, "s", "pid")];
  // Records the current process id and compares it with the one before. The push gives the new
  // length, which is above 0, so the comparison decides.
  const isNew = async () => {
    const pid = await call(offered, "s", "pid");
    return pids.push(pid) > 0 && pid !== pids.at(-2);
  };

  // An error that a tool reports is no fault of the server, and must not restart it.
  await expect(call(offered, "s", "fail")).rejects.toThrow("no such page");
  await settings.toggleMcpTool(id, "token", false);
  // The old list still has the tool, but its call is refused; a new list leaves it out. Neither
  // needs a new process.
  await expect(call(offered, "s", "token")).rejects.toThrow("switched off");
  await expect(call(await tools(), "s", "token")).rejects.toThrow("is not offered");
  expect(await isNew()).toBe(false);
  // Each fault costs the call that meets it, and the next call gets a new process.
  for (const fault of ["die", "flood", "nonsense"]) {
    await expect(call(offered, "s", fault)).rejects.toThrow("The server");
    expect(await isNew()).toBe(true);
  }
  await add("s", { id, secrets: { TOKEN: "new" } });
  expect(await isNew()).toBe(true);

  await manager.dispose();
  // Covers every process of this test, not just the last one. The manager is disposed again when
  // the test ends, so a second time must do no harm.
  expect(pids.map(Number).filter(isProcessAlive)).toEqual([]);
  await expect(call(offered, "s", "pid")).rejects.toThrow("switched off");
});

// The first call hangs until its process gets a signal. Later calls go to the new process
// meanwhile, and the old one may end only after its last answer.
test("reconnecting lets a call under way finish", async () => {
  const { add, tools, manager } = await openManager();
  await add("s");
  const offered = await tools();
  const waiting = call(offered, "s", "until.signal");
  const pid = Number(await call(offered, "s", "pid"));
  await manager.statuses(undefined, true);
  expect(Number(await call(offered, "s", "pid"))).not.toBe(pid);
  process.kill(pid, "SIGUSR2");
  expect(await waiting).toBe("released");
  // Polls, because the old process ends some time after the answer, and nothing here awaits that.
  await expect.poll(() => isProcessAlive(pid)).toBe(false);
});

// The names differ in case only and still count as the same.
test("a project's server hides the global one of its name, also while it is switched off", async () => {
  const { add, tools, manager, project, settings } = await openManager();
  await add("docs");
  const id = await add("DOCS", { scope: "project", projectPath: project });
  expect((await tools()).every(({ name }) => name.startsWith("mcp__DOCS__"))).toBe(true);
  // The server's own name for the tool, with its dot, has to be kept, as it is the one to call it
  // by.
  expect(manager.originOf(mcpToolName("DOCS", "until.signal"), project)).toEqual({
    serverId: id,
    serverName: "DOCS",
    rawToolName: "until.signal",
    scopeKey: `project:${project}`,
  });
  await settings.toggleMcpServer(id, false);
  // Switching off the project's server does not bring the global one back, although that one stays
  // connected.
  expect(await tools()).toEqual([]);
  expect(await manager.statuses(project)).toMatchObject([
    { name: "docs", state: "connected", overriddenByProject: true },
    { name: "DOCS", state: "disabled", tools: [] },
  ]);
});
