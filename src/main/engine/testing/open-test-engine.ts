/*
 * Builds a complete engine for tests on temporary folders and a local gateway, with harmless
 * defaults for what the desktop would provide. Updates from the engine are collected in a list,
 * and each one wakes the waiters in seen, which look up the thread's newest state there. Notices
 * and run outcomes are collected as well, so that a test can check them afterwards. Passing the
 * userData and gateway of an earlier engine imitates a restart.
 */
import { mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished, vi } from "vitest";
import { Gateway } from "../../../../tools/gateway/gateway.ts";
import type { Reply } from "../../../../tools/gateway/reply.ts";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import { Emitter } from "../../../shared/emitter.ts";
import type { StartThreadRequest } from "../../../shared/threads/requests.ts";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { openTestStore } from "../../core/store/testing/open-test-store.ts";
import type { SystemNotice } from "../../core/system/notices.ts";
import { SshRemote } from "../../workspace/ssh/ssh-remote.ts";
import { createEngine, type EngineOptions, type EngineOverrides } from "../engine.ts";
import type { ApprovalGate } from "../engine-parts.ts";
import { InstructionLibrary } from "../instructions/instruction-library.ts";
import { createInstructions } from "../instructions/instructions.ts";
import type { ConfirmRepoRules } from "../instructions/repository-rules.ts";
import type { RunOutcome } from "../runs/run-outcome.ts";
import { ThreadRecords } from "../threads/thread-records.ts";

/**
 * Options of the engine itself can be given too and replace the defaults below.
 */
export interface TestEngineOptions extends Partial<EngineOptions> {
  readonly overrides?: EngineOverrides;
  /** The real guard judges the tool calls, and the test answers what it asks. */
  readonly isGuarded?: boolean;
  /** The data folder of an earlier engine, as after a restart. */
  readonly userData?: string;
  /** Of an earlier engine that is still open. */
  readonly gateway?: Gateway;
  readonly replies?: readonly Reply[];
  readonly onUpdate?: (message: UpdateMessage) => void;
  readonly confirmRepoRules?: ConfirmRepoRules;
}

/**
 * Stands in for the approval gate unless isGuarded is set, so that tool calls run without a
 * question.
 */
const approveEverything: ApprovalGate = {
  requestApproval: async () => ({ approved: true }),
  declineApprovals() {},
  recheckThread: async () => 0,
};

/** An engine with a gateway, a project and a data folder of its own, which approves every tool call. */
export async function openTestEngine(given: TestEngineOptions = {}) {
  // The fields named here serve the setup only and are kept out of the options that are spread
  // into the engine.
  const { userData, replies = [], overrides, isGuarded, ...options } = given;
  const gateway = options.gateway ?? (await Gateway.open());
  // Replies are handed to the gateway before the engine exists; a shared gateway gets them in
  // addition to its earlier ones.
  gateway.answer(...replies);
  const settings = await openTestStore({ userData });
  await settings.setConnection(gateway.url, gateway.key);
  // The project is new even when userData is reused, so older threads still point to the folder of
  // their own engine.
  const project = await mkdtemp(join(tmpdir(), "project-"));
  await writeFile(join(project, "a.txt"), "one\n");

  // An empty home keeps the instruction files of whoever runs the tests out of the library.
  const home = await mkdtemp(join(tmpdir(), "home-"));
  const library = new InstructionLibrary(settings, home);
  const { confirmRepoRules = async () => false } = given;

  const updates: UpdateMessage[] = [];
  const notices: SystemNotice[] = [];
  const outcomes: RunOutcome[] = [];
  const pushes = new Emitter();
  // The update has to be in the list before the waiters wake, or they would look, find nothing new
  // and sleep again.
  const emit = (message: UpdateMessage) => {
    updates.push(message);
    given.onUpdate?.(message);
    pushes.emit();
  };
  // Later spreads win: given options replace the defaults, and given overrides replace even the
  // gate that approves everything.
  const engine = createEngine(
    {
      settings,
      threads: new ThreadRecords(settings, emit),
      emit,
      notify: (notice) => notices.push(notice),
      trash: async () => {},
      ssh: new SshRemote(settings.sshDir),
      // With no models known, costs come out as null; tests about money pass their own list.
      models: () => [],
      refreshModels: async () => {},
      findAllowanceProblem: async () => null,
      onRunEnd: (outcome) => outcomes.push(outcome),
      toolSources: [],
      mcpOriginOf: () => undefined,
      computer: {
        introduction: async () => [],
        stepBegan() {},
        stepEnded: () => undefined,
        runEnded() {},
        stepApproved() {},
      },
      browser: { introduction: () => [], beginHandOver() {}, endHandOver() {}, pageAddress: () => undefined },
      instructions: createInstructions({ settings, library, confirmRepoRules }),
      agentPrograms: { launchSpec: async () => undefined },
      ...options,
    },
    { ...(!isGuarded && { approvals: approveEverything }), ...overrides },
  );
  // The engine goes first, so that its agents are not left talking to a closed gateway.
  onTestFinished(async () => {
    await engine.dispose();
    await gateway.close();
  });

  const request = (fields: Partial<StartThreadRequest> = {}): StartThreadRequest => ({
    projectPath: project,
    prompt: "Do it",
    modelId: "gpt-6-luna",
    mode: "ask",
    effort: "auto",
    budgetUsd: null,
    ...fields,
  });

  /** Waits until the thread, as windows see it, matches. */
  async function seen(threadId: string, matches: (state: ThreadState) => boolean): Promise<ThreadState> {
    for (;;) {
      // Subscribes before looking at the updates, so that none can slip in between the look and
      // the wait. The subscription ends itself at the first push.
      const next = new Promise<void>((resolve) => {
        const stop = pushes.subscribe(() => {
          stop();
          resolve();
        });
      });
      // Only the newest state counts. One that matched for a moment and was followed by another
      // before this look is missed.
      const last = updates.findLast(
        (update) => update.type === "thread" && update.state.summary.id === threadId,
      );
      if (last?.type === "thread" && matches(last.state)) return last.state;
      await next;
    }
  }

  return {
    engine,
    gateway,
    settings,
    project,
    home,
    updates,
    notices,
    outcomes,
    request,
    seen,
    // Returns at once if the newest state is already at rest.
    idle: (threadId: string) => seen(threadId, ({ running }) => !running),
    /** The first request that waits for the person, as soon as there is one. */
    asked: () => vi.waitUntil(() => engine.approvals.list()[0], { timeout: 30_000 }),
    send: (threadId: string, prompt: string, fields = {}) =>
      engine.sendMessage({ threadId, prompt, mode: "ask", ...fields }),
  };
}

/** Such as "user Do it". Texts of notices and messages, names of tools with their status. */
export const linesOf = ({ items }: ThreadState): readonly string[] =>
  items.map((item) => {
    // A finished command reads "tool run_commands done". Other items give their kind and text, or
    // their command if they have no text.
    if (item.kind === "tool") return `tool ${item.toolName} ${item.status}`;
    return `${item.kind} ${"text" in item ? item.text : item.command}`;
  });
