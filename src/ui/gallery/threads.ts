import type { ApprovalRequest } from "../../shared/threads/approvals.ts";
import type { ThreadItem, ToolItem, ToolStatus } from "../../shared/threads/thread-items.ts";

/** Made-up tasks with every kind of item, for looking and for measuring. */
export interface GalleryThread {
  readonly items: readonly ThreadItem[];
  readonly approvals?: readonly ApprovalRequest[];
  readonly running?: boolean;
}

export const galleryRoot = "/home/ada/weather-station";
const now = Date.now();
const minutesAgo = (minutes: number) => now - minutes * 60_000;

let lastId = 0;
const id = () => `item-${++lastId}`;

const tool = (
  toolName: string,
  input: unknown,
  more: Partial<ToolItem> = {},
  status: ToolStatus = "done",
): ToolItem => ({ kind: "tool", id: id(), toolName, input, status, ...more });

const patch = `*** Begin Patch
*** Update File: ${galleryRoot}/src/readings.ts
@@ export function average
 export function average(values: readonly number[]): number {
-  return values.reduce((sum, value) => sum + value) / values.length;
+  if (values.length === 0) return Number.NaN;
+  return values.reduce((sum, value) => sum + value, 0) / values.length;
 }
*** Add File: ${galleryRoot}/src/readings.test.ts
+import { average } from "./readings.ts";
+
+test("no readings have no average", () => {
+  expect(average([])).toBeNaN();
+});
*** End Patch`;

const answer = `The average of an empty list failed because \`reduce\` had no initial value. It now answers \`NaN\`, and a test covers it.

## What changed

- \`average\` in [readings.ts](src/readings.ts) checks for an empty list first
- The dashboard shows a dash instead of an error
  - also when a station has just been added
- See the [notes on \`reduce\`](https://developer.mozilla.org/docs/Web/JavaScript/Reference/Global_Objects/Array/reduce)

\`\`\`ts
export function average(values: readonly number[]): number {
  if (values.length === 0) return Number.NaN;
  return values.reduce((sum, value) => sum + value, 0) / values.length;
}
\`\`\`

| Station | Readings | Average |
| --- | ---: | ---: |
| Harbour | 1,204 | 11.3 °C |
| Old town | 0 | — |

> Readings older than a year are not part of the average.

1. Run \`npm test\`
2. Open \`~/weather-station/report.html\`

Would you like the same check in \`median\`?`;

const finishedTurn = (): readonly ThreadItem[] => [
  {
    kind: "user",
    id: id(),
    text: "The dashboard crashes when a station has no readings yet. Can you find out why?\n\nThe error comes from `average`.",
    at: minutesAgo(26),
    endedAt: minutesAgo(24),
    images: 1,
    files: ["src/dashboard/stations.ts"],
    attachments: [{ name: "crash-report.txt", kind: "text", size: 4_210 }],
    appliedRules: [{ name: "tests-first", mode: "always" }],
    checkpoint: { sessionId: "s", runCount: 1 },
    run: {
      before: "a",
      after: "b",
      files: [
        { path: "src/readings.ts", status: "M", additions: 2, deletions: 1 },
        { path: "src/readings.test.ts", status: "A", additions: 5, deletions: 0 },
        { path: "site/index.html", status: "M", additions: 12, deletions: 4 },
        { path: "src/old-average.ts", status: "D", additions: 0, deletions: 18 },
      ],
    },
  },
  {
    kind: "reasoning",
    id: id(),
    text: "The stack trace points to average(). An empty list makes reduce throw.\nI should look at who calls it.",
  },
  tool("read_files", { files: [{ path: `${galleryRoot}/src/readings.ts` }] }, { durationMs: 12 }),
  tool(
    "search_codebase",
    { queries: ["average("] },
    { durationMs: 140, output: "src/dashboard/stations.ts:14" },
  ),
  tool(
    "run_commands",
    { commands: ["npm test"] },
    { durationMs: 4_310, output: "12 passed", autoApproved: true },
  ),
  tool("apply_patch", { input: patch }, { durationMs: 31 }),
  tool("run_commands", { commands: ["npm run lint"] }, { error: "1 error: unused variable" }, "error"),
  { kind: "assistant", id: id(), text: answer, streaming: false, at: minutesAgo(24) },
];

const approval = (item: ToolItem, more: Partial<ApprovalRequest> = {}): GalleryThread => ({
  running: true,
  items: [
    { kind: "user", id: id(), text: "Go ahead.", at: minutesAgo(0.2) },
    { kind: "assistant", id: id(), text: "I need your go-ahead for this.", streaming: false, at: now },
    item,
  ],
  approvals: [
    {
      approvalId: `approval-${item.id}`,
      threadId: "t",
      toolCallId: item.id,
      toolName: item.toolName,
      input: item.input,
      ...more,
    },
  ],
});

const longCommand = `cd ~/weather-station && for station in harbour old-town; do\n${Array.from(
  { length: 120 },
  (_, line) =>
    `  node scripts/import.js --station $station --part ${line} --source /tmp/readings/part-${line}.csv`,
).join("\n")}\ndone`;

