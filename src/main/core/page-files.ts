import { readFile } from "node:fs/promises";
import { extname, join, sep } from "node:path";
import type { PageRequest, PageResponse } from "../../desktop/desktop.ts";

const contentTypes: Readonly<Record<string, string>> = {
  ".html": "text/html; charset=utf-8",
  ".js": "text/javascript; charset=utf-8",
  ".mjs": "text/javascript; charset=utf-8",
  ".css": "text/css; charset=utf-8",
  ".json": "application/json",
  ".map": "application/json",
  ".svg": "image/svg+xml",
  ".png": "image/png",
  ".jpg": "image/jpeg",
  ".ico": "image/x-icon",
  ".ttf": "font/ttf",
  ".woff": "font/woff",
  ".woff2": "font/woff2",
  ".wasm": "application/wasm",
};

/**
 * A page runs the application's own scripts and nothing else, whatever text of a model or a
 * repository it shows, and loads nothing from elsewhere. The editor writes its styles into the page.
 */
const contentPolicy = [
  "default-src 'none'",
  "script-src 'self'",
  "style-src 'self' 'unsafe-inline'",
  "img-src 'self' data: blob:",
  "media-src 'self' data: blob:",
  "font-src 'self' data:",
  "connect-src 'self'",
  "worker-src 'self'",
  "base-uri 'none'",
  "form-action 'none'",
  "frame-ancestors 'none'",
].join("; ");

/** Answers the application's own scheme from the folder of the built interface. */
export const servePageFiles =
  (folder: string) =>
  async ({ method, address }: PageRequest): Promise<PageResponse> => {
    const url = new URL(address);
    if (url.host !== "renderer" || method !== "GET") return refusal(404, "Not found");
    let path: string;
    try {
      path = decodeURIComponent(url.pathname);
    } catch {
      return refusal(400, "Bad request");
    }
    const file = join(folder, path === "/" ? "index.html" : path);
    if (!file.startsWith(folder + sep) || file.includes("\0")) return refusal(403, "Forbidden");
    try {
      const body = await readFile(file);
      const contentType = contentTypes[extname(file).toLowerCase()] ?? "application/octet-stream";
      return {
        status: 200,
        headers: {
          "content-type": contentType,
          "x-content-type-options": "nosniff",
          "content-security-policy": contentPolicy,
        },
        body,
      };
    } catch {
      return refusal(404, "Not found");
    }
  };

const refusal = (status: number, text: string): PageResponse => ({
  status,
  headers: { "content-type": "text/plain; charset=utf-8" },
  body: new TextEncoder().encode(text),
});
