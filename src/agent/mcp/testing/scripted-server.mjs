// An MCP server over stdio whose tools misbehave on request. With "stubborn" it ignores every request to end.
import { createInterface } from "node:readline";

// The handler replaces the default end at SIGTERM, and the timer keeps the process running after
// its input has ended. That leaves SIGKILL.
if (process.argv.includes("stubborn")) {
  process.on("SIGTERM", () => {});
  setInterval(() => {}, 1_000);
}

const say = (text = "", isError = false) => ({ content: [{ type: "text", text }], isError });
const send = (message = {}) => process.stdout.write(`${JSON.stringify({ jsonrpc: "2.0", ...message })}\n`);
/**
 * Never settles, so a call that returns it gets no answer, while later requests are still handled.
 */
const never = new Promise(() => {});

/** @type {Record<string, () => unknown>} */
const tools = {
  pid: () => say(String(process.pid)),
  token: () => say(process.env.TOKEN ?? ""),
  fail: () => say("no such page", true),
  drawing: () => ({ content: [{ type: "image", data: "PHN2Zy8+", mimeType: "image/svg+xml" }] }),
  structure: () => ({ content: [], structuredContent: { count: 2 } }),
  // Breaks the protocol, in which `content` is a list.
  nonsense: () => ({ content: "no list" }),
  hang: () => never,
  "until.signal": () => new Promise((resolve) => process.once("SIGUSR2", () => resolve(say("released")))),
  // The new tool shows up in the next "tools/list", which reads the keys afresh. The notification
  // goes out before the answer to this call.
  grow() {
    tools.grown = () => say("new");
    send({ method: "notifications/tools/list_changed" });
    return say("grew");
  },
  flood() {
    // One line without an end, longer than the 10,000,000 that `maxMessageBytes` allows.
    process.stdout.write("x".repeat(11_000_000));
    return never;
  },
  // Leaves a last line with the token on the error output, then exits with code 3.
  die() {
    console.error(`out of luck with ${process.env.TOKEN}`);
    process.exit(3);
  },
};

/** @type {Record<string, (params: { name: string, protocolVersion: string }) => unknown>} */
const methods = {
  initialize: ({ protocolVersion }) => ({
    protocolVersion,
    capabilities: { tools: { listChanged: true } },
    serverInfo: { name: "scripted", version: "1" },
  }),
  "tools/list": () => ({
    tools: Object.keys(tools).map((name) => ({ name, inputSchema: { type: "object" } })),
  }),
  "tools/call": ({ name }) => tools[name]?.(),
};

createInterface({ input: process.stdin }).on("line", async (line) => {
  const { id, method, params } = JSON.parse(line);
  // Notifications have no id and get no answer.
  if (id !== undefined) send({ id, result: await methods[method]?.(params) });
});
