import { isRecord } from "../../../shared/is-record.ts";
import type { EffortLevel } from "../../../shared/settings/preferences.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";

/** A call of one of these tools makes a turn a computer-use turn. */
const computerTurnTools: ReadonlySet<unknown> = new Set([
  toolNames.computerApps,
  toolNames.computerState,
  toolNames.computerAct,
  toolNames.computerScript,
  toolNames.openOnComputer,
  toolNames.computerScreenshot,
  toolNames.computerAction,
]);

const highEfforts: ReadonlySet<unknown> = new Set(["medium", "high", "xhigh"]);

export interface RequestShape {
  /** For turns in which the agent uses the computer. */
  readonly computerModel?: { readonly model: string; readonly effort?: EffortLevel };
  /** The faster model of the same family, for the step after a successful one. */
  fastModel?(modelId: string): string | undefined;
}

interface ChatMessage {
  readonly role?: unknown;
  readonly content?: unknown;
  readonly tool_calls?: readonly { readonly id?: unknown; readonly function?: { readonly name?: unknown } }[];
  readonly tool_call_id?: unknown;
}

type ChatBody = Readonly<Record<string, unknown>>;

/** Returns the request to send; the same object if nothing changes. */
export function shapeRequest(body: ChatBody, { computerModel, fastModel }: RequestShape): ChatBody {
  const messages = (Array.isArray(body.messages) ? body.messages : []) as readonly ChatMessage[];
  let shaped = body;
  if (computerModel && inComputerTurn(messages)) {
    shaped = { ...shaped, model: computerModel.model };
    if (computerModel.effort) shaped = withEffort(shaped, computerModel.effort);
  }
  if (!isRoutineComputerFollowUp(messages)) return shaped;
  if (highEfforts.has(effortOf(shaped))) shaped = withEffort(shaped, "low");
  const faster = typeof shaped.model === "string" ? fastModel?.(shaped.model) : undefined;
  return faster ? { ...shaped, model: faster } : shaped;
}

const effortOf = ({ reasoning, reasoning_effort }: ChatBody) =>
  isRecord(reasoning) ? reasoning.effort : reasoning_effort;

const withEffort = (body: ChatBody, effort: string): ChatBody =>
  isRecord(body.reasoning)
    ? { ...body, reasoning: { ...body.reasoning, effort } }
    : { ...body, reasoning_effort: effort };

/** Whether the agent has used the computer since the person's last message. */
function inComputerTurn(messages: readonly ChatMessage[]): boolean {
  const last = messages.findLast((message) => message.role === "user" || callsComputer(message));
  return last !== undefined && callsComputer(last);
}

const callsComputer = (message: ChatMessage) =>
  message.tool_calls?.some((call) => computerTurnTools.has(call.function?.name)) ?? false;

/** Whether the request only follows up on computer steps that all succeeded. */
function isRoutineComputerFollowUp(messages: readonly ChatMessage[]): boolean {
  const steps = messages.slice(messages.findLastIndex((message) => message.role !== "tool") + 1);
  if (steps.length === 0) return false;
  const calls = messages.flatMap((message) => message.tool_calls ?? []);
  const names = new Map(calls.map((call) => [call.id, call.function?.name]));
  return steps.every(
    (step) => computerTurnTools.has(names.get(step.tool_call_id)) && !looksLikeToolFailure(step.content),
  );
}

function looksLikeToolFailure(content: unknown): boolean {
  const start = toolResultText(content).slice(0, 400);
  return (
    /^\s*\{?\s*("error"|error)\s*:/i.test(start) ||
    /The script failed|failed:|Could not read the window/i.test(start)
  );
}

function toolResultText(content: unknown): string {
  if (typeof content === "string") return content;
  if (!Array.isArray(content)) return "";
  return content.map((part) => (isRecord(part) && typeof part.text === "string" ? part.text : "")).join("\n");
}

const fastModels = [
  [/^gpt-[65]/, "gpt-6-luna"],
  [/^claude-/, "claude-haiku-5-5"],
  [/^gemini-/, "gemini-4-hydrogen"],
] as const;

/** The faster model of the same family, if the gateway has it and it is another one. */
export function fastModelFor(modelId: string, available: readonly string[]): string | undefined {
  const id = modelId.toLowerCase();
  const candidate = fastModels.find(([family]) => family.test(id))?.[1];
  return candidate && candidate !== id && available.includes(candidate) ? candidate : undefined;
}
