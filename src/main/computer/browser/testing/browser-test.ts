import { mkdir, mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { test as base } from "vitest";
import { openWebSite } from "../../../../../tests/support/web-site.ts";
import { openTestBrowser } from "./test-browser.ts";

/** The tests of a file share one real browser and one site; each begins without tabs. */
export const test = base
  // biome-ignore lint/correctness/noEmptyPattern: the pattern tells vitest what a fixture needs.
  .extend("site", { scope: "file" }, async ({}, { onCleanup }) => {
    const site = await openWebSite();
    onCleanup(() => site.close());
    return site;
  })
  // biome-ignore lint/correctness/noEmptyPattern: as above.
  .extend("shared", { scope: "file" }, async ({}, { onCleanup }) => {
    const folder = await mkdtemp(join(tmpdir(), "web-"));
    await mkdir(join(folder, "project"));
    const browser = openTestBrowser(folder);
    onCleanup(async () => {
      await browser.manager.dispose();
      await rm(folder, { recursive: true, force: true, maxRetries: 5 });
    });
    return browser;
  })
  .extend("browser", ({ shared, site }, { onCleanup }) => {
    site.requests.length = 0;
    onCleanup(() => {
      for (const { id } of shared.manager.tabs) shared.manager.closeTab(id);
    });
    return shared;
  });
