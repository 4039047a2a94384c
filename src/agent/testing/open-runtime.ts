import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { onTestFinished } from "vitest";
import { Gateway } from "../../../tools/gateway/gateway.ts";
import type { Reply } from "../../../tools/gateway/reply.ts";
import type { ModelConnection } from "../agent.ts";
import type { AgentEvent } from "../events.ts";
import { createRuntime, type RuntimeOptions } from "../runtime.ts";
import type { AgentTool } from "../tool.ts";

/** A gateway that is closed with the test, and the connection to it. */
export async function openGateway(...replies: readonly Reply[]) {
  const gateway = await Gateway.open();
  onTestFinished(() => gateway.close());
  gateway.answer(...replies);
  const baseUrl = `${gateway.url}/api/v1`;
  const connection: ModelConnection = { modelId: "gpt-6-luna", apiKey: gateway.key, baseUrl };
  return { gateway, connection };
}

/** An answer that calls these tools. */
export const call = (...names: readonly string[]): Reply => ({
  toolCalls: names.map((name) => ({ name, input: {} })),
});

/** The message contents of the latest request, or of the one at `index`. */
export const contentsOf = ({ chats }: Gateway, index = -1) =>
  chats.at(index)?.messages.map((message) => message.content);

/** A runtime with its own folder that approves every call and records its events. */
export async function openRuntime(options: Partial<RuntimeOptions> = {}) {
  const dataFolder = await mkdtemp(join(tmpdir(), "agent-"));
  const requestToolApproval = async () => ({ approved: true });
  const runtime = createRuntime({ dataFolder, requestToolApproval, ...options });
  const events: AgentEvent[] = [];
  runtime.subscribe((event) => event.type === "agent_event" && events.push(event.payload.event));
  return { ...runtime, events, dataFolder };
}

export function tool(
  name: string,
  execute: AgentTool["execute"],
  executionMode?: AgentTool["executionMode"],
): AgentTool {
  return { name, description: name, inputSchema: { type: "object" }, execute, executionMode };
}

/** Such as "tool content_start". */
export const kindsOf = (events: readonly AgentEvent[]) =>
  events.map((event) => ("contentType" in event ? `${event.contentType} ${event.type}` : event.type));

/** A promise and the function that resolves it. */
export function signpost() {
  let reach = () => {};
  const reached = new Promise<void>((resolve) => {
    reach = resolve;
  });
  return { reached, reach };
}

export const never = () => new Promise<never>(() => {});
