/*
 * Exercises the project side of the settings store: moving a project, projects on an SSH server,
 * the cleaning of a project's fields, and sorting. Each test opens a store of its own, changes it
 * through the async methods, and then compares what the plain getters return. Every change is
 * awaited before the next one, since later steps build on the list that earlier ones left.
 */
import { expect, test } from "vitest";
import { openTestStore } from "./testing/open-test-store.ts";

test("a project that moved takes along what belongs to it", async () => {
  const store = await openTestStore();
  // Added projects go to the front, so the list now reads taken, old.
  for (const path of ["/home/ada/old", "/home/ada/taken"]) await store.addProject(path);
  await store.approveRuleProject("/home/ada/old");
  const hook = {
    projectPath: "/home/ada/old",
    event: "task_done",
    command: "x",
    timeoutSec: 5,
    enabled: true,
  };
  await store.upsertHook(hook);
  await store.upsertSchedule({ name: "n", projectPath: "/home/ada/old", prompt: "x", frequency: "daily" });
  const server = { name: "s", scope: "project", transport: "http", url: "https://example.org" };
  await store.upsertMcpServer({ ...server, projectPath: "/home/ada/old" });

  // A target that is already listed is refused, and so is a source that isn't.
  expect(await store.relinkProject("/home/ada/old", "/home/ada/taken")).toBe(false);
  expect(await store.relinkProject("/home/ada/none", "/home/ada/new")).toBe(false);
  expect(await store.relinkProject("/home/ada/old", "/home/ada/new")).toBe(true);
  // The moved project keeps its second place. Its name was still that of its folder, so it turns
  // from "old" into "new".
  expect(store.projects()).toEqual([
    { path: "/home/ada/taken", name: "taken" },
    { path: "/home/ada/new", name: "new" },
  ]);
  const users = [...store.hooks(), ...store.schedules(), ...store.mcpServers()];
  expect(users.map(({ projectPath }) => projectPath)).toEqual([
    "/home/ada/new",
    "/home/ada/new",
    "/home/ada/new",
  ]);
  // The approval is dropped, not carried over to the new path.
  expect(store.isRuleProjectApproved("/home/ada/old")).toBe(false);

  // The name is trimmed to "Mine". It no longer matches the folder name, so the next move leaves
  // it alone.
  await store.renameProject("/home/ada/new", " Mine ");
  await store.relinkProject("/home/ada/new", "/elsewhere");
  expect(store.getProject("/elsewhere")?.name).toBe("Mine");
});

test("projects on a server come and go with their connection", async () => {
  const store = await openTestStore();
  await store.addProject("/local");
  const { id } = await store.saveSshConnection({
    id: "unknown",
    name: " Build ",
    host: "h",
    port: "2222",
    user: " ",
  });
  // The port given as text comes back as a number, and the blank user is gone.
  expect(store.sshConnection(id)).toEqual({ id, name: "Build", host: "h", port: 2222 });
  expect(await store.addRemoteProject(id, "src")).toBe(`ssh://${id}/src`);
  // The root folder has no base name, so this project is listed under the connection's name,
  // "Build".
  await store.addRemoteProject(id, "/");
  // This path is already listed, so the list stays at three projects.
  await store.addRemoteProject(id, "src");
  expect(store.projects().map(({ name }) => name)).toEqual(["Build", "src", "local"]);
  // Only the local project is looked up on disk. The two remote ones are never marked as missing.
  expect((await store.publicSettings()).projects.map(({ missing }) => missing)).toEqual([
    undefined,
    undefined,
    true,
  ]);

  await expect(store.saveSshConnection({ id, name: "Build", host: "a b" })).rejects.toThrow(
    "Enter a host name",
  );
  // Both remote projects go with their connection, while the local one stays.
  await store.removeSshConnection(id);
  expect(store.projects()).toEqual([{ path: "/local", name: "local" }]);
});

test("what a project is set up with is cleaned, and goes when it is empty", async () => {
  const store = await openTestStore();
  await store.addProject("/a");
  // Of these three actions just the first survives: one has no command and one isn't a record.
  await store.setProjectEnvironment("/a", " npm ci ", [
    { id: "t", name: " Test ", command: "npm test", shortcut: "cmd+shift+t" },
    { name: "no command" },
    5,
  ]);
  // The 5 is dropped from the commands, maxRounds comes down from 9 to 3, and the missing timeout
  // is filled in.
  await store.setProjectLintLoop("/a", { enabled: true, commands: [" npx tsc ", 5], maxRounds: 9 });
  await store.setProjectInstructions("/a", " Be brief. ");
  await store.setProjectPinned("/a", true);
  expect(store.getProject("/a")).toEqual({
    path: "/a",
    name: "a",
    pinned: true,
    instructions: " Be brief. ",
    setupScript: "npm ci",
    actions: [{ id: "t", name: "Test", command: "npm test", shortcut: "CmdOrCtrl+Shift+T" }],
    lintLoop: { enabled: true, commands: ["npx tsc"], maxRounds: 3, timeoutSec: 60 },
  });

  await store.setProjectEnvironment("/a", "", []);
  await store.setProjectLintLoop("/a", { enabled: true, commands: [] });
  await store.setProjectInstructions("/a", " ");
  await store.setProjectPinned("/a", false);
  expect(store.getProject("/a")).toEqual({ path: "/a", name: "a" });
});

test("sorting keeps the projects that the list doesn't name", async () => {
  const store = await openTestStore();
  for (const path of ["/c", "/b", "/a"]) await store.addProject(path);
  // The list is /a, /b, /c before this call. The unknown path and the repeated one have no effect,
  // so /c moves to the front and the others keep their order.
  await store.reorderProjects(["/c", "/gone", "/c"]);
  expect(store.projects().map(({ path }) => path)).toEqual(["/c", "/a", "/b"]);
});
