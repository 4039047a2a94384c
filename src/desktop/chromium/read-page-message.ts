/*
 * Turns the text a page posts into a typed message: the parsed kind selects a check, which tests
 * fields before the cast.
 */
import { isRecord } from "../../shared/is-record.ts";
import type { FromPage } from "./page-messages.ts";

type Kind = FromPage["kind"];

/**
 * Mapped over the kinds, so one added to `FromPage` doesn't compile until it has a check here.
 */
const checks: { readonly [Name in Kind]: (message: Record<string, unknown>) => boolean } = {
  request: ({ id, channel, args }) => isNumber(id) && isText(channel) && isList(args),
  message: ({ channel, args }) => isText(channel) && isList(args),
  path: ({ id }) => isNumber(id),
  listening: () => true,
  focus: ({ hasFocus }) => typeof hasFocus === "boolean",
  changed: () => true,
  key: ({ press }) => isRecord(press) && isText(press.key) && isText(press.code),
  menu: ({ id }) => isNumber(id),
  link: ({ address }) => isText(address),
};

/** Returns undefined for anything that our own script can't have sent. */
export function readPageMessage(text: string): FromPage | undefined {
  const message = parse(text);
  // Own keys only: a kind such as "toString" would otherwise find an inherited function and run it
  // as the check.
  if (!isRecord(message) || !isText(message.kind) || !Object.hasOwn(checks, message.kind)) return undefined;
  return checks[message.kind as Kind](message) ? (message as unknown as FromPage) : undefined;
}

function parse(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const isNumber = (value: unknown) => typeof value === "number";
const isText = (value: unknown) => typeof value === "string";
/**
 * Arguments arrive wrapped as `Packed`, so the list to test is in `value`: a bare `[1]` fails, `{
 * value: [1] }` passes.
 */
const isList = (packed: unknown) => isRecord(packed) && Array.isArray(packed.value);
