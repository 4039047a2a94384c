/*
 * Runs agent threads against an SSH server on this machine, with scripted model replies in place
 * of a real model. The first test is one continuous story: the agent works in a remote folder, the
 * server stops and comes back, and finally the connection is removed. Its steps build on the same
 * thread, so their order matters. The second test covers a thread without a server.
 */
import { mkdir, mkdtemp, readFile, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { SshServer } from "../../../../tests/support/ssh-server.ts";
import { SshRemote } from "../../workspace/ssh/ssh-remote.ts";
import { linesOf, openTestEngine } from "../testing/open-test-engine.ts";

vi.setConfig({ testTimeout: 60_000 });

let server: SshServer;
// The hook has its own limit because `testTimeout` applies to tests only.
beforeAll(async () => {
  server = await SshServer.start();
}, 60_000);
afterAll(() => server.close());

/**
 * A scripted model reply that makes a single tool call.
 */
const call = (name: string, input: object) => ({ toolCalls: [{ name, input }] });

test("an agent works on a server, and the thread tells when that is lost and found again", async () => {
  const folder = await mkdtemp(join(tmpdir(), "ssh-"));
  const ssh = new SshRemote(async () => folder, join(folder, "c"));
  // The replies are used in order, one for each turn of the model, and the list of lines expected
  // below follows the same order.
  const { engine, gateway, settings, home, request, seen, idle, send } = await openTestEngine({
    ssh,
    isGuarded: true,
    replies: [
      call("read_files", { paths: ["a.txt"] }),
      call("read_files", { paths: ["notes"] }),
      call("editor", { path: "a.txt", old_text: "one", new_text: "two" }),
      call("run_commands", { commands: ["cat a.txt > copy.txt"] }),
      { text: "Done." },
    ],
  });
  const { port, identityFile } = server;
  const connection = await settings.saveSshConnection({
    name: "Build",
    host: "127.0.0.1",
    port,
    identityFile,
  });
  await ssh.test(connection);
  await ssh.trustHostKey(connection.id);
  // The server runs on this machine, so the test can prepare the project and check the results
  // directly on disk, without going through SSH.
  const project = await mkdtemp(join(tmpdir(), "remote-project-"));
  await writeFile(join(project, "a.txt"), "one\n");
  await writeFile(join(project, ".env"), "SECRET=1\n");
  // A link with a harmless name that leads to `.env`. The second scripted call reads it and is
  // expected to be denied, even in full mode, while the plain file before it can be read.
  await symlink(".env", join(project, "notes"));

  // This is the home folder on the engine's side, not the server's, so the rule has to reach the
  // agent by way of the message.
  await mkdir(join(home, ".tavrino/rules"), { recursive: true });
  await writeFile(join(home, ".tavrino/rules/sql.md"), "---\nmode: agent_requested\n---\nNo joins.");

  const remote = { connectionId: connection.id, path: project };
  const threadId = await engine.startThread(
    request({ projectPath: `ssh://${connection.id}${project}`, remote, mode: "full" }),
  );
  expect(linesOf(await idle(threadId))).toEqual([
    "user Do it",
    "tool read_files done",
    "tool read_files denied",
    "tool editor done",
    "tool run_commands done",
    "assistant Done.",
  ]);
  // Shows that both tools worked on the same folder, in order: the editor turned "one" into "two"
  // before the command copied the file.
  expect(await readFile(join(project, "copy.txt"), "utf8")).toBe("two\n");
  // From there the agent can't read the rule's file.
  expect(gateway.chats[0]?.messages.at(-1)?.content).toMatch(/\[Rule · @sql\]\nNo joins\.$/);
  // It has no such tools there, and nobody could open its files.
  expect(JSON.stringify(gateway.chats[0]?.messages)).not.toMatch(/list_folder|organize_files|file:\/\//);

  await server.stop();
  await expect(engine.reconnectRemote(threadId)).rejects.toThrow("“Build” can't be reached.");
  const command = call("run_commands", { commands: ["true"] });
  // Two calls in a row meet the stopped server, yet a single notice is expected below: once
  // `lostAt` is set, a further failure neither changes it nor adds a notice.
  gateway.answer(command, command, { text: "No server." });
  await send(threadId, "Again", { mode: "full" });
  const lost = await seen(threadId, (state) => linesOf(state).includes("assistant No server."));
  expect(lost.summary.remote).toEqual({ ...remote, lostAt: expect.any(Number) });
  expect(linesOf(lost).filter((line) => line.startsWith("notice"))).toEqual([
    expect.stringMatching(/^notice “Build” can't be reached\./),
  ]);

  await server.restart();
  await engine.reconnectRemote(threadId);
  // Equal to the place the thread started with, which means that `lostAt` is gone.
  expect((await engine.getThread(threadId))?.summary.remote).toEqual(remote);

  // The person means the home folder there, and is not asked about what the message names.
  await writeFile(join(server.home, "notes.txt"), "Buy milk\n");
  // The file was written to the server's home folder, so `~` must be resolved there for the read
  // to find it.
  gateway.answer(call("read_files", { paths: ["~/notes.txt"] }), { text: "Milk." });
  await send(threadId, "Summarise ~/notes.txt", { mode: "auto" });
  await seen(threadId, (state) => linesOf(state).includes("assistant Milk."));
  expect(gateway.chats.at(-1)?.messages.at(-1)?.content).toBe("Buy milk");

  // The thread still holds the connection's id, but the lookup in the settings now finds nothing.
  // Reconnecting therefore fails before the server is tried, although it is running.
  await settings.removeSshConnection(connection.id);
  await expect(engine.reconnectRemote(threadId)).rejects.toThrow("no longer in Settings › SSH");
});

// Without `remote` in its summary there is no connection to look up, so the call rejects with a
// reason instead of passing silently.
test("a thread on this computer has no server to reconnect", async () => {
  const { engine, request, idle } = await openTestEngine({ replies: [{ text: "Done." }] });
  const threadId = await engine.startThread(request());
  await idle(threadId);
  await expect(engine.reconnectRemote(threadId)).rejects.toThrow("This task doesn't run on a server.");
});
