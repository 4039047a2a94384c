/*
 * Sends growing histories through one filter, whose memory of the latest model makes the order of
 * the calls matter.
 */
import { expect, test } from "vitest";
import { createForeignFieldFilter } from "./foreign-fields.ts";

const step = (id: string) => ({ role: "assistant", reasoning: id, tool_calls: [{ id, signature: id }] });

test("reasoning and signatures reach only the model that made them", () => {
  const filter = createForeignFieldFilter();
  const send = (model: string, ...ids: string[]) =>
    filter({ model, messages: ids.map(step) }, "usual").messages;
  // toEqual ignores the keys that the stripped copy holds as undefined, such as content.
  const plain = { role: "assistant", tool_calls: [{ id: "a" }] };
  expect(send("usual", "a")).toEqual([step("a")]);
  expect(send("other", "a")).toEqual([plain]);
  expect(send("other", "a", "b")).toEqual([plain, step("b")]);
});
