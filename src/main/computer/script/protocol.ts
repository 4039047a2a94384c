/** What travels between a script's worker, the hidden page and the main process. */

export type CallArguments = Readonly<Record<string, unknown>>;

/** How a script reaches the computer. Whoever runs it answers its calls. */
export interface ScriptChannel {
  /** The methods are "apps", "open", "resolve", "elements", "tree", "menuItems", "screenshot" and "step". */
  call(method: string, args: CallArguments): Promise<unknown>;
  log(text: string): void;
}

export type Outcome =
  { readonly ok: true; readonly value: unknown } | { readonly ok: false; readonly error: string };

export type FromWorker =
  | { readonly kind: "call"; readonly method: string; readonly args: CallArguments }
  | { readonly kind: "log"; readonly text: string }
  | { readonly kind: "end"; readonly outcome: Outcome };

/** The page's global object, as the main process uses it. */
export interface ScriptBridge {
  start(runId: string, code: string): void;
  /** A worker has at most one call under way. */
  answer(runId: string, outcome: Outcome): void;
  stop(runId: string): void;
}

export const scriptLimits = { logLines: 200, logLineLength: 4_000 } as const;
