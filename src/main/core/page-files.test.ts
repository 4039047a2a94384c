/*
 * Requests pages from a temporary folder and checks the status and content type. Files beside the
 * served folder show that no address reaches outside it.
 */
import { mkdir, mkdtemp, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import { servePageFiles } from "./page-files.ts";

const parent = await mkdtemp(join(tmpdir(), "pages-"));
const folder = join(parent, "page");
await mkdir(join(folder, "assets"), { recursive: true });
await writeFile(join(folder, "index.html"), "<p>start</p>");
await writeFile(join(folder, "assets", "a b.css"), "p {}");
await writeFile(join(parent, "secret.txt"), "secret");
// Its path begins with the served folder's own path, so only a comparison that includes the
// separator refuses it.
await mkdir(join(parent, "page-other"));
await writeFile(join(parent, "page-other", "x.js"), "");
const serve = servePageFiles(folder);

// The URL parser leaves ..%2f alone, and decoding then turns it into ../, so these rows reach the
// folder check. %zz can't be decoded, and assets is a folder, which can't be read as a file.
test.each([
  ["orvane-app://renderer/", 200, "text/html; charset=utf-8"],
  ["orvane-app://renderer/?quick=1", 200, "text/html; charset=utf-8"],
  ["orvane-app://renderer/assets/a%20b.css", 200, "text/css; charset=utf-8"],
  ["orvane-app://renderer/..%2fsecret.txt", 403],
  ["orvane-app://renderer/..%2fpage-other/x.js", 403],
  ["orvane-app://renderer/%00", 403],
  ["orvane-app://renderer/%zz", 400],
  ["orvane-app://renderer/assets", 404],
  ["orvane-app://other/index.html", 404],
])("%s answers %i", async (address, status, contentType?: string) => {
  const response = await serve({ method: "GET", address });
  expect(response.status).toBe(status);
  if (contentType) expect(response.headers["content-type"]).toBe(contentType);
});
