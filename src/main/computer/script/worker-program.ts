import { callAsText } from "../../../shared/call-as-text.ts";
import { type CallArguments, type FromWorker, type Outcome, scriptLimits } from "./protocol.ts";
import { createQueries } from "./queries.ts";
import { windowApi } from "./window-api.ts";

/** The source of a script's worker. The first message that it receives is the script. */
export const workerSource = callAsText(workerProgram, createQueries, windowApi, scriptLimits);

/**
 * Runs as text inside the worker, so its helpers arrive as parameters and not through the imports
 * above.
 */
function workerProgram(
  makeQueries: typeof createQueries,
  makeWindow: typeof windowApi,
  limits: typeof scriptLimits,
): void {
  // Taken before the loop below deletes the global, and from then on the way out for messages.
  const post: (message: FromWorker) => void = postMessage.bind(globalThis);
  // Through these a script could talk to other runs, start workers that have them again, or flood the page.
  for (const name of ["postMessage", "BroadcastChannel", "Worker", "close"]) {
    Reflect.deleteProperty(globalThis, name);
  }
  // Takes the next message, whatever it is, so only one receiver may wait at a time.
  const receive = <Message>() =>
    new Promise<Message>((resolve) =>
      addEventListener("message", ({ data }) => resolve(data), { once: true }),
    );

  let lastCall: Promise<unknown> = Promise.resolve();
  function call(method: string, args: CallArguments): Promise<unknown> {
    // Answers carry no id, so a call is posted only after the one before it has settled. Calls
    // made together, as in `Promise.all`, therefore run one by one.
    const result = lastCall.then(async () => {
      // The round trip through JSON drops undefined fields and functions; posting a function
      // directly would throw.
      post({ kind: "call", method, args: JSON.parse(JSON.stringify(args)) });
      const outcome = await receive<Outcome>();
      if (!outcome.ok) throw new Error(outcome.error || "call failed");
      return outcome.value;
    });
    // `allSettled` never rejects, so a failed call doesn't fail those queued behind it.
    lastCall = Promise.allSettled([result]);
    return result;
  }

  function toJson(value: unknown): string | undefined {
    try {
      return JSON.stringify(value);
    } catch {
      // It refers to itself, or holds a BigInt.
      return undefined;
    }
  }

  let logLines = 0;
  function log(...values: unknown[]): void {
    if (logLines++ >= limits.logLines) return;
    // `({ a: 1 }, 2, "b", undefined)` becomes `{"a":1} 2 b undefined`.
    const texts = values.map((value) =>
      typeof value === "string" || value instanceof Error ? String(value) : (toJson(value) ?? String(value)),
    );
    post({ kind: "log", text: texts.join(" ").slice(0, limits.logLineLength) });
  }

  const sleep = (ms: unknown) =>
    new Promise<void>((resolve) => setTimeout(resolve, Math.min(Math.max(Number(ms) || 0, 0), 30_000)));
  const parts = { call, log, sleep, queries: makeQueries() };
  const api = {
    apps: () => call("apps", {}),
    open: (target: unknown) => call("open", { target: String(target) }),
    async app(name: unknown, index: unknown = 0) {
      // The window object is bound to the id and number that come back, not to what the script
      // passed.
      const found = await call("resolve", { app: name, window: index });
      const { bundleId, window } = found as { bundleId: string; window: number };
      return makeWindow(parts, bundleId, window);
    },
    sleep,
    log,
    console: Object.freeze({ log, info: log, warn: log, error: log }),
  };

  async function run(code: string): Promise<Outcome> {
    try {
      // This constructor has no global name, so it is taken from an async function. Building the
      // function inside `try` makes a syntax error a normal failed outcome.
      const AsyncFunction = run.constructor as FunctionConstructor;
      // In a block of its own the script may declare names that the API has too.
      const value: unknown = await new AsyncFunction(...Object.keys(api), `{\n${code}\n}`)(
        ...Object.values(api),
      );
      // No return value becomes null. A BigInt has no JSON, so 5n ends as the text "5".
      const json = toJson(value ?? null);
      return { ok: true, value: json === undefined ? String(value) : JSON.parse(json) };
    } catch (error) {
      return { ok: false, error: error instanceof Error ? error.message : String(error) };
    }
  }
  void receive<string>()
    .then(run)
    .then((outcome) => post({ kind: "end", outcome }));
}
