/*
 * Tests the commands that run around an agent's work, together with what a search, a finished run
 * and a failed check tell the agent or the person. Most tests script the agent's replies in
 * advance, start a thread, wait until it is idle or shows enough entries, and then compare its
 * lines or the files left in the project. The limits on output and time are tested on the command
 * runner directly, without an engine. Replies are used up in order, so a changed script also
 * shifts what later turns receive.
 */
import { readFile, writeFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join, relative } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { isProcessAlive } from "../../../shared/node/is-process-alive.ts";
import type { HookInput } from "../../../shared/settings/hooks.ts";
import { plainGit } from "../../workspace/git/testing/temporary-repository.ts";
import { openRepositoryEngine } from "../testing/open-repository-engine.ts";
import { linesOf, openTestEngine } from "../testing/open-test-engine.ts";
import { runCommandLine } from "./run-command-line.ts";

/**
 * The overrides are spread last, so a test can replace a default, as with `enabled: false`. The
 * "*" path fits every project.
 */
const hook = (event: HookInput["event"], command: string, fields: Partial<HookInput> = {}): HookInput => ({
  projectPath: "*",
  event,
  command,
  timeoutSec: 10,
  enabled: true,
  ...fields,
});

/**
 * The file to delete does not exist, so this call fails. It sets off after_tool but not
 * after_edit.
 */
const badEdit = {
  name: "apply_patch",
  input: { input: "*** Begin Patch\n*** Delete File: none\n*** End Patch" },
};

test("the person's commands run around the agent's steps and show in the thread", async () => {
  const { engine, gateway, settings, project, request, idle, send } = await openTestEngine();
  const edit = {
    name: "apply_patch",
    // Agents may name a file from the home folder, as in a shell.
    input: {
      input: `*** Begin Patch\n*** Add File: ~/${relative(homedir(), project)}/b.txt\n+1\n*** End Patch`,
    },
  };
  gateway.answer({ toolCalls: [edit] }, { toolCalls: [badEdit] }, { text: "Done." }, { text: "An answer." });
  await settings.setPreferences({ blockedCommands: ["forbidden"] });
  // This hook finds the log through the project path and the next one through its working folder.
  // Both must reach the same file, and the two variable prefixes are both exercised.
  await settings.upsertHook(hook("after_edit", 'echo "$TAVRINO_HOOK_FILES" >> "$ORVANE_PROJECT_PATH/log"'));
  await settings.upsertHook(hook("after_tool", 'echo "$TAVRINO_HOOK_TOOL" >> log; echo failed >&2; exit 3'));
  await settings.upsertHook(hook("task_done", "forbidden thing"));
  await settings.upsertHook(hook("task_done", "touch never", { enabled: false }));

  const threadId = await engine.startThread(request());
  const thread = await idle(threadId);
  // The good edit gives after_edit and after_tool, the bad one only after_tool, and the end of the
  // task gives the blocked command: 2 + 1 + 1 = 4. The disabled hook leaves no entry.
  expect(linesOf(thread).filter((line) => line.startsWith("hook"))).toHaveLength(4);
  expect(await readFile(join(project, "log"), "utf8")).toBe(
    `${join(project, "b.txt")}\napply_patch\napply_patch\n`,
  );
  const hooks = thread.items.filter((item) => item.kind === "hook");
  // Standard output went into the log, so only the text from standard error is left to show.
  expect(hooks[1]).toMatchObject({ event: "after_tool", ok: false, output: "failed" });
  expect(hooks[3]).toMatchObject({
    event: "task_done",
    ok: false,
    output: expect.stringContaining("forbidden"),
  });

  // Hooks do not run in question mode, so the count stays at 4 although another turn has ended.
  await send(threadId, "What is it?", { mode: "question" });
  expect(linesOf(await idle(threadId)).filter((line) => line.startsWith("hook"))).toHaveLength(4);
});

test("a search tells agents nothing of private files", async () => {
  const { engine, gateway, project, request, idle } = await openTestEngine({
    replies: [{ toolCalls: [{ name: "search_codebase", input: { queries: ["KEY"] } }] }, { text: "Done." }],
  });
  await writeFile(join(project, "open.txt"), "KEY=open\n");
  await writeFile(join(project, "secret.env"), "KEY=hidden\n");
  await writeFile(join(project, ".tavrinoignore"), "*.env\n");
  await idle(await engine.startThread(request()));
  // The second request to the model ends with the result of the search, which is what the agent
  // gets to read.
  const answer = JSON.stringify(gateway.chats[1]?.messages.at(-1));
  expect(answer).toContain("KEY=open");
  expect(answer).not.toContain("hidden");
});

