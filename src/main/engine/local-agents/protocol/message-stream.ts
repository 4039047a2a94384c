import type { AnyMessage, Stream } from "@agentclientprotocol/sdk";
import { shorten } from "../../../../agent/tools/cut-text.ts";
import type { AgentProcess } from "./agent-process.ts";

export interface MessageStreamListener {
  /** The agent has written a line that is no message. */
  onStrayLine(error: Error): void;
  onMessage(): void;
}

const longestMessage = 64 * 1024 * 1024;
const mostStrayLines = 1_000;

/**
 * Newline-delimited JSON-RPC with an agent. The library's own reader skips whatever it can't parse, and a turn
 * whose last message is garbled would wait for ever. Here a garbled message or a flood of other text fails the
 * stream; a few lines of logging, which real agents do write, pass.
 */
export function messageStream(agent: AgentProcess, listener: MessageStreamListener): Stream {
  const messages = readMessages(agent, listener);
  return {
    writable: new WritableStream({ write: (message) => agent.write(`${JSON.stringify(message)}\n`) }),
    readable: new ReadableStream(
      {
        async pull(controller) {
          const next = await messages.next();
          if (next.done) controller.close();
          else controller.enqueue(next.value);
        },
      },
      // Nothing is read ahead: a failure would discard the messages that came before it.
      { highWaterMark: 0 },
    ),
  };
}

export class UnreadableOutputError extends Error {
  constructor(line: string) {
    super(`unreadable output: ${shorten(line, 120)}`);
  }
}

async function* readMessages(
  agent: AgentProcess,
  listener: MessageStreamListener,
): AsyncGenerator<AnyMessage> {
  let strayLines = 0;
  for await (const line of readLines(agent)) {
    const message = parseMessage(line);
    if (message) {
      strayLines = 0;
      listener.onMessage();
      yield message;
    } else {
      const error = new UnreadableOutputError(line);
      if (/^\{\s*"(?:jsonrpc|id|method)"/.test(line) || ++strayLines > mostStrayLines) throw error;
      listener.onStrayLine(error);
    }
  }
}

async function* readLines({ output }: AgentProcess): AsyncGenerator<string> {
  let unfinished = "";
  for await (const chunk of output.setEncoding("utf8")) {
    const [first, ...others]: string[] = chunk.split("\n");
    const lines = [unfinished + first, ...others];
    unfinished = lines.pop() ?? "";
    if (unfinished.length > longestMessage) throw new UnreadableOutputError(unfinished);
    yield* lines.map((line) => line.trim()).filter(Boolean);
  }
}

function parseMessage(line: string): AnyMessage | undefined {
  try {
    const value = JSON.parse(line);
    return value?.jsonrpc === "2.0" ? value : undefined;
  } catch {
    return undefined;
  }
}
