/*
 * Serves pages from a table of paths and records every request once its body has been read. Pages
 * can be added while the server runs, since the table is consulted at each request. The table
 * knows paths only, so a page is there under every host name.
 */
import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";

/**
 * A string is the page's HTML; a function must end the response itself.
 */
type Route = string | ((response: ServerResponse, request: IncomingMessage) => void);

interface SeenRequest {
  readonly host: string;
  readonly method: string;
  readonly path: string;
  readonly body: string;
}

export type WebSite = Awaited<ReturnType<typeof openWebSite>>;

/** Web pages on the loopback address. Each name before ".localhost" is a site of its own to the browser. */
export async function openWebSite() {
  const routes = new Map<string, Route>();
  const requests: SeenRequest[] = [];
  const server = createServer(async (request, response) => {
    // With the host header "a.localhost:4000" the recorded host is "a".
    const { hostname, pathname } = new URL(request.url ?? "/", `http://${request.headers.host}`);
    const body = await text(request);
    requests.push({
      host: hostname.replace(".localhost", ""),
      method: request.method ?? "",
      path: pathname,
      body,
    });
    // Unknown paths get a page too, never a 404.
    const route = routes.get(pathname) ?? "<title>Some page</title>";
    response.setHeader("content-type", "text/html; charset=utf-8");
    // Makes the browser ask again at each visit, so that the visit is recorded.
    response.setHeader("cache-control", "no-store");
    if (typeof route === "string") response.end(`<!doctype html>${route}`);
    else route(response, request);
  });
  await once(server.listen(0, "127.0.0.1"), "listening");
  const { port } = server.address() as AddressInfo;
  const address = (path: string, host = "a") => `http://${host}.localhost:${port}${path}`;
  return {
    requests,
    address,
    /** Adds a page and returns its address. */
    add(route: Route, host = "a", path = `/page-${routes.size}`): string {
      // The default path counts the routes so far: "/page-0", then "/page-1".
      routes.set(path, route);
      return address(path, host);
    },
    close(): void {
      server.closeAllConnections();
      server.close();
    },
  };
}

export const redirectTo = (location: string) => (response: ServerResponse) =>
  response.writeHead(302, { location }).end();
