// An agent for what real ones can't be made to do. The last line of each prompt is the list of its steps as JSON;
// SCRIPT holds its behaviour before that, and LOG names the file in which it records what it receives.
import { spawn } from "node:child_process";
import { appendFileSync } from "node:fs";
import { createInterface } from "node:readline";

const { session = {}, errors = {}, silentAt = [], exitAt } = JSON.parse(process.env.SCRIPT ?? "{}");
const sessionId = "session";
/** @type {Map<unknown, (result: unknown) => void>} */
const waiting = new Map();
let onCancel = () => {};

const record = (/** @type {object} */ entry) =>
  appendFileSync(process.env.LOG ?? "", `${JSON.stringify({ pid: process.pid, ...entry })}\n`);
const write = (/** @type {string} */ line) =>
  new Promise((resolve) => process.stdout.write(`${line}\n`, resolve));
const send = (/** @type {object} */ message) => write(JSON.stringify({ jsonrpc: "2.0", ...message }));

function exit(/** @type {string} */ lastWords) {
  return new Promise(() => process.stderr.write(lastWords, () => process.exit(3)));
}

/** After a pause, so that each piece travels alone. */
async function sayTime() {
  await new Promise((resolve) => setTimeout(resolve, 200));
  const update = { sessionUpdate: "agent_message_chunk", content: { type: "text", text: ` ${Date.now()}` } };
  await send({ method: "session/update", params: { sessionId, update } });
}

/** Returns the answer to the prompt. */
async function act(/** @type {string} */ prompt) {
  for (const step of JSON.parse(prompt.split("\n").at(-1) ?? "")) {
    if (step.update) await send({ method: "session/update", params: { sessionId, update: step.update } });
    if (step.ask) {
      const id = `request ${waiting.size}`;
      const answer = new Promise((resolve) => waiting.set(id, resolve));
      const options = (step.options ?? ["allow_always", "allow_once", "reject_once"]).map(
        (/** @type {string} */ kind) => ({ kind, optionId: kind, name: kind }),
      );
      await send({
        id,
        method: "session/request_permission",
        params: { sessionId, toolCall: step.ask, options },
      });
      await answer;
    }
    if (step.tellTime) await sayTime();
    if (step.write) await write(step.write);
    if (step.spawn)
      record({ child: spawn("sh", ["-c", step.spawn], { detached: true, stdio: "ignore" }).pid });
    if (step.exit) await exit(step.exit);
    if (step.waitFor === "cancel") await new Promise((resolve) => (onCancel = () => resolve(undefined)));
    if (step.waitFor === "ever") await new Promise(() => {});
    if (step.answer) return step.answer;
  }
  return { result: { stopReason: "end_turn" } };
}

createInterface({ input: process.stdin }).on("line", async (line) => {
  const { id, method, params, result } = JSON.parse(line);
  record({ method, params, result });
  if (!method) return waiting.get(id)?.(result);
  if (method === "session/cancel") return onCancel();
  if (method === exitAt) return exit("first\nsecond\nthird\n");
  if (silentAt.includes(method)) return;
  if (errors[method]) return send({ id, error: errors[method] });
  if (method === "session/prompt") return send({ id, ...(await act(params.prompt[0].text)) });
  const results = { initialize: { protocolVersion: 1 }, "session/new": { sessionId, ...session } };
  return send({ id, result: Reflect.get(results, method) ?? {} });
});
