/*
 * Holds the failure texts of the computer helper and unwraps its JSON-RPC replies.
 */
import { isRecord } from "../../../shared/is-record.ts";
import type { FailureTexts, Message } from "./connection.ts";

/** Its text is written for the model. */
export class ComputerHelperError extends Error {}

export const helperTexts: FailureTexts = {
  stopped: "the helper stopped",
  timedOut: "the helper did not answer in time",
};

/**
 * An `error` of null counts as success. One without a usable message still throws, as "helper
 * error".
 */
export function resultOf({ result, error }: Message): unknown {
  if (error === undefined || error === null) return result;
  const message = isRecord(error) && typeof error.message === "string" ? error.message : "";
  throw new ComputerHelperError(message || "helper error");
}
