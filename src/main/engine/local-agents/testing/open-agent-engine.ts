import { mkdtemp, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { vi } from "vitest";
import type { StartThreadRequest } from "../../../../shared/threads/requests.ts";
import { openTestEngine } from "../../testing/open-test-engine.ts";
import type { AgentLaunchSpec } from "../protocol/agent-process.ts";

export const scriptedAgent = join(import.meta.dirname, "scripted-agent.mjs");
export const hostScript = join(import.meta.dirname, "../protocol/acp-host.mjs");

interface Received {
  readonly pid: number;
  readonly method?: string;
  readonly params?: { readonly prompt?: readonly { readonly text: string }[] };
  readonly result?: { readonly outcome: { readonly outcome: string; readonly optionId?: string } };
  /** A process that the agent has started. */
  readonly child?: number;
}

/** A prompt that has the scripted agent take these steps. */
export const steps = (...list: readonly object[]): string => JSON.stringify(list);

export const says = (text: string) => ({
  update: { sessionUpdate: "agent_message_chunk", content: { type: "text", text } },
});

/** An engine with the real guard, in which the scripted agent stands for every local agent. */
export async function openAgentEngine(initialScript: object = {}) {
  const log = join(await mkdtemp(join(tmpdir(), "agent-")), "log");
  const agent = { script: initialScript, isInstalled: true };
  const launchSpec = async (): Promise<AgentLaunchSpec | undefined> => {
    const env = { PATH: "/usr/bin:/bin", LOG: log, SCRIPT: JSON.stringify(agent.script) };
    return agent.isInstalled ? { kind: "adapter", host: hostScript, script: scriptedAgent, env } : undefined;
  };
  const opened = await openTestEngine({ isGuarded: true, agentPrograms: { launchSpec } });
  const { engine, request, seen, send } = opened;

  const received = async (): Promise<readonly Received[]> => {
    const lines = (await readFile(log, "utf8").catch(() => "")).split("\n");
    return lines.slice(0, -1).map((line) => JSON.parse(line));
  };
  return {
    ...opened,
    agent,
    received,
    /** The first entry of the agent's log that passes the test, as soon as there is one. */
    receivedOne: (isIt: (entry: Received) => unknown) =>
      vi.waitUntil(async () => (await received()).find(isIt), { timeout: 30_000 }),
    prompts: async () => (await received()).flatMap(({ params }) => params?.prompt?.[0]?.text ?? []),
    start: (prompt: string, fields: Partial<StartThreadRequest> = {}) =>
      engine.startThread(request({ prompt, modelId: "local:claude", ...fields })),
    /** Sends a message and waits for the end of its run. */
    async sendAndWait(threadId: string, prompt: string, fields = {}) {
      await send(threadId, prompt, fields);
      const id = (await engine.getThread(threadId))?.items.findLast(({ kind }) => kind === "user")?.id;
      return seen(threadId, ({ running, items }) => !running && items.some((item) => item.id === id));
    },
  };
}
