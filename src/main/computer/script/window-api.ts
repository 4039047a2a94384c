/*
 * Turns a script's method calls on one window into messages over the channel. Actions become
 * `step` calls with plain fields, and queries run here, in the worker, over a fresh list of
 * elements. Waiting is done by reading that list again until a condition holds or the time is up.
 * Methods that change the page compare the window's title before and after the action.
 */
import type { ScriptChannel } from "./protocol.ts";
import type { Queries, ScriptElement } from "./queries.ts";

export interface WindowApiParts extends ScriptChannel {
  readonly queries: Queries;
  sleep(ms: number): Promise<void>;
}

/**
 * The object for one window of an application. The function's text runs in a script's worker, so it uses
 * nothing from outside itself.
 */
export function windowApi({ call, log, sleep, queries }: WindowApiParts, app: string, index: number) {
  type Options = { readonly timeout?: unknown } | undefined;
  // `app` and `window` come last, so options from a script can't redirect the call to another
  // window.
  const ask = (method: string, args?: object) => call(method, { ...args, app, window: index });
  const step = async (action: string, fields?: object) => {
    await ask("step", { step: { action, ...fields } });
  };
  const elements = async (options?: object) => (await ask("elements", options)) as ScriptElement[];
  const title = async () => queries.titleOf(await elements());
  // Accepts any nesting: `(["File", "Export"], "PDF")` becomes File, Export, PDF.
  const pathOf = (parts: unknown[]) => parts.flat(Number.POSITIVE_INFINITY).map(String);
  // A missing timeout means the usual one, text such as "x" becomes 0, and 60000 is cut to 30000.
  const limitOf = (options: Options, usualMs: number) =>
    Math.min(Number(options?.timeout ?? usualMs) || 0, 30_000);
  const noMatch = (seen: ScriptElement[], query: unknown) =>
    `nothing matches ${queries.describe(query)} in ${app}.${queries.whatIsThere(seen, query)}`;

  // Checks a target from a script and copies just the known fields. An `id` wins over `x` and `y`,
  // so an element that also has a position is addressed by its number. Null ends in the same error
  // as any other unusable target.
  function asTarget(target: unknown): { element?: number; label?: string; x?: number; y?: number } {
    if (typeof target === "number") return { element: target };
    const { id, label, x, y } = (target ?? {}) as Readonly<Record<string, unknown>>;
    if (typeof id === "number") {
      return { element: id, ...(typeof label === "string" && { label: label.slice(0, 120) }) };
    }
    if (typeof x === "number" && typeof y === "number") return { x, y };
    throw new Error("target must be an element (or its number) or {x, y}");
  }
  // Leaving the target out is fine here, but a target that is given and unusable still throws.
  const ifGiven = (target: unknown) => (target == null ? {} : asTarget(target));

  /** Returns the last reading, which is the wanted one unless the time has run out. */
  async function poll<Value>(
    read: () => Promise<Value>,
    isDone: (value: Value) => boolean,
    limitMs: number,
    pauseMs: number,
  ) {
    const deadline = Date.now() + limitMs;
    for (;;) {
      const value = await read();
      // The time is checked after a reading, so even a limit of 0 reads once. A pause may overrun
      // the limit: with 1 ms and a pause of 300, the second reading comes after about 300 ms and
      // is the last.
      if (isDone(value) || Date.now() >= deadline) return value;
      await sleep(pauseMs);
    }
  }

  /** The helper has waited for the window to stop changing. This only waits for a late title. */
  async function changePage(act: () => Promise<void>, options: Options): Promise<string> {
    // Must be read before the action, or a quick change would go unnoticed.
    const before = await title();
    await act();
    const after = await poll(title, (now) => now !== before, limitOf(options, 2_000), 250);
    // An unchanged title is logged and not thrown, since the action itself may well have worked.
    if (after === before) {
      const shown = JSON.stringify(before.slice(0, 80));
      log(`the window title did not change (${shown}); the view may have changed in place`);
    }
    return after;
  }

  return Object.freeze({
    app,
    index,
    elements,
    title,
    tree: (options?: object) => ask("tree", options),
    screenshot: () => ask("screenshot"),
    menuItems: (...parts: unknown[]) => ask("menuItems", { path: pathOf(parts) }),

    find: async (query: unknown) => queries.find(await elements(), query),
    // The error describes the same reading that was searched, so it can't contradict the result.
    async findOne(query: unknown) {
      const seen = await elements();
      const [found] = queries.find(seen, query);
      if (!found) throw new Error(noMatch(seen, query));
      return found;
    },
    async waitFor(query: unknown, options: Options) {
      const limitMs = limitOf(options, 8_000);
      const seen = await poll(elements, (now) => queries.find(now, query).length > 0, limitMs, 300);
      // `poll` also returns when the time is up, so the last reading has to be searched again.
      const [found] = queries.find(seen, query);
      if (!found) throw new Error(`waited ${limitMs} ms; ${noMatch(seen, query)}`);
      return found;
    },
    async waitUntilGone(query: unknown, options: Options) {
      const limitMs = limitOf(options, 8_000);
      const isGone = (seen: ScriptElement[]) => queries.find(seen, query).length === 0;
      // The same holds here: the last reading decides, not the fact that `poll` returned.
      if (!isGone(await poll(elements, isGone, limitMs, 300))) {
        throw new Error(`still there after ${limitMs} ms: ${queries.describe(query)}`);
      }
    },

    navigate: (target: unknown, options: Options) =>
      changePage(() => step("click", asTarget(target)), options),
    go: (address: unknown, options: Options) =>
      changePage(() => step("go", { url: String(address) }), options),
    // `asTarget` throws at once. Being async turns that into a rejection, which a script can
    // handle with `catch`.
    click: async (target: unknown) => step("click", asTarget(target)),
    doubleClick: async (target: unknown) => step("double_click", asTarget(target)),
    rightClick: async (target: unknown) => step("right_click", asTarget(target)),
    setValue: async (target: unknown, value: unknown) =>
      step("set_value", { ...asTarget(target), value: String(value) }),
    type: async (text: unknown, target: unknown) => step("type", { text: String(text), ...ifGiven(target) }),
    paste: async (text: unknown, target: unknown) =>
      step("paste", { text: String(text), ...ifGiven(target) }),
    selectText: async (target: unknown, text: unknown) =>
      step("select_text", { ...asTarget(target), text: String(text ?? "") }),
    key: (chord: unknown) => step("key", { key: String(chord) }),
    scroll: async (direction: unknown, amount: unknown, target: unknown) =>
      step("scroll", { direction: direction ?? "down", amount: amount ?? 5, ...ifGiven(target) }),
    // Takes two points and no elements, unlike the methods that go through `asTarget`.
    drag: async (from: Record<string, unknown>, to: Record<string, unknown>) =>
      step("drag", { x: from.x, y: from.y, to_x: to.x, to_y: to.y }),
    perform: async (target: unknown, name: unknown) =>
      step("perform", { ...asTarget(target), name: String(name) }),
    activate: () => step("activate"),
    menu: (...parts: unknown[]) => step("menu", { path: pathOf(parts) }),
  });
}
