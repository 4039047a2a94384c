import type { Responder } from "./gateway.ts";
import type { Reply } from "./reply.ts";

/** A small project with a fault in it, for the demo agent to find. By path. */
export const demoProject: Readonly<Record<string, string>> = {
  "package.json": `${JSON.stringify({ name: "corner-shop", type: "module", scripts: { test: "node --test" } }, null, 2)}\n`,
  "README.md": "# Corner shop\n\nAdds up what is in a basket.\n",
  "src/basket.js": `/** What the basket costs, in cents. */
export function total(items) {
  return items.reduce((sum, item) => sum + item.price, 0);
}
`,
  "test/basket.test.js": `import assert from "node:assert/strict";
import test from "node:test";
import { total } from "../src/basket.js";

test("several of one thing cost several times its price", () => {
  assert.equal(total([{ price: 250, quantity: 2 }, { price: 100, quantity: 1 }]), 600);
});
`,
};

export const demoTask =
  "The total of a basket is wrong when something is in it twice. Find out why and correct it.";

const patch = `*** Begin Patch
*** Update File: src/basket.js
@@
-  return items.reduce((sum, item) => sum + item.price, 0);
+  return items.reduce((sum, item) => sum + item.price * item.quantity, 0);
*** End Patch`;

/** What the agent answers, step by step. */
export const demoReplies: readonly Reply[] = [
  {
    reasoning:
      "The total is computed somewhere in src. I should read that and its test before I change anything.",
    text: "I'll look at how the total is computed, and what its test expects.",
    toolCalls: [{ name: "read_files", input: { paths: ["src/basket.js", "test/basket.test.js"] } }],
  },
  {
    text: "The quantity of an item is never used. The test should fail because of that; let me make sure.",
    toolCalls: [{ name: "run_commands", input: { commands: ["npm test"] } }],
  },
  {
    reasoning: "600 was expected and 350 came out: each item was counted once.",
    text: "It does: each item is counted once, however many there are. I'll multiply by the quantity.",
    toolCalls: [{ name: "apply_patch", input: { input: patch } }],
  },
  { text: "Now the test again.", toolCalls: [{ name: "run_commands", input: { commands: ["npm test"] } }] },
  {
    text: [
      "The total is right now.",
      "",
      "- **Why it was wrong**: `total` in `src/basket.js` added the price of each item once and ignored its quantity.",
      "- **What changed**: the price is multiplied by the quantity. The test that was there already covers it, and passes.",
    ].join("\n"),
  },
];

const noModel =
  "This is a stand-in for a gateway: no model is behind it. It can only play its own task in the sample project of `npm run demo`.";

/** Carries out the demo task step by step, at the pace of a real model. */
export const demoAgent: Responder = ({ messages, tools }) => {
  // Every task names its project's folder, and side requests the files that they are about.
  if (!/corner-shop|src\/basket/.test(JSON.stringify(messages))) return { text: noModel };
  // Side requests, such as one for a commit message, come without tools.
  if (!tools) return { text: "fix: multiply the price of an item by its quantity" };
  const lastQuestion = messages.findLastIndex((message) => message.role === "user");
  const taken = messages.slice(lastQuestion).filter((message) => message.role === "assistant").length;
  return { pieceMs: 15, waitMs: 300, ...(demoReplies[taken] ?? { text: "There is nothing left to do." }) };
};
