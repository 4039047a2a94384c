import { once } from "node:events";
import { createServer, type IncomingMessage } from "node:http";
import type { AddressInfo } from "node:net";
import { callbackPage } from "./callback-page.ts";

/** Waits on this computer's loopback address for the browser to come back from the gateway's page. */
export interface CallbackServer {
  readonly port: number;
  /** The one-time code, or null when the person declined. Only the first one counts. */
  readonly code: Promise<string | null>;
  /** Ends every connection too. */
  close(): void;
}

/** Only requests that carry `state` are accepted. */
export async function openCallbackServer(state: string): Promise<CallbackServer> {
  let settle = (_code: string | null) => {};
  const code = new Promise<string | null>((resolve) => {
    settle = resolve;
  });
  const server = createServer((request, response) => {
    const callback = readCallback(request, port, state);
    if ("refusal" in callback) {
      response.writeHead(callback.refusal, { Connection: "close" }).end();
      return;
    }
    // The server ends soon after the code is known, and the page has to be out before.
    response.once("close", () => settle(callback.code));
    response
      .writeHead(200, {
        "Content-Type": "text/html; charset=utf-8",
        "Cache-Control": "no-store",
        "Content-Security-Policy": "default-src 'none'; style-src 'unsafe-inline'",
        Connection: "close",
      })
      .end(callbackPage(callback.code !== null));
  });
  server.listen(0, "127.0.0.1");
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  return {
    port,
    code,
    close() {
      server.close();
      server.closeAllConnections();
    },
  };
}

type Callback = { readonly code: string | null } | { readonly refusal: 400 | 404 };

function readCallback({ method, headers, url = "" }: IncomingMessage, port: number, state: string): Callback {
  const host = `127.0.0.1:${port}`;
  // Another Host header means DNS rebinding: a foreign page whose name now resolves to loopback.
  if (method !== "GET" || headers.host !== host) return { refusal: 400 };
  if (!URL.canParse(url, `http://${host}`)) return { refusal: 404 };
  const { pathname, searchParams } = new URL(url, `http://${host}`);
  if (pathname !== "/callback" || searchParams.get("state") !== state) return { refusal: 404 };
  const code = searchParams.get("code") ?? "";
  return { code: code.length >= 20 && code.length <= 200 ? code : null };
}
