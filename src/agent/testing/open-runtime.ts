import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { AgentEvent } from "../events.ts";
import { createRuntime, type RuntimeOptions } from "../runtime.ts";
import type { AgentTool } from "../tool.ts";

/** For tests: a runtime with a folder of its own that approves every call and remembers its events. */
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

/** A promise and the function that fulfils it. */
export function signpost() {
  let reach = () => {};
  const reached = new Promise<void>((resolve) => {
    reach = resolve;
  });
  return { reached, reach };
}

export const never = () => new Promise<never>(() => {});
