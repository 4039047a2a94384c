import { errorMessage } from "../../../../shared/errors.ts";
import { isRecord } from "../../../../shared/is-record.ts";

export class AgentMissingError extends Error {
  constructor() {
    super("missing");
  }
}

export class AgentTimeoutError extends Error {
  constructor() {
    super("timeout");
  }
}

/** The agent's process has ended by itself. The message holds its last words. */
export class AgentExitError extends Error {}

const authRequiredCode = -32000;

export function isAuthRequiredError(error: unknown): boolean {
  const { code, error: inner } = (error ?? {}) as { code?: unknown; error?: { code?: unknown } };
  const hasCode = code === authRequiredCode || inner?.code === authRequiredCode;
  return hasCode || /auth(?:entication)?[ _]required/i.test(errorMessage(error));
}

/** Agents often answer a bare "Internal error" and put the reason into the error's data. */
export function describeAgentError(error: unknown): string {
  const message = errorMessage(error);
  const data = error instanceof Error && "data" in error ? error.data : undefined;
  const reason = isRecord(data) ? (data.details ?? data.message) : data;
  return typeof reason === "string" && !message.includes(reason) ? `${message}: ${reason}` : message;
}
