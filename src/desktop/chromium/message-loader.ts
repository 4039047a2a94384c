import type { ToPage } from "./page-messages.ts";

/** The name under which pages get `loaderWorkerScript`, beside the messages themselves. */
export const loaderWorkerName = "loader.js";

/** Replies without messages when it can't load the address. */
export const loaderWorkerScript = `onmessage = async ({ data: address }) =>
  postMessage({ address, messages: await fetch(address).then((response) => response.json()).catch(() => {}) });`;

type Loaded = readonly ToPage[] | undefined;

/**
 * Returns the function with which a page fetches a list of messages; its result is undefined after a failure.
 * Lists that follow each other closely, such as a terminal's flood of output, are fetched and parsed by a
 * worker: that would take the page's own thread as long as showing them.
 *
 * Serialised into the page: it may use nothing but its arguments.
 */
export function createMessageLoader(workerName: string): (address: string) => Promise<Loaded> {
  const floodMs = 1_000;
  const waiting = new Map<string, (messages: Loaded) => void>();
  /** Set for as long as the flood lasts. */
  let floodTimer: number | undefined;
  let worker: Worker | undefined;

  const endWorker = () => {
    worker?.terminate();
    worker = undefined;
    for (const resolve of waiting.values()) resolve(undefined);
  };
  const extendFlood = () => {
    window.clearTimeout(floodTimer);
    floodTimer = window.setTimeout(() => {
      if (waiting.size > 0) return extendFlood();
      floodTimer = undefined;
      endWorker();
    }, floodMs);
  };
  const loadInWorker = (url: URL) =>
    new Promise<Loaded>((resolve) => {
      waiting.set(url.href, resolve);
      worker ??= Object.assign(new Worker(new URL(workerName, url)), {
        onmessage: ({ data }: MessageEvent) => waiting.get(data.address)?.(data.messages),
        onerror: endWorker,
      });
      worker.postMessage(url.href);
    }).finally(() => waiting.delete(url.href));

  return async (address) => {
    const url = new URL(address, location.href);
    const isFlood = floodTimer !== undefined;
    extendFlood();
    try {
      return (isFlood ? await loadInWorker(url) : undefined) ?? (await (await fetch(url)).json());
    } catch {
      return undefined;
    }
  };
}
