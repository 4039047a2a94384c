/*
 * Combines the reading and acting definitions into the tools that one thread's agent can call. An
 * execution builds its own BrowserCall from the shared options, the input's tab_id and the abort
 * signal, then passes it to the definition's run.
 */
import type { AgentTool } from "../../../../agent/tool.ts";
import { isRecord } from "../../../../shared/is-record.ts";
import { actingTools } from "./acting-tools.ts";
import { BrowserCall, type BrowserToolOptions, joinLines } from "./browser-call.ts";
import { readingTools } from "./reading-tools.ts";

/** The sixteen browser tools for the agent of one thread. */
export const createWebTools = (options: BrowserToolOptions): readonly AgentTool[] =>
  [...readingTools, ...actingTools].map(({ name, description, properties, required, run }) => ({
    name,
    description,
    inputSchema: { type: "object", properties, ...(required && { required }) },
    async execute(given, { signal }) {
      // Input that is not a record counts as empty, so run can read fields directly.
      const input = isRecord(given) ? given : {};
      const call = new BrowserCall(options, input.tab_id, signal);
      const output = await run(input, call);
      // A picture leaves them to the next call.
      return typeof output === "string" ? joinLines(await call.takeNotes(), output) : output;
    },
  }));
