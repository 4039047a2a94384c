/*
 * Exercises the object that createOrvane builds from a transport and a list of functions, without
 * a real channel behind it. Outgoing calls land in one array in the order they are made, while
 * updates are pushed by hand to the subscribed listeners. Each test opens its own page, so no
 * calls or listeners carry over.
 */
import { expect, test } from "vitest";
import { createOrvane, type PageTransport } from "./orvane.ts";
import type { UpdateMessage } from "./updates.ts";

/**
 * The second test relies on gitStatus being absent from this list.
 */
const functions = [
  { name: "getThread", channel: "threads:get", isOneWay: false },
  { name: "sendMessage", channel: "threads:send", isOneWay: false },
  { name: "termWrite", channel: "term:write", isOneWay: true },
];

function openPage() {
  const calls: unknown[] = [];
  // A Set keeps a function only once, so passing the same callback straight through twice would
  // leave one listener.
  const listeners = new Set<(message: unknown) => void>();
  const transport: PageTransport = {
    request: async (channel, args) => calls.push([channel, args]),
    send: (channel, args) => void calls.push([channel, args]),
    subscribe: (listener) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    pathForFile: async () => "/tmp/a.txt",
  };
  const push = (message: UpdateMessage) => {
    for (const listener of listeners) listener(message);
  };
  return { orvane: createOrvane(transport, functions), calls, push };
}

test("a call reaches its channel with its arguments as they are", async () => {
  const { orvane, calls } = openPage();
  await orvane.getThread("a");
  await orvane.sendMessage({
    threadId: "a",
    prompt: "go on",
    mode: "ask",
    budgetUsd: null,
    modelId: undefined,
  });
  // Not awaited, so the call must be recorded synchronously to appear in the check below.
  orvane.termWrite("t", "ls\r");
  // Strict equality matters for modelId: toEqual would also accept an object that lost the
  // undefined key.
  expect(calls).toStrictEqual([
    ["threads:get", ["a"]],
    ["threads:send", [{ threadId: "a", prompt: "go on", mode: "ask", budgetUsd: null, modelId: undefined }]],
    ["term:write", ["t", "ls\r"]],
  ]);
});

test("functions that nobody answers are missing, and the object can't be changed", () => {
  const { orvane } = openPage();
  expect(orvane.getThread).toBeTypeOf("function");
  expect(orvane).not.toHaveProperty("gitStatus");
  expect(Object.isFrozen(orvane)).toBe(true);
});

test("ending one subscription leaves the others, also of the same callback", () => {
  const { orvane, push } = openPage();
  const heard: string[] = [];
  const stop = orvane.onUpdate((message) => heard.push(`first ${message.type}`));
  const again = (message: UpdateMessage) => heard.push(`again ${message.type}`);
  orvane.onUpdate(again);
  const stopAgain = orvane.onUpdate(again);

  push({ type: "approval-cleared", approvalId: "a" });
  stop();
  // Ends one of the two subscriptions of the same callback, so the second push adds one entry to
  // the earlier three.
  stopAgain();
  push({ type: "threads", threads: [] });
  expect(heard).toEqual([
    "first approval-cleared",
    "again approval-cleared",
    "again approval-cleared",
    "again threads",
  ]);
});
