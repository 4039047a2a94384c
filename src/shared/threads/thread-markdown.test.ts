/*
 * Pins the Markdown form of a thread line by line, using one made-up thread with user, reasoning,
 * assistant, tool and notice items. The whole document is compared with tool inputs switched on,
 * then one tool line is checked with them off.
 */
import { expect, test } from "vitest";
import type { ThreadState } from "./thread.ts";
import { threadToMarkdown } from "./thread-markdown.ts";
import { emptyThreadStats } from "./thread-statistics.ts";

/**
 * Partial objects, hence the cast. The reasoning item and the blank assistant text are there to
 * leave no trace in the output.
 */
const thread = {
  summary: {
    title: "Tidy up",
    projectPath: "/project",
    modelId: "m",
    stats: { ...emptyThreadStats(0), workMs: 90_000, runs: 2, costUsd: 0.12345 },
  },
  items: [
    { kind: "user", id: "1", text: "", attachments: [{ name: "a.png" }, { name: "b.pdf" }] },
    { kind: "reasoning", id: "2", text: "Hm." },
    { kind: "assistant", id: "3", text: "  \n" },
    { kind: "assistant", id: "4", text: " Done. \n" },
    {
      kind: "tool",
      id: "5",
      toolName: "run_commands",
      input: { commands: ["ls `pwd`", "make"] },
      status: "denied",
    },
    { kind: "tool", id: "6", toolName: "editor", input: { path: "a.txt" }, status: "done" },
    { kind: "notice", id: "7", text: "One\n\ntwo" },
  ],
} as unknown as ThreadState;

test("a conversation reads as a document", () => {
  // 90,000 ms are 1.5 minutes, which round to 2m. Epoch 0 falls in 1969 or 1970 depending on the
  // time zone, so that line is matched loosely.
  expect(threadToMarkdown(thread, { hasInputs: true }).split("\n")).toEqual([
    "# Tidy up",
    "",
    "- Project: `/project`",
    "- Model: m",
    expect.stringMatching(/^- Started: .*19(69|70)/),
    "- Work time: 2m · 2 runs",
    "- Estimated cost: $0.1235",
    "",
    "---",
    "",
    "## You",
    "",
    "",
    "",
    "_Attachment: a.png_  _Attachment: b.pdf_",
    "",
    "## Agent",
    "",
    "Done.",
    "",
    "> **run_commands** — `ls 'pwd' && make` _(denied)_",
    "",
    "> **editor** — `a.txt`",
    "",
    "> One two",
    "",
  ]);
  expect(threadToMarkdown(thread, { hasInputs: false })).toContain("\n> **run_commands** _(denied)_\n");
});
