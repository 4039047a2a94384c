import type { BrowserBounds } from "../shared/system/browser.ts";
import { isLocalAgentId, type LocalAgentId } from "../shared/system/local-agents.ts";
import type { QueuedMessage } from "../shared/threads/queue.ts";
import { listOf, only, orElse, type Reader, record, text, WrongArgument } from "./arguments.ts";

export const finiteNumber = only((value): value is number => Number.isFinite(value));

/** A limit in USD for a new task; null means none. */
export const newBudget: Reader<number | null> = (value) => (isAmount(value) ? value : null);

/** For an existing task: null removes the limit, undefined keeps it. */
export const sentBudget: Reader<number | null | undefined> = (value) =>
  value === null || isAmount(value) ? value : undefined;

const isAmount = (value: unknown): value is number => Number.isFinite(value) && Number(value) > 0;

export const inlineImages = listOf(
  only((value): value is string => typeof value === "string" && value.startsWith("data:image/")),
  6,
);

const isQueuedMessage = (value: unknown): value is QueuedMessage => {
  const { id, prompt } = record({ id: orElse(text, undefined), prompt: orElse(text, undefined) })(value);
  return id !== undefined && prompt !== undefined;
};

export const queuedMessages: Reader<readonly QueuedMessage[]> = (value) => {
  if (!Array.isArray(value)) throw new WrongArgument();
  return listOf(only(isQueuedMessage), 25)(value);
};

export const textList = only(
  (value): value is readonly string[] =>
    Array.isArray(value) && value.every((entry) => typeof entry === "string"),
);

/** A pull request by its number or address. */
export const prTarget: Reader<number | string | undefined> = (value) =>
  typeof value === "number" || (typeof value === "string" && value.trim() !== "") ? value : undefined;

/** As typed in a field. A non-number is passed on to the connection's validation, which reports it. */
export const sshPort: Reader<number | undefined, number | string | null | undefined> = (value) =>
  value === undefined || value === null || value === "" ? undefined : Number(value);

/** Null hides the page. */
export const browserBounds: Reader<BrowserBounds | null> = orElse(
  record({ x: finiteNumber, y: finiteNumber, width: finiteNumber, height: finiteNumber }),
  null,
);

export const knownLocalAgent: Reader<LocalAgentId> = (value) => {
  if (!isLocalAgentId(value)) throw new Error("unknown agent");
  return value;
};

/** Exactly the bytes that were sent, also when they are a part of a larger buffer. */
export const recording: Reader<Uint8Array, ArrayBuffer | ArrayBufferView> = (value) => {
  if (value instanceof ArrayBuffer) return new Uint8Array(value);
  if (ArrayBuffer.isView(value)) return new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
  throw new Error("invalid");
};

/** A language code, or "auto" to detect it. */
export const spokenLanguage: Reader<string> = (value) =>
  typeof value === "string" && /^[a-z]{2,3}$/.test(value) ? value : "auto";
