/*
 * Checks which fenced block `lastCodeBlock` picks from a conversation, with one table row for each
 * rule, including unclosed fences and code indented within a list.
 */
import { expect, test } from "vitest";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { lastCodeBlock } from "./last-code-block.ts";

/**
 * Fills in just what the tests need of an item, hence the cast. The texts run from the oldest
 * answer to the newest.
 */
const answers = (...texts: string[]) =>
  texts.map((text, index) => ({ kind: "assistant", id: String(index), text })) as unknown as ThreadItem[];

test.each([
  ["the last of several", ["```ts\none\n```\n\n```\ntwo\n\n  three\n```\nend"], "two\n\n  three"],
  ["from the newest answer that has one", ["```\nold\n```", "```\nnew\n```", "no code, only `a`"], "new"],
  ["a blank one doesn't count", ["```\na\n```\n```\n\n```"], "a"],
  ["a longer fence holds a shorter one", ["````md\n```\ninner\n```\n````"], "```\ninner\n```"],
  ["in a list without its indentation", ["- run\n  ```sh\n  make\n    -j\n  ```"], "make\n  -j"],
  ["cut off in the middle", ["~~~\nhalf"], "half"],
  ["three backticks within a line", ["```not``` a block"], undefined],
])("%s", (_name, texts, code) => {
  expect(lastCodeBlock(answers(...texts))).toBe(code);
});
