/*
 * Gives tests a download server whose content and faults they control through two maps keyed by
 * file name. Both maps are read anew for each request, so a test can change them while the server
 * runs. Disposing it also ends connections that were deliberately left hanging.
 */
import { once } from "node:events";
import { createServer as createHttpServer, type RequestListener } from "node:http";
import { createServer as createHttpsServer, type ServerOptions } from "node:https";
import type { AddressInfo } from "node:net";

/** After half of the file the connection is cut, or falls silent. */
export type Interruption = "cut" | "silence";

/** Serves files from memory on the loopback address; over https when it is given a certificate. */
export async function openFileServer(certificate?: ServerOptions) {
  const files = new Map<string, Uint8Array>();
  const interruptions = new Map<string, Interruption>();
  const serve: RequestListener = ({ url = "" }, response) => {
    const name = decodeURIComponent(url.slice(1));
    const data = files.get(name);
    const interruption = interruptions.get(name);
    if (!data) return void response.writeHead(404).end();
    response.writeHead(200, { "Content-Length": data.length });
    if (!interruption) return void response.end(data);
    // The header has promised the full length, so the client can tell that bytes are missing; of 5
    // bytes it gets 2. The cut waits for the write callback, so that the half is handed over
    // first. On silence the response is left open.
    response.write(data.subarray(0, data.length >> 1), () => interruption === "cut" && response.destroy());
  };
  const server = certificate ? createHttpsServer(certificate, serve) : createHttpServer(serve);
  // Port 0 lets the system pick a free one, so servers can run side by side.
  await once(server.listen(0, "127.0.0.1"), "listening");
  return {
    url: `${certificate ? "https" : "http"}://127.0.0.1:${(server.address() as AddressInfo).port}`,
    files,
    interruptions,
    async [Symbol.asyncDispose]() {
      const closed = once(server.close(), "close");
      // A server closes only once its connections have ended, and a silent one would hold it open
      // for good.
      server.closeAllConnections();
      await closed;
    },
  };
}
