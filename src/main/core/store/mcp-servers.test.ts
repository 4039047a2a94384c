/*
 * Tests MCP servers through a whole store: how fields are cleaned, how secrets are merged and
 * survive a keychain that can't open them, and which names and fields are refused. Servers are
 * changed by passing the `id` that the first `upsertMcpServer` returned.
 */
import { expect, test } from "vitest";
import { openTestStore } from "./testing/open-test-store.ts";

/**
 * The spaces around the command and the URL below are there to be trimmed.
 */
const local = { name: "files", scope: "global", transport: "stdio", command: " npx ", enabled: true };
const remote = { name: "docs", scope: "global", transport: "http", url: " https://example.org " };

test("secrets stay until they are changed by name", async () => {
  const store = await openTestStore();
  // Only A, trimmed, and B are kept. The empty name, the number and the text with a NUL character
  // are dropped.
  const { id } = await store.upsertMcpServer({
    ...local,
    args: ["-y", 5, "a\0b"],
    secrets: { " A ": "1", B: "2", "": "3", C: 4, D: "x\0" },
  });
  // Without `secrets` the stored ones stay, whereas the missing `args` become an empty list.
  await store.upsertMcpServer({ ...local, id, timeoutSec: 60 });
  // Null removes A, C is added, and B stays because it isn't mentioned. The timeout of 60 is
  // carried over from the call before.
  await store.upsertMcpServer({ ...local, id, secrets: { A: null, C: "3" } });
  await store.toggleMcpTool(id, "write", false);
  expect(store.getMcpServer(id)).toEqual({
    ...local,
    id,
    command: "npx",
    args: [],
    secretKeys: ["B", "C"],
    disabledTools: ["write"],
    timeoutSec: 60,
  });
  expect(store.mcpSecrets(id)).toEqual({ B: "2", C: "3" });
});

test("a long argument and a long secret are kept", async () => {
  const store = await openTestStore();
  const long = "x".repeat(10_000);
  const { id } = await store.upsertMcpServer({ ...local, args: ["-c", long], secrets: { KEY: long } });
  expect(store.getMcpServer(id)?.args).toEqual(["-c", long]);
  expect(store.mcpSecrets(id)).toEqual({ KEY: long });
});

test.each(["", "two"])("secrets that the keychain %j can't open outlive other changes", async (keychain) => {
  const { userData, ...first } = await openTestStore({ keychain: "one" });
  const { id } = await first.upsertMcpServer({ ...local, secrets: { TOKEN: "x" } });

  const locked = await openTestStore({ userData, keychain });
  expect(locked.mcpSecrets(id)).toEqual({});
  // Without secret changes the encrypted text is carried over unread, so other fields can still be
  // saved.
  const answer = await locked.upsertMcpServer({ ...local, id, timeoutSec: 60, secrets: {} });
  expect(answer.persistedSecrets).toBe(true);
  // A new value would have to be merged with secrets that can't be read, so the call is refused.
  const change = locked.upsertMcpServer({ ...local, id, secrets: { TOKEN: "y" } });
  await expect(change).rejects.toThrow("The secrets of this server can't be read");

  // With the first keychain the old secret is readable again, next to the timeout saved in
  // between.
  const later = await openTestStore({ userData, keychain: "one" });
  expect(later.mcpSecrets(id)).toEqual({ TOKEN: "x" });
  expect(later.getMcpServer(id)).toMatchObject({ secretKeys: ["TOKEN"], timeoutSec: 60 });
});

test("a name is free once in each place", async () => {
  const store = await openTestStore();
  await store.addProject("/p");
  const { id } = await store.upsertMcpServer(remote);
  // A server doesn't clash with its own name, and the same name in a project is another place. The
  // last call fails because case is ignored.
  await store.upsertMcpServer({ ...remote, id, name: "DOCS" });
  await store.upsertMcpServer({ ...remote, scope: "project", projectPath: "/p" });
  await expect(store.upsertMcpServer(remote)).rejects.toThrow('"docs" already exists');
});

// Each row spoils one aspect of an otherwise valid server.
test.each([
  [{ name: "a b" }, "Server name may only"],
  [{ transport: "ws" }, "Invalid transport type."],
  [{ scope: "project", projectPath: "/none" }, "Select a valid project."],
  [{ url: "example.org" }, "Enter a valid http:// or https:// URL."],
  [{ transport: "stdio", command: " " }, "Enter the command to run."],
])("a server with %j is refused", async (fields, reason) => {
  const store = await openTestStore();
  await expect(store.upsertMcpServer({ ...remote, ...fields })).rejects.toThrow(reason);
  expect(store.mcpServers()).toEqual([]);
});
