import { callAsText, expression } from "../../../shared/call-as-text.ts";
import type { FromWorker, ScriptBridge } from "./protocol.ts";
import { workerSource } from "./worker-program.ts";

/** Workers inherit the policy. Unlike a page they have no WebRTC, no navigation and no dialogs. */
const policy = "default-src 'none'; script-src 'unsafe-eval'; worker-src blob:";

export const scriptPageHtml = `<!doctype html><meta http-equiv="Content-Security-Policy" content="${policy}"><title>Tavrino computer script</title>`;

/** Gives the page its global `orvaneScript`. */
export const bridgeSource = `globalThis.orvaneScript = ${callAsText(createBridge, workerSource, expression("sendToHost"))}`;

/** It is the page, never a script, that says which run a message belongs to. */
function createBridge(source: string, sendToHost: (text: string) => void): ScriptBridge {
  const address = URL.createObjectURL(new Blob([source], { type: "text/javascript" }));
  const workers = new Map<string, Worker>();
  return {
    start(runId, code) {
      const worker = new Worker(address);
      const send = (message: FromWorker) => sendToHost(JSON.stringify({ runId, message }));
      workers.set(runId, worker);
      worker.onmessage = ({ data }) => send(data);
      worker.onerror = ({ message }) =>
        send({ kind: "end", outcome: { ok: false, error: message ?? "the script could not be started" } });
      worker.postMessage(code);
    },
    answer: (runId, outcome) => workers.get(runId)?.postMessage(outcome),
    stop(runId) {
      workers.get(runId)?.terminate();
      workers.delete(runId);
    },
  };
}
