/*
 * Serves a blank page and the files of one folder from a local server and opens that page in an
 * empty browser window. The caller gets the page and an async dispose that takes down window,
 * server and profile together.
 */
import { once } from "node:events";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { createServer, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { extname, join } from "node:path";
import { openEmptyWindow } from "./empty-window.ts";

/**
 * Browsers refuse a module script that lacks a JavaScript type. Extensions not listed here are
 * sent as a font.
 */
const contentTypes: Readonly<Record<string, string>> = {
  ".js": "text/javascript",
  ".mjs": "text/javascript",
  ".css": "text/css",
};

/** A page with nothing of the application, which can load a library's folder. `stream` answers "/stream". */
export async function openBarePage(
  display: string,
  folder: string,
  stream?: (response: ServerResponse) => void,
) {
  const server = createServer(({ url = "/" }, response) => {
    if (url === "/stream") return stream?.(response);
    if (url === "/") return void response.setHeader("content-type", "text/html").end("<!doctype html><body>");
    readFile(join(folder, url)).then(
      (body) => response.setHeader("content-type", contentTypes[extname(url)] ?? "font/ttf").end(body),
      () => response.writeHead(404).end(),
    );
  }).listen(0, "127.0.0.1");
  // Port 0 lets the system choose, so the port is known only once the server listens.
  await once(server, "listening");
  const profile = await mkdtemp(join(tmpdir(), "bare-page-"));
  const window = await openEmptyWindow(profile, display);
  await window.page.goto(`http://127.0.0.1:${(server.address() as AddressInfo).port}/`);
  return {
    page: window.page,
    async [Symbol.asyncDispose]() {
      await window.close();
      // An endless "/stream" answer would keep the server open, so its connections are cut first.
      server.closeAllConnections();
      server.close();
      await rm(profile, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
