/*
 * Lets a model hand a subtask to a second agent and get that agent's final text back as the tool's
 * result. `execute` checks the task, the limits and that the thread still has a run; `delegate`
 * then runs the sub-agent and records its end. The abort controllers in `run.subagents` are shared
 * with `stopSubagent`, which stops a single sub-agent through them. A stop is returned to the
 * parent as text, whereas other failures are recorded and thrown.
 */
import { randomUUID } from "node:crypto";
import { z } from "zod";
import { runSubagent, type SubagentResult } from "../../../agent/subagent.ts";
import type { AgentTool, ToolContext } from "../../../agent/tool.ts";
import { createBuiltInTools } from "../../../agent/tools/built-in-tools.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { AgentSession } from "../agent-session.ts";
import { digestOlder, digestRefused } from "../compaction/shorten-history.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import type { Run } from "../run.ts";
import { agentHooks } from "../sessions/agent-hooks.ts";
import { modelConnection } from "../sessions/model-connection.ts";
import { assertMayDelegate } from "./assert-may-delegate.ts";
import { addSubagent, endSubagent, followSubagent } from "./subagent-records.ts";

const input = z.object({
  systemPrompt: z.string().describe("Focused instructions defining the sub-agent's role and scope."),
  task: z.string().describe("Concrete task description and expected output for the sub-agent."),
});

/**
 * The tool with which an agent starts sub-agents in parallel. They have no more permissions than their
 * parent.
 */
export const spawnAgentTool = (
  context: EngineContext,
  thread: LiveThread,
  session: AgentSession,
): AgentTool =>
  defineTool({
    name: toolNames.spawnAgent,
    description:
      "Delegate a focused subtask or parallel codebase investigation to a sub-agent. The sub-agent works in the " +
      "same workspace and permission mode, runs until it finishes, and returns its findings.",
    executionMode: "parallel",
    input,
    // Missing fields and values that are not text become empty strings. A task of blanks alone
    // thus becomes "" and is refused in `execute`, while an empty system prompt is allowed.
    normalize: (given) => {
      const { systemPrompt, task } = isRecord(given) ? given : {};
      return { systemPrompt: trimmed(systemPrompt), task: trimmed(task) };
    },
    async execute(assignment, call) {
      if (!assignment.task) throw new Error(translate("core.subagents.emptyTask"));
      await assertMayDelegate(context, thread);
      // The call may have been aborted while the limits were being checked.
      call.signal.throwIfAborted();
      // Read only after the await, because the run may have ended in the meantime. There is then
      // nothing to attach a sub-agent to, and the model is told that it was stopped.
      const { run } = thread;
      return run ? delegate(context, { thread, run, session }, assignment, call) : stoppedText();
    },
  });

const trimmed = (value: unknown) => (typeof value === "string" ? value.trim() : "");

interface Employer {
  readonly thread: LiveThread;
  readonly run: Run;
  readonly session: AgentSession;
}

interface Assignment {
  readonly systemPrompt: string;
  readonly task: string;
}

async function delegate(
  context: EngineContext,
  { thread, run, session }: Employer,
  { systemPrompt, task }: Assignment,
  call: ToolContext,
): Promise<string> {
  const { mode, summary } = thread;
  const id = randomUUID();
  const controller = new AbortController();
  // The sub-agent's own controller stops it without touching its siblings, and the call's signal
  // still stops it together with the call.
  const signal = AbortSignal.any([call.signal, controller.signal]);
  const connection = modelConnection(context, thread);
  // In plan mode, the tools that run commands and edit files are switched off.
  const changesFiles = mode !== "plan";
  // Registered before the run begins, so that `stopSubagent` can find it from the start. The
  // `finally` block below removes it.
  run.subagents.set(id, controller);
  addSubagent(thread, id, task);
  const events = followSubagent(context, thread, id);
  try {
    const result = await runSubagent({
      task,
      systemPrompt: systemPromptFor(systemPrompt, mode === "plan"),
      connection,
      tools: createBuiltInTools({
        cwd: summary.cwd,
        // Processes that its commands leave running stay available to the parent.
        session,
        switches: { run_commands: changesFiles, editor: changesFiles, apply_patch: false, skills: false },
      }),
      // It tracks its own sent rules, separately from its parent.
      hooks: agentHooks(context, thread, new AgentSession(connection)),
      // Without compaction it would lose all its findings when they exceed the model's context.
      compact: ({ mode, budget, messages: [first, ...work] }) => {
        // This `mode` is the compaction's and hides the thread's `mode` from outside. The first
        // message stays as it is and only the later ones are shortened; `budget` matters only
        // outside "auto". Without any message, the result is undefined.
        const shorter = mode === "auto" ? digestOlder(work) : digestRefused(work, budget);
        return first && { messages: [first, ...shorter] };
      },
      sessionId: call.sessionId,
      agentId: id,
      signal,
      requestToolApproval: async (question) => context.approvals.requestApproval(question),
      onEvent: events.show,
    });
    // An aborted run may also return normally, so both signs are checked. Whatever text it has by
    // then is kept in the record and passed to the parent.
    const isStopped = signal.aborted || result.finishReason === "aborted";
    endSubagent(thread, id, { status: isStopped ? "stopped" : "done", result: result.text });
    // A sub-agent that finished without text still gives the parent a sentence, not an empty
    // result.
    return isStopped ? stoppedText(result) : result.text || translate("core.subagents.completedEmpty");
  } catch (error) {
    // A stop can surface as an exception as well. The signal, not the kind of error, decides
    // whether it counts as one; no partial text is at hand here.
    if (signal.aborted) {
      endSubagent(thread, id, { status: "stopped" });
      return stoppedText();
    }
    endSubagent(thread, id, {
      status: "error",
      error: errorMessage(error),
    });
    // Thrown on after it was recorded, so that the tool call fails for the parent too.
    throw error;
  } finally {
    // From here on, `stopSubagent` returns false for this id.
    run.subagents.delete(id);
    events.close();
  }
}

/**
 * When planning, the fixed sentence precedes the given instructions, even empty ones. Otherwise
 * the default applies only if no instructions were given.
 */
function systemPromptFor(systemPrompt: string, isPlanning: boolean): string {
  return isPlanning
    ? `Plan modundasın (yalnızca okuma ve analiz).\n\n${systemPrompt}`
    : systemPrompt || "Odaklı bir yardımcı kodlama ajanısın.";
}

const stoppedText = ({ text }: Pick<SubagentResult, "text"> = { text: "" }): string =>
  text
    ? translate("core.subagents.stoppedPartial", { output: text })
    : translate("core.subagents.stoppedByUser");

/** Returns false if the thread has no such running sub-agent. */
export function stopSubagent(
  { threads }: Pick<EngineContext, "threads">,
  threadId: string,
  subagentId: string,
): boolean {
  const controller = threads.find(threadId)?.run?.subagents.get(subagentId);
  // This only signals. `delegate` notices the abort, records the end and removes the entry, so a
  // second call before that still returns true.
  controller?.abort(new DOMException(translate("core.subagents.stoppedByUser"), "AbortError"));
  return controller !== undefined;
}
