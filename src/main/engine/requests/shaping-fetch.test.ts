/*
 * Drives the shaping fetch, with its real model choice and cooldowns, against a fake gateway that
 * records the model and effort of each attempt. The table covers which turns get another model or
 * effort. The last test covers the repeat after a failure; it passes one ModelCooldowns to its
 * sends, because each send builds a new fetch.
 */
import { expect, test } from "vitest";
import type { ModelFetch } from "../../../agent/agent.ts";
import { ModelCooldowns } from "./model-cooldowns.ts";
import { fastModelFor, type RequestShape } from "./shape-request.ts";
import { createShapingFetch } from "./shaping-fetch.ts";

const user = { role: "user", content: "Open the mail" };
/**
 * The name has to come first in function: the fetch searches the unparsed body for that exact
 * text. The id matches the one in result, which ties the outcome to its tool.
 */
const call = (name: string) => ({ role: "assistant", tool_calls: [{ id: "1", function: { name } }] });
const result = (content: unknown) => ({ role: "tool", tool_call_id: "1", content });

const computerModel = { model: "gpt-6.2-sol", effort: "medium" } as const;
const fastModel = (id: string) => fastModelFor(id, ["gpt-6-luna", "claude-haiku-5-5"]);

/** Returns what each attempt sent; the attempts get the given statuses in order. */
async function send(
  messages: readonly object[],
  shape: RequestShape,
  statuses = [200],
  cooldowns = new ModelCooldowns(),
) {
  const sent: (readonly unknown[])[] = [];
  const base: ModelFetch = async (_url, { body }) => {
    const { model, reasoning_effort } = JSON.parse(body);
    // Recorded before the status is looked up, so the first attempt reads statuses[0].
    sent.push([model, reasoning_effort]);
    return new Response("", { status: statuses[sent.length - 1] ?? 200 });
  };
  const body = JSON.stringify({ model: "claude-opus", reasoning_effort: "high", messages });
  const request = { method: "POST", headers: {}, body, signal: new AbortController().signal } as const;
  const response = await createShapingFetch(base, { cooldowns, shape: () => shape })(
    "http://gateway",
    request,
  );
  return { sent, status: response.status };
}

const own = ["claude-opus", "high"];

// In the last row claude-opus with high becomes gpt-6.2-sol with medium, then the successful step
// lowers the effort to low and picks gpt-6-luna.
test.each([
  ["a person's message", [user], { computerModel, fastModel }, own],
  [
    "a message after computer use",
    [user, call("computer_act"), result("ok"), user],
    { computerModel, fastModel },
    own,
  ],
  ["a step of another kind", [user, call("read_files"), result("ok")], { computerModel, fastModel }, own],
  ["a computer step", [user, call("computer_act"), result("ok")], { computerModel }, ["gpt-6.2-sol", "low"]],
  [
    "a failed one",
    [user, call("computer_act"), result('{"error": 1}')],
    { computerModel, fastModel },
    ["gpt-6.2-sol", "medium"],
  ],
  [
    "a failed script",
    [user, call("computer_script"), result([{ text: "The script failed" }])],
    { fastModel },
    own,
  ],
  [
    "a successful one",
    [user, call("computer_act"), result("ok")],
    { fastModel },
    ["claude-haiku-5-5", "low"],
  ],
  ["both", [user, call("computer_act"), result("ok")], { computerModel, fastModel }, ["gpt-6-luna", "low"]],
])("the request after %s goes to the right model", async (_name, messages, shape, expected) => {
  expect((await send(messages, shape)).sent).toEqual([expected]);
});

test("a substitute that fails is replaced by the model that was asked for, and rests for a while", async () => {
  const cooldowns = new ModelCooldowns();
  const messages = [user, call("computer_act"), result("ok")];
  // A 402 isn't blamed on the model: no repeat and no cooldown, so the next send tries the
  // substitute again.
  expect((await send(messages, { computerModel }, [402], cooldowns)).sent).toHaveLength(1);
  const { sent, status } = await send(messages, { computerModel }, [500, 200], cooldowns);
  expect({ sent, status }).toEqual({
    sent: [
      ["gpt-6.2-sol", "low"],
      ["claude-opus", "low"],
    ],
    status: 200,
  });
  // The substitute is still resting, so one attempt is enough. The effort is low all the same,
  // because the step succeeded.
  expect((await send(messages, { computerModel }, [200], cooldowns)).sent).toEqual([["claude-opus", "low"]]);
});
