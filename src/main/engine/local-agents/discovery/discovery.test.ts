/*
 * Runs the discovery code against small shell scripts that stand in for the agents' programs, so
 * that a status is followed from a child process's output and exit code up to the list that
 * callers get. Two tests build AgentStatuses or ProgramSearch themselves, to control when a check
 * ends or what the environment holds. The others take connected objects from openLocalAgents,
 * whose first argument maps a program's name to its script.
 */
import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { quoteShellWord } from "../../../../shared/threads/command-lines.ts";
import { probeAgent } from "../protocol/probe-agent.ts";
import { scriptedAgent } from "../testing/open-agent-engine.ts";
import { openLocalAgents, writeProgram } from "../testing/open-local-agents.ts";
import { AgentStatuses } from "./agent-statuses.ts";
import type { ProgramStatus } from "./check-agent.ts";
import { codexProgramIn, platformKey } from "./codex-releases.ts";
import { ProgramSearch } from "./program-search.ts";

/**
 * Answers "--version" and exits; with other arguments the test fails and the script goes on to
 * `status`. The version stands between other words, so it has to be picked out of the line.
 */
const program = (status: string) => `[ "$1" = --version ] && echo "tool 1.2.3-beta (x)" && exit; ${status}`;
/**
 * The warning on standard error and the exit code 1 must not matter: only the JSON on standard
 * output counts. It sits in single quotes, so it must contain none.
 */
const claudeSays = (json: object) => `echo warning >&2; echo '${JSON.stringify(json)}'; exit 1`;

// The last two columns are state and auth, without and with a stored key. A key replaces Claude's
// subscription but not Codex's own sign-in, and it can't mend a program that dies from a signal.
test.each([
  ["claude", claudeSays({ loggedIn: true, authMethod: "claude.ai" }), "ready subscription", "ready apiKey"],
  ["claude", claudeSays({ loggedIn: true, authMethod: "Console" }), "ready apiKey", "ready apiKey"],
  ["claude", claudeSays({ loggedIn: false }), "signedOut null", "ready apiKey"],
  ["claude", "echo Usage", "unknown null", "ready apiKey"],
  ["claude", "kill -KILL $$", "error null", "error null"],
  ["codex", "echo Logged in using ChatGPT >&2", "ready subscription", "ready subscription"],
  ["codex", "echo NOT LOGGED IN", "signedOut null", "ready apiKey"],
  ["codex", "exit 1", "signedOut null", "ready apiKey"],
  ["gemini", "exit 1", "unknown null", "ready apiKey"],
] as const)("%s with `%s` is %s, and with a stored key %s", async (agent, script, alone, withKey) => {
  const { statuses, settings } = await openLocalAgents({ [agent]: program(script) });
  const check = async () => {
    const status = (await statuses.check()).find(({ id }) => id === agent);
    return `${status?.version} ${status?.state} ${status?.auth}`;
  };
  expect(await check()).toBe(`1.2.3-beta ${alone}`);
  // The check after this isn't forced, yet the new key has to show in it.
  await settings.setLocalAgentKey(agent, "made-up-key-0123456789");
  expect(await check()).toBe(`1.2.3-beta ${withKey}`);
});

test("checks are shared and cached, until a forced one searches again and tells the windows", async () => {
  // Each start of this codex adds a line to "runs", so the file counts processes. It prints no
  // version and exits with 1, which reads as signed out.
  const { statuses, home, bin, updates } = await openLocalAgents({
    codex: `echo x >> "$HOME/runs"; exit 1`,
    npm: "",
  });
  // Both calls start before either has ended, so they have to share one check.
  const [first] = await Promise.all([statuses.check(), statuses.check()]);
  expect(first.map(({ state, canInstall }) => `${state} ${canInstall}`)).toEqual([
    "missing true",
    "signedOut undefined",
    "missing true",
  ]);
  // Gemini appears only after the first search, whose cached "not found" must still hold for the
  // unforced check. The two lines in "runs" are thus the version and the sign-in question of a
  // single check.
  await writeProgram(join(bin, "gemini"), "");
  await statuses.check();
  expect([await readFile(join(home, "runs"), "utf8"), statuses.models(), updates]).toEqual([
    "x\nx\n",
    [],
    [],
  ]);
  // The forced check finds Gemini. The list must match in length too, so the signed-out Codex
  // offers no model, and the windows are told once.
  await statuses.check(true);
  expect(statuses.models()).toMatchObject([{ id: "local:gemini", name: "Gemini CLI", local: true }]);
  expect(updates).toEqual([{ type: "command", name: "models-changed" }]);
});

