/*
 * Checks how a local agent's tool call is judged, shown to the person and answered. The two tables
 * hand made-up calls straight to judgeAgentCall and previewCall, with no agent involved. The last
 * two tests open an engine with a scripted agent and follow a request from its question to the
 * option it gets back, through to the audit log and a change of mode in mid-turn.
 */
import { mkdtemp, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { AgentMode } from "../../../../shared/settings/preferences.ts";
import { guardsFromTexts } from "../../../workspace/guard/checks/rule-guards.ts";
import { openAgentEngine, steps } from "../testing/open-agent-engine.ts";
import { type AgentCall, previewCall } from "./agent-call.ts";
import { judgeAgentCall } from "./judge-agent-call.ts";

/**
 * Fills in the fields that a call must have, so that a row names just what its case is about. The
 * row's fields are spread last and win over these defaults.
 */
const callOf = (fields: Partial<AgentCall>): AgentCall => ({
  itemId: "call",
  locations: [],
  diffs: [],
  ...fields,
});
const edit = { kind: "edit", locations: ["a.txt"] } as const;
/**
 * The kind stays "edit", so the mark in the diff's _meta and the emptied text are all that tell it
 * from an ordinary edit.
 */
const deletion = {
  ...edit,
  diffs: [{ path: "a.txt", oldText: "one", newText: "", _meta: { kind: "delete" } }],
};

// Columns: the case, the mode, the call's fields, the start of the expected verdict and, in two
// rows, the text of a rule.
test.each<[string, AgentMode, Partial<AgentCall>, string, string?]>([
  ["an edit in the project", "edits", edit, "allow"],
  ["an edit", "ask", edit, "ask"],
  ["an edit outside the project", "auto", { kind: "edit", rawInput: { file_path: "/srv/a" } }, "ask"],
  [
    "a path that goes on after a line break",
    "auto",
    { ...edit, locations: ["a\n/../../../../srv/a"] },
    "ask",
  ],
  ["an edit without a path", "plan", { kind: "edit" }, "deny Refused: this mode makes no changes"],
  ["a read without a path", "plan", { kind: "read" }, "allow"],
  ["a read of a private file", "full", { kind: "read", locations: [".env"] }, "deny"],
  ["a fetch", "question", { kind: "fetch", rawInput: { url: "https://good.example" } }, "allow"],
  [
    "a fetch from a blocked site",
    "full",
    { kind: "fetch", rawInput: { url: "https://bad.example" } },
    "deny",
  ],
  ["an unknown kind", "auto", { kind: "other" }, "ask"],
  ["a blocked command", "full", { kind: "execute", rawInput: { command: "npm publish" } }, "deny"],
  ["a blocked command in the title", "full", { kind: "execute", title: "npm publish" }, "deny"],
  [
    "a blocked command as a list",
    "full",
    { kind: "execute", rawInput: { command: ["npm", "publish"] } },
    "deny",
  ],
  ["a harmless command", "full", { kind: "execute", title: "npm test" }, "allow"],
  ["a deleting command in the title", "full", { kind: "execute", title: "rm a.txt" }, "critical"],
  ["a deletion that is asked as an edit", "full", deletion, "critical"],
  ["a forbidden deletion", "full", deletion, "deny Refused by your own rule", "Never delete files."],
  [
    "a push that needs a question",
    "full",
    { kind: "execute", title: "git push" },
    "ask",
    "Ask before you push.",
  ],
])("%s in the mode %s", async (_, mode, fields, expected, rule = "") => {
  // Each case gets a new, empty folder as its project, so a.txt lies inside it and /srv/a does
  // not. No a.txt is ever created: the verdict has to come from the call's own fields.
  const { action, critical, reason } = await judgeAgentCall(mode, callOf(fields), {
    cwd: await mkdtemp(join(tmpdir(), "project-")),
    blockList: ["npm publish"],
    blockedSites: ["bad.example"],
    orvaneIgnorePatterns: [".env"],
    guards: guardsFromTexts([{ source: "Rule", text: rule }]),
  });
  // A critical call is written as "critical" whatever its action. The pattern is anchored at the
  // start alone, so "deny" accepts any reason, while "deny Refused by your own rule" also pins
  // down which check refused.
  expect(`${critical ? "critical" : action} ${reason}`).toMatch(new RegExp(`^${expected}`));
});

test.each<[Partial<AgentCall>, unknown]>([
  [
    { kind: "execute", rawInput: { command: "rm *", cwd: "/my files" } },
    { commands: ["cd '/my files' && rm *"] },
  ],
  [
    { ...edit, diffs: [{ path: "a.txt", oldText: "1\n2\n3\n4\n5\n6\n", newText: "1\n2\n3\n4\nfive\n6\n" }] },
    "*** Update File: a.txt\n@@\n 2\n 3\n 4\n-5\n+five\n 6",
  ],
])("the person is shown what a call will do", (fields, input) => {
  expect(previewCall(callOf(fields), "/project")?.input).toEqual(input);
});

test("a request is answered with the narrowest option that fits, and audited without its secrets", async () => {
  const { start, idle, received, settings } = await openAgentEngine();
  await settings.setPreferences({ auditLog: true, blockedCommands: ["npm publish"] });
  const run = (title: string, options?: string[]) => ({
    ask: { toolCallId: title, kind: "execute", title },
    options,
  });
  const list = [
    run("API_TOKEN=hunter2hunter2 make"),
    run("ls", ["allow_always"]),
    run("npm publish"),
    run("pwd", ["reject_once"]),
  ];
  await idle(await start(`Build\n${steps(...list)}`, { mode: "full" }));
  const outcomes = (await received()).flatMap(({ result }) => result?.outcome ?? []);
  // In order: the first command is allowed once; ls is allowed too, but was offered nothing
  // narrower than "always"; the blocked command is rejected; pwd is allowed but could only be
  // rejected, so its request is cancelled.
  expect(outcomes.map(({ optionId, outcome }) => optionId ?? outcome)).toEqual([
    "allow_once",
    "allow_always",
    "reject_once",
    "cancelled",
  ]);
  const readAudit = () => readFile(join(settings.userDataDir(), "audit.jsonl"), "utf8");
  // Waits for the refusal, which comes after the command with the token, so that the check below
  // doesn't pass on a log that is still empty.
  await expect.poll(readAudit).toContain('"decision":"denied"');
  expect(await readAudit()).not.toContain("hunter2");
});

test("a change to plan mode refuses what waits, and reaches the agent in the middle of its turn", async () => {
  const modes = { currentModeId: "default", availableModes: [{ id: "default" }, { id: "plan" }] };
  const { engine, start, asked, receivedOne } = await openAgentEngine({ session: { modes } });
  // After its question the agent waits for a cancel, which keeps the turn open while the mode
  // changes.
  const threadId = await start(steps({ ask: { toolCallId: "call", kind: "edit" } }, { waitFor: "cancel" }));
  await asked();
  expect(await engine.setThreadMode(threadId, "plan")).toBe(1);
  expect((await receivedOne(({ result }) => result)).result?.outcome.optionId).toBe("reject_once");
  // No second message is sent, so this request must come from the change of mode itself.
  expect((await receivedOne(({ method }) => method === "session/set_mode")).params).toMatchObject({
    modeId: "plan",
  });
});
