import { useState } from "react";
import type { Model } from "../../shared/account/models.ts";
import type { PlanStep } from "../../shared/threads/plan-steps.ts";
import type { QueuedMessage } from "../../shared/threads/queue.ts";
import type { SubagentRecord, ThreadState } from "../../shared/threads/thread.ts";
import { RaceView } from "../conversation/race/race-view.tsx";
import { PlanCard } from "../conversation/strips/plan-card.tsx";
import { QueuedMessagesBar } from "../conversation/strips/queued-messages-bar.tsx";
import { RemoteLostBanner } from "../conversation/strips/remote-lost-banner.tsx";
import { SubagentPanel } from "../conversation/strips/subagent-panel.tsx";
import styles from "./conversation.module.css";

const wait = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

const plan: readonly PlanStep[] = [
  { title: "Read the readings and their tests", status: "done" },
  { title: "Add a table for readings", status: "in_progress", detail: "One row for each hour." },
  { title: "Import the CSV files once", status: "pending" },
  { title: "Read from the table, and keep the old functions for those who import them", status: "pending" },
];

const queued = (id: string, prompt: string, more: Partial<QueuedMessage> = {}): QueuedMessage => ({
  id,
  prompt,
  mode: "ask",
  createdAt: 0,
  ...more,
});
const queue: readonly QueuedMessage[] = [
  queued("1", "Then look at the importer, which is slow with large files.\nIt took a minute yesterday."),
  queued("2", "Update the README", { files: ["README.md"], images: ["", ""] }),
];

const subagent = (id: string, more: Partial<SubagentRecord>): SubagentRecord => ({
  id,
  task: "Compare the readings of both stations and tell where they differ by more than two degrees",
  status: "running",
  startedAt: 0,
  inputTokens: 41_200,
  outputTokens: 1_900,
  cacheReadTokens: 0,
  requests: 7,
  costUsd: 0.0312,
  currentSession: true,
  ...more,
});
const subagents: readonly SubagentRecord[] = [
  subagent("1", {}),
  subagent("2", { status: "done", task: "Find every caller of average()", result: "Four callers:\n- a.ts" }),
  subagent("3", { status: "error", task: "Read the weather service's notes", error: "The page is gone." }),
  subagent("4", { status: "stopped", task: "Draw a chart", costUsd: null }),
];

/** What stands above a composer, all at once. */
export function StripsGallery({ running }: { readonly running: boolean }) {
  const [steps, setSteps] = useState(plan);
  const [messages, setMessages] = useState(queue);
  const without = (id: string) => messages.filter((message) => message.id !== id);
  return (
    <div className={styles.strips}>
      <SubagentPanel subagents={subagents} onStop={() => undefined} />
      <PlanCard
        steps={steps}
        running={running}
        onUpdateSteps={async (edited) => {
          setSteps(edited);
          return true;
        }}
        onExecutePlan={() => wait(800)}
      />
      <QueuedMessagesBar
        queue={messages}
        running={running}
        paused={!running}
        onEdit={() => wait(0)}
        onUpdate={async (id, prompt) => {
          await wait(800);
          setMessages(messages.map((message) => (message.id === id ? { ...message, prompt } : message)));
          return true;
        }}
        onRemove={async (id) => setMessages(without(id))}
        onSendNow={() => wait(800)}
        onMove={() => wait(800)}
        onClear={async () => {
          setMessages([]);
          return messages;
        }}
        onRestore={async (restored) => setMessages([...restored, ...messages])}
        onResume={() => wait(800)}
      />
      <RemoteLostBanner threadId="t" serverName="Weather server" onDone={() => undefined} />
    </div>
  );
}

const racer = (id: string, more: Partial<ThreadState>): ThreadState => ({
  summary: {
    id,
    title: "Mend the average",
    projectPath: "/home/ada/weather-station",
    cwd: `/worktrees/${id}`,
    worktree: { path: `/worktrees/${id}`, branch: id, base: "a" },
    modelId: id,
    budgetUsd: null,
    updatedAt: 0,
    stats: {} as ThreadState["summary"]["stats"],
  },
  items: [
    {
      kind: "assistant",
      id: "a",
      text: "The average of an empty list is now NaN, and a test covers it. ".repeat(9),
      streaming: false,
      at: 0,
    },
  ],
  usage: { inputTokens: 81_230, outputTokens: 2_104, cacheReadTokens: 0, estimatedCost: 0.0412 },
  plan: [],
  running: false,
  startedAt: 1_000,
  finishedAt: 64_000,
  ...more,
});
function withoutEnd({ finishedAt, ...thread }: ThreadState): ThreadState {
  return thread;
}
const racers: readonly ThreadState[] = [
  racer("swift", { finishedAt: 21_000 }),
  racer("scholar", {
    usage: { inputTokens: 9_000, outputTokens: 800, cacheReadTokens: 0, estimatedCost: 0.004 },
  }),
  withoutEnd(racer("slow", { running: true, startedAt: Date.now() - 70_000 })),
  withoutEnd(racer("asking", { running: true })),
  racer("broken", { items: [{ kind: "notice", id: "n", tone: "error", text: "429" }] }),
  racer("silent", { items: [] }),
];

export function RaceGallery({ count }: { readonly count: number }) {
  return (
    <RaceView
      title="Mend the average"
      threads={racers.slice(0, count)}
      waitingIds={new Set(["asking"])}
      models={[{ id: "scholar", name: "Scholar Large 2" } as Model]}
      onOpenThread={() => undefined}
      onFilesChanged={() => undefined}
    />
  );
}
