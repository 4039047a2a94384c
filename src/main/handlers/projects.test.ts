import { mkdir, mkdtemp, realpath, symlink, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { scriptedServer } from "../../agent/mcp/testing/mcp-servers.ts";
import { toolContext } from "../../agent/testing/test-folder.ts";
import { StandInDesktop } from "../../desktop/testing/stand-in.ts";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
import { McpServerManager } from "../engine/mcp/mcp-server-manager.ts";
import { writeFiles } from "../workspace/git/testing/temporary-repository.ts";
import { projectHandlers } from "./projects.ts";
import { createConfirm } from "./support/confirm.ts";
import { createFileDialogs } from "./support/file-dialogs.ts";

/**
 * Builds the handlers with all they need and returns the parts that tests steer or inspect. The
 * arrays "relinked" and "stopped" record calls to the engine, while "running" is filled by a test
 * to pretend that tasks are at work. With isRunning the engine refuses to relink.
 */
async function openProjects({ isRunning = false } = {}) {
  // The temporary folder can itself lie behind a link, as on macOS. Resolving it first lets the
  // tests compare paths as exact strings.
  const folder = await realpath(await mkdtemp(join(tmpdir(), "projects-")));
  const home = join(folder, "home");
  const desktop = new StandInDesktop();
  Object.assign(desktop.facts.folders, { home });
  const window = desktop.createWindow({ title: "", width: 1, height: 1, background: "", address: "" });
  const settings = await openTestStore();
  // Once a test destroys the window, the handlers find none, just as if the person had closed it.
  const mainWindow = () => (window.isOpen ? window : undefined);
  const relinked: string[][] = [];
  const running: { readonly id: string; readonly projectPath: string }[] = [];
  const stopped: string[] = [];
  const mcp = new McpServerManager({ settings, home, version: "1" });
  onTestFinished(() => mcp.dispose());
  const handlers = projectHandlers({
    settings,
    mcp,
    desktop,
    mainWindow,
    dialogs: createFileDialogs(desktop, mainWindow, {}),
    confirm: createConfirm(desktop, mainWindow),
    engine: {
      // False stands for a task that is still running; only a relink that is let through gets
      // recorded.
      async relinkProjectThreads(...paths) {
        if (!isRunning) relinked.push(paths);
        return !isRunning;
      },
      // The handlers read only the id and the project path of a thread, so the cast spares the
      // tests from building whole threads.
      runningThreads: () => running as never,
      stopThread: async (id) => void stopped.push(id),
    },
  });
  const project = join(home, "app");
  await mkdir(project, { recursive: true });
  return { handlers, settings, mcp, desktop, window, home, project, relinked, running, stopped };
}

test("a folder is added once, with the instructions that it brings along", async () => {
  const { handlers, settings, desktop, window, home, project } = await openProjects();
  await writeFile(join(home, "secret.md"), "Secret");
  // AGENTS.md leads out of the project to a file that isn't part of it, so its text must not be
  // suggested. The expected source is therefore CLAUDE.md.
  await symlink(join(home, "secret.md"), join(project, "AGENTS.md"));
  // These 7,000 letters take two bytes each in UTF-8, 14,000 bytes in all. The expected total of
  // 7,000 shows that characters are counted, and that the line break at the end isn't.
  await writeFile(join(project, "CLAUDE.md"), `${"é".repeat(7_000)}\r\n`);
  desktop.answerPick(project);
  expect(await handlers.addProject()).toMatchObject({
    settings: { projects: [{ path: project, name: "app" }] },
    suggestedInstructions: { sourceFile: "CLAUDE.md", truncated: true, totalChars: 7_000 },
  });

  await symlink(project, join(home, "link"));
  // The plain path, the one with a slash at its end and the link all lead to the same folder, so
  // each must be recognised as the existing project.
  for (const again of [project, `${project}/`, join(home, "link")]) {
    desktop.answerPick(again);
    expect(await handlers.addProject()).toMatchObject({ existing: project });
  }
  // No pick is queued any more, which is the same as cancelling the dialog. The next call gives
  // null for another reason: there is no window.
  expect(await handlers.addProject()).toBeNull();
  window.destroy();
  expect(await handlers.addProject()).toBeNull();
  expect(settings.projects()).toHaveLength(1);
});

test("an instruction file that is a link to the project's other one can be imported", async () => {
  const { handlers, settings, project } = await openProjects();
  await settings.addProject(project);
  await writeFile(join(project, "AGENTS.md"), "Be brief.");
  // Unlike a link that leads outside, this one stays within the project and may be followed.
  await symlink("AGENTS.md", join(project, "CLAUDE.md"));
  const found = { sourceFile: "CLAUDE.md", content: "Be brief." };
  expect(await handlers.detectProjectInstructions(project, "CLAUDE.md")).toMatchObject(found);
  // Both names lead to one file, so there is no other file to offer beside the one found.
  expect(await handlers.detectProjectInstructions(project, undefined)).not.toHaveProperty("otherFiles");
});

test("folders that hold more than a project are refused, also through a link", async () => {
  const { handlers, settings, desktop, home } = await openProjects();
  await symlink(home, join(home, "link"));
  // The link sits in the home folder but leads to the folder of worktrees, so the refusal has to
  // look at the resolved path.
  await symlink(await settings.worktreesDir(), join(home, "worktrees"));
  for (const [folder, reason] of [
    [home, "can't be projects"],
    [join(home, "link"), "can't be projects"],
    [settings.userDataDir(), "can't be projects"],
    [join(home, "worktrees"), "separate copy"],
    ["//server/share/app", "network shares"],
  ] as const) {
    desktop.answerPick(folder);
    // The second argument names the folder in the failure message, which tells the rounds of the
    // loop apart.
    expect(await handlers.addProject(), folder).toBeNull();
    expect(desktop.messages.at(-1)).toMatchObject({
      message: "This folder can't be added",
      detail: expect.stringContaining(reason),
      buttons: ["OK"],
    });
  }
  expect(settings.projects()).toEqual([]);
});

test("a project follows its folder, unless one of its tasks runs", async () => {
  const { handlers, settings, desktop, home, project, relinked } = await openProjects();
  const moved = join(home, "moved");
  const other = join(home, "other");
  await Promise.all([mkdir(moved), mkdir(other)]);
  await settings.addProject(project);
  await settings.addProject(other);
  const relink = (folder: string) => {
    desktop.answerPick(folder);
    return handlers.relinkProject(project);
  };
  // The folder belongs to another project in the list, so the handler throws before it reaches the
  // engine.
  await expect(relink(other)).rejects.toThrow("That folder is already in the project list.");
  // Choosing the folder that the project already has is no error. The answer has the settings but
  // no new path.
  expect(await relink(project)).toEqual({ settings: await settings.publicSettings() });
  // Nothing is queued for this dialog, and a cancelled choice gives null in place of the settings.
  expect(await handlers.relinkProject(project)).toEqual({ settings: null });
  // These preferences carry the project's path inside their keys. The global skill and the
  // permission of the other project are there to show that only keys of the moved project change.
  const keysIn = (folder: string) => ({
    disabledSkills: ["global:style", `project:${folder}:style`],
    disabledRules: [`project:${folder}:old.md`, `legacy_project:${folder}:project-instructions`],
    mcpAlwaysAllow: [`project:${folder}::docs::search`, `project:${other}::docs::search`],
  });
  await settings.setPreferences(keysIn(project));
  expect(await relink(moved)).toMatchObject({ path: moved, settings: keysIn(moved) });
  // A single pair shows that the three earlier attempts, with a listed folder, the same folder and
  // no folder, never got to the engine.
  expect(relinked).toEqual([[project, moved]]);
  // The new path replaces the old one, so the list still has two entries and the old path is no
  // longer known.
  expect(settings.projects().map(({ path }) => path)).toEqual([other, moved]);
  await expect(handlers.relinkProject(project)).rejects.toThrow("not a project added");

  // A second set of surroundings is needed because the engine's refusal is fixed when the helper
  // is called.
  const busy = await openProjects({ isRunning: true });
  await busy.settings.addProject(busy.project);
  busy.desktop.answerPick(moved);
  await expect(busy.handlers.relinkProject(busy.project)).rejects.toThrow(
    "A task in this project is running.",
  );
  // The engine is asked before anything is stored, so a refusal leaves the project under its old
  // path.
  expect(busy.settings.getProject(busy.project)).toBeDefined();
});

test("nothing is looked for on this computer when the project is on a server", async () => {
  const { handlers, settings } = await openProjects();
  const connection = await settings.saveSshConnection({ name: "Build", host: "build.example" });
  // The returned path is the key under which the remote project is known, and the handlers below
  // are called with it.
  const path = await settings.addRemoteProject(connection.id, "/srv/app");
  // Handlers that only look for something give an empty answer for a remote project, while those
  // that would change something throw.
  expect(await handlers.projectGitInfo(path)).toEqual({ isGitRepo: false, hasCommits: false });
  expect(await handlers.detectProjectInstructions(path, undefined)).toBeNull();
  expect(await handlers.detectProjectLintCommands(path)).toEqual([]);
  await expect(handlers.initProjectGit(path)).rejects.toThrow("available for a folder on a server");
  await expect(handlers.relinkProject(path)).rejects.toThrow("A folder on a server can't be pointed");
});

test("a new project gets a repository with a first commit", async () => {
  const { handlers, settings, project } = await openProjects();
  await writeFiles(project, {
    "a.txt": "",
    "tsconfig.json": "{}",
    "package.json": '{"devDependencies":{"eslint":"9"}}',
  });
  await settings.addProject(project);
  expect(await handlers.projectGitInfo(project)).toEqual({ isGitRepo: false, hasCommits: false });
  expect(await handlers.initProjectGit(project)).toEqual({ isGitRepo: true, hasCommits: true });
  // This project is in the settings but has no folder on disk, so the check for the folder must
  // fail before a repository is made.
  await settings.addProject(`${project}-gone`);
  await expect(handlers.initProjectGit(`${project}-gone`)).rejects.toThrow("Not found");
  // The tsconfig.json leads to the type check, and eslint among the devDependencies leads to the
  // second command.
  expect(await handlers.detectProjectLintCommands(project)).toEqual([
    "npx tsc --noEmit",
    "npx eslint --quiet .",
  ]);
  // This replaces the earlier tsconfig.json with one that only refers to another, for which the
  // suggestion changes to tsc's build mode, "-b".
  await writeFiles(project, {
    "tsconfig.json": '{\n  "files": [],\n  "references": [\n    { "path": "./tsconfig.app.json" }]\n}',
  });
  expect(await handlers.detectProjectLintCommands(project)).toContain("npx tsc -b --noEmit");
});

test("check commands are kept only when the person has allowed them", async () => {
  const { handlers, settings, desktop, window, project } = await openProjects();
  await settings.addProject(project);
  const save = (commands: readonly string[], maxRounds = 3) =>
    handlers.saveProjectLintLoop({
      path: project,
      lintLoop: { enabled: true, commands, maxRounds, timeoutSec: 60 },
    });
  // No answer is queued, so the dialog counts as refused. Button 1 is both the default and the
  // cancel button, so neither Enter nor Escape can allow the commands.
  await expect(save(["npm test"])).rejects.toThrow("Check commands were not approved.");
  expect(desktop.messages.at(-1)).toMatchObject({
    detail: "Project: app\nMax rounds: 3\nCommands:\n  • npm test",
    defaultIndex: 1,
    cancelIndex: 1,
  });
  expect(settings.getProject(project)?.lintLoop).toBeUndefined();

  desktop.answerMessage("Allow check commands and enable");
  await save(["npm test", "npx tsc"]);
  const asked = desktop.messages.length;
  // The commands are the same and only the rounds go from 3 to 5, so no further message may
  // appear.
  await save(["npm test", "npx tsc"], 5);
  expect(desktop.messages).toHaveLength(asked);
  expect(settings.getProject(project)?.lintLoop).toMatchObject({ maxRounds: 5 });
  // The same two commands in another order count as a change and are asked about again.
  await expect(save(["npx tsc", "npm test"])).rejects.toThrow("not approved");

  await settings.setPreferences({ blockedCommands: ["curl"] });
  await expect(save(["curl example.com"])).rejects.toThrow();
  // The one additional message belongs to the reordered commands. The blocked command was refused
  // without a question.
  expect(desktop.messages).toHaveLength(asked + 1);
  window.destroy();
  await expect(save(["npm run lint"])).rejects.toThrow("Could not open the approval dialog.");
  // An empty list has nothing to approve, so it works even without a window, and it removes the
  // stored loop.
  await save([]);
  expect(settings.getProject(project)?.lintLoop).toBeUndefined();
});

test("a command that is too long is refused, not cut", async () => {
  const { handlers, settings, project: path } = await openProjects();
  await settings.addProject(path);
  // "rm -rf " has 7 characters and the repeated part 200 × 6 = 1,200, which makes 1,207 and is
  // over the limit of 1,000.
  const command = `rm -rf ${"build/".repeat(200)}`;
  const lintLoop = { enabled: true, commands: [command], maxRounds: 3, timeoutSec: 60 };
  const actions = [{ name: "Clean", command }];
  const reason = "too long (maximum 1000 characters)";
  await expect(handlers.saveProjectLintLoop({ path, lintLoop })).rejects.toThrow(reason);
  // The limit holds for the setup script and for an action alike, so the long command is tried in
  // each place alone.
  for (const environment of [
    { setupScript: command, actions: [] },
    { setupScript: "", actions },
  ]) {
    await expect(handlers.saveProjectEnvironment({ path, ...environment })).rejects.toThrow(reason);
  }
});

test("commands for the project's terminals are shown whole before they are kept", async () => {
  const { handlers, settings, desktop, project } = await openProjects();
  await settings.addProject(project);
  const actions = [{ name: "Start", command: "npm start", shortcut: "cmd+k" }];
  desktop.answerMessage("Allow commands and save");
  // The spaces around the script are dropped before it is shown and stored, and "cmd+k" is stored
  // in the uniform form "CmdOrCtrl+K".
  await handlers.saveProjectEnvironment({ path: project, setupScript: " npm ci ", actions });
  expect(desktop.messages.at(-1)?.detail).toContain(
    "runs automatically in new worktrees):\n  npm ci\n\nTerminal actions:\n  • Start: npm start\n",
  );
  expect(settings.getProject(project)).toMatchObject({
    setupScript: "npm ci",
    actions: [{ name: "Start", command: "npm start", shortcut: "CmdOrCtrl+K" }],
  });
  // Another shortcut runs nothing new.
  await handlers.saveProjectEnvironment({
    path: project,
    setupScript: "npm ci",
    actions: [{ name: "Start", command: "npm start" }],
  });
  // The only message is the one from the first save.
  expect(desktop.messages).toHaveLength(1);
});

// The rows cover a blank name, a null character in a command, a shortcut with two keys, a shortcut
// that is already taken, and two actions with one shortcut. The last pair is spelled differently,
// "cmd+k" and "CmdOrCtrl+K", so it is caught only if shortcuts are compared in their uniform form.
test.each([
  [[{ name: " ", command: "a" }], "Enter a name and command"],
  [[{ name: "A", command: "a\0b" }], "Invalid action command."],
  [[{ name: "A", command: "a", shortcut: "K+K" }], 'Invalid shortcut for "A": K+K'],
  [[{ name: "A", command: "a", shortcut: "Cmd+Q" }], 'Shortcut for "A" conflicts'],
  [
    [
      { name: "A", command: "a", shortcut: "cmd+k" },
      { name: "B", command: "b", shortcut: "CmdOrCtrl+K" },
    ],
    "(CmdOrCtrl+K)",
  ],
])("the commands %j are refused: %s", async (actions, message) => {
  const { handlers, settings, desktop, project } = await openProjects();
  await settings.addProject(project);
  await expect(
    handlers.saveProjectEnvironment({ path: project, setupScript: undefined, actions }),
  ).rejects.toThrow(message);
  // The input is checked before anyone is asked, so a refused action never opens a dialog.
  expect(desktop.messages).toEqual([]);
});

test("the MCP servers of a project run only for it, and are removed with it and their secrets", async () => {
  const { handlers, settings, mcp, project } = await openProjects();
  await settings.addProject(project);
  const server = {
    transport: "stdio",
    enabled: true,
    command: process.execPath,
    args: [scriptedServer],
  } as const;
  await settings.upsertMcpServer({ ...server, name: "everywhere", scope: "global", enabled: false });
  const own = {
    ...server,
    name: "own",
    scope: "project",
    projectPath: project,
    secrets: { TOKEN: "x" },
  } as const;
  const { id } = await settings.upsertMcpServer(own);
  // Asked without a project, the manager lists the global server but not the project's own.
  expect(await mcp.statuses()).toMatchObject([{ name: "everywhere" }]);

  const tools = await mcp.toolsForProject(project, project);
  // The scripted server has a tool that returns its process id, which lets the test see later
  // whether the process has really ended.
  const pid = Number(await tools.find(({ name }) => name.endsWith("pid"))?.execute({}, toolContext()));
  expect(isProcessAlive(pid)).toBe(true);
  // One permission belongs to the global server and one to the project's. Only the second may go
  // when the project is removed.
  const allowed = ["global::everywhere::*", `project:${project}::own::pid`];
  await settings.setPreferences({ mcpAlwaysAllow: allowed });
  expect(await handlers.removeProject(project)).toMatchObject({
    mcpServers: [{ name: "everywhere" }],
    mcpAlwaysAllow: ["global::everywhere::*"],
  });
  expect(isProcessAlive(pid)).toBe(false);
  expect(settings.mcpSecrets(id)).toEqual({});
});

test("tasks of a project that is removed don't go on unseen", async () => {
  const { handlers, settings, project, running, stopped } = await openProjects();
  await settings.addProject(project);
  // The second path merely begins with the first. Its task must go on, so the paths have to be
  // compared whole and not by their beginning.
  running.push({ id: "own", projectPath: project }, { id: "other", projectPath: `${project}2` });
  expect(await handlers.removeProject(project)).toMatchObject({ projects: [] });
  expect(stopped).toEqual(["own"]);
});
