/*
 * Carries out the tool calls of a model's answer and appends their results to the conversation.
 * Calls are grouped first, and a group has to end before the next one starts. A call emits its
 * start, passes lookup, approval and the hooks around execution, emits its end, and then waits for
 * the call before it, so that results keep the order of the calls. A tool's failure becomes a
 * result that the model reads, whereas an abort rejects and stops the remaining groups.
 */
import { errorMessage } from "../shared/errors.ts";
import type { ToolCall, ToolResult } from "./agent.ts";
import { callHook } from "./call-hook.ts";
import { type ToolResultBlock, toolResult } from "./history.ts";
import type { WantedCall } from "./model-requests.ts";
import type { AgentTool, ToolOutput } from "./tool.ts";
import type { Turn } from "./turn.ts";
import { untilAborted } from "./until-aborted.ts";

/**
 * How long a tool may take to end after an abort. A tool that ignores its signal is not awaited any longer.
 */
const graceMs = 600;

/** Runs the calls of one answer in order; adjacent calls that allow it run in parallel. */
export async function runToolCalls(turn: Turn, calls: readonly WantedCall[]): Promise<void> {
  for (const group of groupCalls(turn, calls)) {
    let earlier: Promise<void> = Promise.resolve();
    const ends = group.map((call) => {
      earlier = runToolCall(turn, call, earlier);
      return earlier;
    });
    // Waits for the whole group before throwing the first rejection in call order; with
    // Promise.all, other calls could still be appending results after this function had rejected.
    for (const end of await Promise.allSettled(ends)) if (end.status === "rejected") throw end.reason;
  }
}

function groupCalls(turn: Turn, calls: readonly WantedCall[]): WantedCall[][] {
  const groups: WantedCall[][] = [];
  let isGroupParallel = false;
  for (const call of calls) {
    // An unknown tool counts as not parallel. Calls marked parallel, parallel, unmarked, parallel
    // give groups of 2, 1 and 1.
    const isParallel = findTool(turn, call)?.executionMode === "parallel";
    if (isParallel && isGroupParallel) groups.at(-1)?.push(call);
    else groups.push([call]);
    isGroupParallel = isParallel;
  }
  return groups;
}

async function runToolCall(turn: Turn, call: WantedCall, earlier: Promise<void>): Promise<void> {
  const { toolCallId, toolName, input } = call;
  turn.emit({ type: "content_start", contentType: "tool", toolCallId, toolName, input });
  // The model's text is split off here: the event carries output or error and the duration, the
  // conversation gets the content.
  const { content, ...shown } = await carryOut(turn, call);
  turn.emit({ type: "content_end", contentType: "tool", toolCallId, ...shown });
  // Some providers match results to calls by their order.
  await Promise.allSettled([earlier]);
  // An earlier call that was rejected does not keep this result from being appended, because
  // allSettled only waits.
  await turn.conversation.append(toolResult(toolCallId, content, shown.error !== undefined));
}

interface CallEnd {
  /** What the model reads. */
  readonly content: ToolResultBlock["content"];
  /**
   * Either this or the error is set, never both; the presence of an error marks the result as
   * failed.
   */
  readonly output?: ToolOutput;
  readonly error?: string;
  readonly durationMs: number;
}

async function carryOut(turn: Turn, call: WantedCall): Promise<CallEnd> {
  const { toolCallId, toolName, input } = call;
  const { sessionId, signal } = turn;
  const { hooks } = turn.agent;
  const tool = findTool(turn, call);
  if (!tool) return invalidCall(`There is no tool named "${toolName}".`);
  if (call.problem) return invalidCall(call.problem);
  signal.throwIfAborted();
  const question = { sessionId, toolCallId, toolName, input, signal };
  const approval = await untilAborted(signal, turn.requestToolApproval(question));
  // A refusal sets an error too, but its content lacks the "Error: " prefix that a tool's own
  // failure gets.
  if (!approval.approved) return notCarriedOut(approval.reason ?? "This call was refused.");

  await callHook(turn, () => hooks?.beforeTool?.(call));
  // The run may have been stopped while the hook was working; the tool must not start then.
  signal.throwIfAborted();
  const startedAt = performance.now();
  const result = await execute(turn, tool, call);
  const durationMs = Math.round(performance.now() - startedAt);
  const change = await callHook(turn, () => hooks?.afterTool?.(call, result));
  // A hook can replace the output of a failed call as well, but the call still counts as failed.
  const output = change?.output ?? result.output;
  const content = withContext(
    result.isError ? `Error: ${textOf(output)}` : readable(output),
    change?.context,
  );
  return result.isError ? { content, error: textOf(output), durationMs } : { content, output, durationMs };
}

const notCarriedOut = (reason: string): CallEnd => ({ content: reason, error: reason, durationMs: 0 });
/** Marked like a tool's own failure, which is how a failed step is told from a routine one. */
const invalidCall = (problem: string): CallEnd => ({
  ...notCarriedOut(problem),
  content: `Error: ${problem}`,
});

async function execute(turn: Turn, tool: AgentTool, call: ToolCall): Promise<ToolResult> {
  const { signal, sessionId, agentId } = turn;
  const context = { sessionId, agentId, signal, toolCallId: call.toolCallId };
  try {
    // The await has to stand inside the try, or a rejection of the tool would pass by the catch.
    return { output: await untilAborted(signal, tool.execute(call.input, context), graceMs), isError: false };
  } catch (error) {
    // After an abort, the abort's reason is thrown, so the tool's interruption is not recorded as
    // its failure.
    signal.throwIfAborted();
    return { output: errorMessage(error), isError: true };
  }
}

/** Plain text wherever there are no pictures: not every provider takes lists, and summaries read only text. */
function readable(output: ToolOutput): ToolResultBlock["content"] {
  if (typeof output !== "string" && output.some((block) => block.type === "image")) return output;
  // Empty text is replaced, so that the model can tell silence from a missing result.
  return textOf(output) || "(no output)";
}

function textOf(output: ToolOutput): string {
  if (typeof output === "string") return output;
  // A picture leaves an empty line here, so a failed output that a hook replaced with pictures
  // loses them.
  return output.map((block) => (block.type === "text" ? block.text : "")).join("\n");
}

function withContext(content: ToolResultBlock["content"], context?: string): ToolResultBlock["content"] {
  if (!context) return content;
  return typeof content === "string"
    ? `${content}\n\n${context}`
    : [...content, { type: "text", text: context }];
}

const findTool = (turn: Turn, call: ToolCall) => turn.agent.tools.find((tool) => tool.name === call.toolName);