export const galleryThreads: Readonly<Record<string, () => GalleryThread>> = {
  finished: () => ({ items: finishedTurn() }),
  running: () => ({
    running: true,
    items: [
      ...finishedTurn(),
      { kind: "user", id: id(), text: "Yes, please do the same for median.", at: minutesAgo(0.5) },
      { kind: "reasoning", id: id(), text: "median() sorts first, so an empty list gives undefined." },
      tool("read_files", { path: `${galleryRoot}/src/readings.ts` }),
      tool("search_codebase", { queries: ["median("] }, { durationMs: 120 }),
      {
        kind: "assistant",
        id: id(),
        text: "`median` has the same fault. I'll mend it and run the tests.",
        streaming: false,
        at: now,
      },
      tool("skills", { name: "testing" }),
      tool("apply_patch", { input: patch }, { durationMs: 31 }),
      tool("run_commands", { commands: ["npm test -- --watch=false"] }, {}, "running"),
    ],
  }),
  notices: () => ({
    items: [
      { kind: "user", id: id(), text: "Import last year's readings.", at: minutesAgo(3), steered: true },
      { kind: "notice", id: id(), tone: "info", text: "The conversation was summarised to make room." },
      {
        kind: "hook",
        id: id(),
        event: "after_edit",
        command: "npx prettier --write src/readings.ts",
        ok: true,
        durationMs: 640,
        output: "src/readings.ts 32ms",
      },
      {
        kind: "hook",
        id: id(),
        event: "task_done",
        command: "npm run check -- --all --strict --report=full --output=/tmp/report.json",
        ok: false,
        timedOut: true,
        durationMs: 30_000,
        output: "still checking…",
      },
      {
        kind: "notice",
        id: id(),
        tone: "warn",
        text: "The working folder has changes that are not committed.",
      },
      {
        kind: "notice",
        id: id(),
        tone: "error",
        text: 'Error: 429 Too Many Requests: {"error":{"code":"rate_limited"}}',
      },
    ],
  }),
  command: () =>
    approval(
      tool(
        "run_commands",
        { commands: ["npm install sharp", "rm -rf ~/weather-station/dist"] },
        {},
        "awaiting",
      ),
      { reason: "this command installs a package" },
    ),
  "short command": () => approval(tool("run_commands", { commands: ["npm test"] }, {}, "awaiting")),
  "long command": () => approval(tool("run_commands", { commands: [longCommand] }, {}, "awaiting")),
  deletion: () =>
    approval(
      tool(
        "run_commands",
        { command: "rm -rf ~/Documents/readings ~/Documents/readings/2024.csv" },
        {},
        "awaiting",
      ),
      { critical: true },
    ),
  edit: () => approval(tool("apply_patch", { input: patch }, {}, "awaiting")),
  "outside tool": () =>
    approval(tool("mcp__calendar__add_event", { title: "Sensor check", day: "2026-03-02" }, {}, "awaiting")),
  takeover: () =>
    approval(tool("request_user_takeover", { reason: "Sign in to the weather service." }, {}, "awaiting")),
  plan: () =>
    approval(
      tool(
        "propose_plan",
        {
          title: "Move the readings into a database",
          plan: "The CSV files are read at every start. A small database makes that unnecessary.\n\n**Risk:** old exports stay as they are.",
          steps: ["Add a table for readings", "Import the CSV files once", "Read from the table"],
        },
        {},
        "awaiting",
      ),
    ),
  "every tool": () => ({
    running: true,
    items: [
      { kind: "user", id: id(), text: "Try everything.", at: minutesAgo(1) },
      ...[
        tool("browser_navigate", { url: "https://example.org/weather" }, { durationMs: 900 }),
        tool("computer_act", { app: "com.example.Notes", steps: [{ action: "click" }] }, { durationMs: 300 }),
        tool("mcp__calendar__list", {}, { durationMs: 80 }),
        tool("spawn_agent", { task: "Compare the readings of both stations" }, { durationMs: 61_000 }),
        tool("run_commands", { command: "python plot.py && echo chart.png" }, { output: "saved chart.png" }),
        tool("organize_files", { moves: [{}, {}] }, { output: "Moved 2 items\nundo id: moves-1" }),
        tool("run_commands", { command: "git push --force" }, {}, "denied"),
        tool("unknown_tool", { anything: true }),
      ].flatMap((item, index): ThreadItem[] => [
        item,
        { kind: "reasoning", id: id(), text: `Step ${index + 1} is done.` },
      ]),
      { kind: "assistant", id: id(), text: "That was everything.", streaming: false, at: now },
    ],
  }),
  "right to left": () => ({
    items: [
      { kind: "user", id: id(), text: "لماذا يتوقف البرنامج عند عدم وجود قراءات؟", at: minutesAgo(2) },
      tool("read_files", { path: "src/readings.ts" }),
      tool("run_commands", { command: "npm test" }, { durationMs: 2_000 }),
      {
        kind: "assistant",
        id: id(),
        text: "السبب هو الدالة `average` عندما تكون القائمة فارغة.\n\n- أضفت فحصًا\n- وأضفت اختبارًا\n\n```ts\nif (values.length === 0) return NaN;\n```",
        streaming: false,
        at: now,
      },
    ],
  }),
};

/** A task of many steps, as one run or as turns of about twenty items. */
export function longThread(count: number, isOneRun: boolean): readonly ThreadItem[] {
  const items: ThreadItem[] = [];
  while (items.length < count) {
    const place = items.length % 20;
    if (place === 0 && (!isOneRun || items.length === 0)) {
      items.push({
        kind: "user",
        id: id(),
        text: `Please look at part ${items.length / 20 + 1}.`,
        at: minutesAgo(500),
      });
    } else if (place % 5 === 4) {
      const part = `Part ${items.length}. ${answer}`;
      items.push({ kind: "assistant", id: id(), text: part, streaming: false, at: minutesAgo(400) });
    } else if (place % 5 === 3) {
      items.push(tool("apply_patch", { input: patch }, { durationMs: 40 }));
    } else {
      items.push(
        tool(
          "read_files",
          { path: `${galleryRoot}/src/part-${items.length}.ts` },
          { output: patch.repeat(2) },
        ),
      );
    }
  }
  return items;
}

export const streamedText = Array.from({ length: 40 }, () => answer).join("\n\n");
