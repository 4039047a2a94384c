import type { Protocol } from "devtools-protocol";
import type { PageHost, PageResponse } from "../desktop.ts";
import { appAddressPattern, isAppAddress, toAppAddress } from "./app-address.ts";
import { type DevToolsSession, sentAsBytes } from "./devtools-pipe.ts";
import { loaderWorkerName, loaderWorkerScript } from "./message-loader.ts";
import { messageFolder, type PageConnection } from "./page-connection.ts";
import { encodeList, type PreparedMessage } from "./prepared-message.ts";

export interface RequestSources {
  /** The host of each origin. */
  readonly hosts: ReadonlyMap<string, PageHost>;
  readonly pages: ReadonlyMap<string, PageConnection>;
  /** Messages on their way to a page, by name. */
  readonly files: ReadonlyMap<string, readonly PreparedMessage[]>;
  /** Frame sources for a page, by name. Each request waits for the next frame. */
  readonly feeds: ReadonlyMap<string, () => Promise<Buffer>>;
}

/**
 * Pages may neither open browser windows nor request devices, for which the browser would show its own
 * picker.
 */
const documentHeaders = {
  "content-security-policy": "sandbox allow-scripts allow-same-origin allow-forms allow-modals",
  "permissions-policy": "usb=(), serial=(), hid=(), bluetooth=(), midi=(), display-capture=()",
};

/** Serves the application's pages, and blocks navigation of their windows to other addresses. */
export async function answerRequests(browser: DevToolsSession, sources: RequestSources): Promise<void> {
  browser.on("Fetch.requestPaused", async (paused) => {
    const { requestId, request, frameId, resourceType } = paused;
    const isDocument = resourceType === "Document";
    const page = sources.pages.get(frameId);
    if (isDocument && page && !page.mayLoad(request.url)) {
      // With this error reason the current document stays in place.
      browser.post("Fetch.failRequest", { requestId, errorReason: "Aborted" });
    } else if (isAppAddress(request.url) || new URL(request.url).pathname.startsWith(messageFolder)) {
      const response = await findResponse(paused, sources);
      browser.post("Fetch.fulfillRequest", {
        requestId,
        responseCode: response.status,
        responseHeaders: listHeaders(response.headers, isDocument ? documentHeaders : {}),
        body: sentAsBytes(response.body),
      });
    } else {
      browser.post("Fetch.continueRequest", { requestId });
    }
  });
  await browser.send("Fetch.enable", {
    patterns: [
      { urlPattern: appAddressPattern },
      // A page of the development server fetches its large messages from that server's address.
      { urlPattern: `http://127.0.0.1:*${messageFolder}*` },
      { urlPattern: "*", resourceType: "Document" },
    ],
  });
}

async function findResponse(
  { request, frameId }: Protocol.Fetch.RequestPausedEvent,
  sources: RequestSources,
): Promise<PageResponse> {
  const { origin, pathname } = new URL(request.url);
  if (pathname.startsWith(messageFolder) && sources.pages.has(frameId)) {
    const name = pathname.slice(messageFolder.length);
    const feed = sources.feeds.get(name);
    if (feed) return { status: 200, headers: { "content-type": "image/jpeg" }, body: await feed() };
    const messages = sources.files.get(name);
    if (messages) {
      return {
        status: 200,
        headers: { "content-type": "application/json" },
        body: await encodeList(messages),
      };
    }
    if (name === loaderWorkerName) {
      return {
        status: 200,
        headers: { "content-type": "text/javascript" },
        body: Buffer.from(loaderWorkerScript),
      };
    }
  }
  const host = sources.hosts.get(origin);
  const { method } = request;
  if (host) return host.serve({ method, address: toAppAddress(request.url) });
  return { status: 404, headers: {}, body: Buffer.from("Not found") };
}

function listHeaders(...sets: Readonly<Record<string, string>>[]): Protocol.Fetch.HeaderEntry[] {
  return sets.flatMap((headers) => Object.entries(headers)).map(([name, value]) => ({ name, value }));
}
