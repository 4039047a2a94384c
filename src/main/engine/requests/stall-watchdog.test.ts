/*
 * Runs the watchdog on fake timers, so that minutes of silence pass at once. It covers the limit
 * before the response, the limit between pieces of the body, and an abort by the caller.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import type { ModelFetch } from "../../../agent/agent.ts";
import { createStallWatchdogFetch } from "./stall-watchdog.ts";

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const send = (inner: ModelFetch, signal = new AbortController().signal) =>
  createStallWatchdogFetch(inner)("http://gateway", { method: "POST", headers: {}, body: "", signal });

/** As the platform does it: nothing comes, and an abort rejects. */
const silent: ModelFetch = (_url, { signal }) =>
  new Promise((_resolve, reject) => signal.addEventListener("abort", () => reject(signal.reason)));

test("a gateway that doesn't answer is given up after two minutes", async () => {
  // The expectation is attached before the clock moves, so that the rejection is handled when it
  // comes.
  const answer = expect(send(silent)).rejects.toThrow(
    "No data from Tavrino for 120 s while waiting for the response; the connection was closed.",
  );
  await vi.advanceTimersByTimeAsync(119_999);
  // One millisecond before the limit the timer is still pending.
  expect(vi.getTimerCount()).toBe(1);
  await vi.advanceTimersByTimeAsync(1);
  await answer;
});

test("an answer that falls silent is given up after three minutes of silence", async () => {
  const { readable, writable } = new TransformStream<Uint8Array, Uint8Array>();
  const writer = writable.getWriter();
  const response = await send(async () => new Response(readable, { status: 201 }));
  const reader = response.body?.getReader();
  // Three gaps of 170 s make 510 s, well past the limit of 180 s, so this passes only if each
  // piece starts the count anew.
  for (let piece = 0; piece < 3; piece++) {
    await vi.advanceTimersByTimeAsync(170_000);
    void writer.write(new Uint8Array([piece]));
    expect((await reader?.read())?.value).toEqual(new Uint8Array([piece]));
  }
  const rest = expect(reader?.read()).rejects.toThrow("for 180 s while streaming");
  await vi.advanceTimersByTimeAsync(180_000);
  await rest;
  expect(response.status).toBe(201);
});

test("whoever stops the request gets their own reason, and no timer is left", async () => {
  const person = new AbortController();
  const answer = expect(send(silent, person.signal)).rejects.toThrow("stopped");
  person.abort(new Error("stopped"));
  await answer;
  // Reading a body to its end has to clear the idle timer too.
  const whole = await send(async () => new Response("all"));
  expect(await whole.text()).toBe("all");
  expect(vi.getTimerCount()).toBe(0);
});