test("a command's end and output are limited, and nothing of it is left", async () => {
  const keep = { head: 5, tail: 3 };
  const signal = new AbortController().signal;
  const options = { cwd: "/", timeoutSec: 50, signal, keep };
  // The command prints eleven characters, counting the line break. The first 5 are "12345" and the
  // last 3 are "90" with the line break, so "678" is dropped.
  expect(await runCommandLine("echo 1234567890", options)).toMatchObject({ ok: true, output: "12345\n90" });
  // A working folder that does not exist gives a failed outcome with no exit code, not a rejected
  // promise.
  expect(await runCommandLine("true", { ...options, cwd: "/none" })).toMatchObject({
    ok: false,
    exitCode: null,
  });
  // The shell ignores TERM, and its background child inherits that, so a polite signal ends
  // neither. The child's process id is the only output, which lets the test look for that process
  // afterwards.
  const late = await runCommandLine("trap '' TERM; sleep 60 & echo $!; wait; sleep 60", {
    ...options,
    timeoutSec: 2,
    keep: { head: 100, tail: 0 },
  });
  expect(late).toMatchObject({ ok: false, timedOut: true, exitCode: null });
  // The process may take a moment to vanish after the outcome is there, hence the polling.
  await expect.poll(() => isProcessAlive(Number(late.output))).toBe(false);
});

test("left tracing code is told, and what undo does not reach, however the person looks at differences", async () => {
  const { engine, gateway, folder, request, seen } = await openRepositoryEngine({ "a.js": "one\n" });
  // Each setting changes what Git prints: colour codes in the diff, paths without their a/ and b/
  // prefixes, and new files missing from the status. The findings must be the same regardless.
  for (const setting of ["color.ui=always", "diff.noprefix=true", "status.showUntrackedFiles=no"]) {
    const [key = "", value = ""] = setting.split("=");
    await plainGit(folder, "config", "--global", key, value);
    onTestFinished(async () => void (await plainGit(folder, "config", "--global", "--unset", key)));
  }
  await plainGit(folder, "init", "--quiet", "library");
  const change = "echo 'console.log(1)' >> a.js; echo 'debugger' > b.js; echo x > library/c.js";
  gateway.answer({ toolCalls: [{ name: "run_commands", input: { commands: [change] } }] }, { text: "Done." });
  const threadId = await engine.startThread(request({ projectPath: folder, mode: "debug" }));
  const thread = await seen(threadId, (state) => !state.running && linesOf(state).length === 5);
  // Sorting makes the test independent of the order in which the two notices arrive.
  expect(linesOf(thread).slice(3).sort()).toEqual([
    expect.stringContaining("left in the diff (a.js:2 (console.log(1)), b.js:1 (debugger))."),
    "notice Undo does not reach what this step changed in Git repositories inside the project: library.",
  ]);
});

/**
 * With several files grep prints "a.ts:1:bad", and sed turns the second colon into ":1: error: ",
 * giving "a.ts:1:1: error: bad". The last part makes the command fail as long as any file contains
 * the word.
 */
const checker = "grep -n bad *.ts | sed 's/:/:1: error: /2' ; ! grep -q bad *.ts";

test("errors in changed files go back to the agent, for as many rounds as the project wants", async () => {
  const write = (path: string, text: string) => ({
    toolCalls: [{ name: "editor", input: { path, new_text: text, overwrite: true } }],
  });
  const { engine, settings, project, request, seen } = await openTestEngine({
    replies: [
      ...[write("a.ts", "bad\n"), { text: "One." }],
      // The fix leaves the file with the error alone.
      ...[write("b.ts", "fine\n"), { text: "Two." }, { text: "No idea." }],
    ],
  });
  // The checker reports this file too, but the agent never touched it, so each round still counts
  // 1 error.
  await writeFile(join(project, "other.ts"), "bad but old\n");
  await settings.addProject(project);
  await settings.setProjectLintLoop(project, {
    enabled: true,
    commands: [checker],
    maxRounds: 3,
    timeoutSec: 10,
  });
  const threadId = await engine.startThread(request({ mode: "edits" }));
  // The number of items is awaited as well, so that a moment without a running task early in the
  // loop cannot end the wait.
  const thread = await seen(threadId, ({ running, items }) => !running && items.length > 10);
  const lines = linesOf(thread);
  // The request itself and one message for each of the two rounds. The answer to the second
  // changes no files, so the loop ends before round 3.
  expect(lines.filter((line) => line.startsWith("user"))).toHaveLength(3);
  expect(lines.filter((line) => line.startsWith("notice"))).toEqual([
    expect.stringContaining("Check round 1/3: 1 build/lint error"),
    expect.stringContaining("Check round 2/3: 1 build/lint error"),
    expect.stringMatching(/changed no files. 1 error .*\n- a\.ts:1/),
  ]);
});