test("a slow check hides neither a key nor a sign-in that came after it began", async () => {
  let release = () => {};
  const slow = new Promise<void>((resolve) => (release = resolve));
  const keys = new Set<string>();
  const statuses = new AgentStatuses({
    async check(id, isFresh): Promise<ProgramStatus> {
      // Unforced checks wait for `release` and then report an outdated "signedOut"; fresh ones
      // answer "ready" at once.
      if (!isFresh) await slow;
      return {
        id,
        path: id,
        checkedAt: 0,
        version: null,
        auth: null,
        state: isFresh ? "ready" : "signedOut",
      };
    },
    hasKey: (id) => keys.has(id),
    onModelsChange() {},
  });
  const checking = statuses.check();
  keys.add("claude");
  statuses.keySaved();
  await statuses.refresh("codex");
  release();
  await checking;
  // Claude is ready through its key and Codex through the later refresh, although the older check
  // ended last and called both signed out. Gemini had neither, so the old answer stands.
  expect((await statuses.check()).map(({ state }) => state)).toEqual(["ready", "ready", "signedOut"]);
});

test("the gateway's models don't wait for an agent that hangs", async () => {
  const { models, settings, statuses } = await openLocalAgents({ gemini: "sleep 600" });
  await settings.setConnection("https://gateway.example", "key");
  const onChecked = vi.fn();
  // Deliberately not awaited: the check has to be still pending when the models arrive. The last
  // assertion proves that it was, and that models() didn't simply sit it out.
  void statuses.check().then(onChecked);
  expect(await models()).toEqual([]);
  expect(onChecked).not.toHaveBeenCalled();
});

test("a program that only the login shell knows is found", async () => {
  const home = await mkdtemp(join(tmpdir(), "home-"));
  const path = join(home, "versions/made-up-agent");
  await writeProgram(path, "");
  // The greeting reaches standard output before the path does, so the search has to take the last
  // line.
  await writeFile(join(home, ".bash_profile"), 'echo Welcome; PATH="$HOME/versions:$PATH"');
  const search = new ProgramSearch({
    env: { HOME: home },
    platform: "linux",
    folders: [],
    loginShell: "/bin/bash",
  });
  expect([await search.find("made-up-agent"), await search.find("another-made-up-agent")]).toEqual([
    path,
    null,
  ]);
});

// The person's own Codex wins a tie: 0.172.0 equals the application's version and runs, while
// 0.171.9 is older and gives way to the copy.
test.each([
  ["0.171.9", "copy"],
  ["0.172.0", "own"],
])("beside the application's Codex 0.172.0 and the person's %s, the %s one runs", async (version, chosen) => {
  const { programs, home, bin } = await openLocalAgents({ codex: `echo codex-cli ${version}` });
  const packages = join(home, "adapters/node_modules");
  const copy = codexProgramIn(join(packages, `@openai/codex-${platformKey}`));
  await writeProgram(copy, "");
  const manifests = {
    "@openai/codex": { version: "0.172.0" },
    "@agentclientprotocol/codex-acp": { bin: "a.js" },
  };
  // writeFile creates no folders, so the program that goes into the package's folder is written
  // first.
  for (const [name, manifest] of Object.entries(manifests)) {
    await writeProgram(join(packages, name, "a.js"), "");
    await writeFile(join(packages, name, "package.json"), JSON.stringify(manifest));
  }
  expect((await programs.launchSpec("codex"))?.env.CODEX_PATH).toBe(
    chosen === "own" ? join(bin, "codex") : copy,
  );
});

test.each([
  ["claude", {}, undefined, "missing"],
  ["codex", {}, undefined, "The adapter @agentclientprotocol/codex-acp is missing from this installation."],
  ["gemini", { exitAt: "initialize" }, undefined, "second\nthird"],
  ["gemini", { silentAt: ["initialize"] }, 50, "timeout"],
] as const)("a test of %s with %j says why it failed", async (agent, script, timeoutMs, error) => {
  const run = [process.execPath, scriptedAgent].map(quoteShellWord).join(" ");
  // `exec` replaces the shell with the scripted agent, so a signal to the started process reaches
  // the agent itself.
  const gemini = `LOG=/dev/null SCRIPT='${JSON.stringify(script)}' exec ${run}`;
  const { programs } = await openLocalAgents({ gemini, codex: "" });
  expect(await probeAgent(programs, agent, new AbortController().signal, timeoutMs)).toEqual({
    ok: false,
    error,
  });
});
