import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateDisplay, type PrivateDisplay } from "../../../tests/support/private-display.ts";
import { BrowserProcess } from "./browser-process.ts";
import { findBrowser } from "./find-browser.ts";

let display: PrivateDisplay;
let profileFolder: string;

beforeAll(async () => {
  display = await openPrivateDisplay();
  process.env.DISPLAY = display.name;
  profileFolder = await mkdtemp(join(tmpdir(), "browser-"));
});

afterAll(async () => {
  await display.close();
  await rm(profileFolder, { recursive: true, force: true });
});

const start = () =>
  BrowserProcess.start(findBrowser() ?? "chromium", {
    applicationName: "Sample",
    profileFolder,
    locale: "pt-BR",
  });

test("a browser starts without a window, opens one when asked, and ends", async () => {
  const browser = await start();
  const { targetInfos } = await browser.pipe.browser.send("Target.getTargets");
  expect(targetInfos).toEqual([]);

  const opened = new Promise<string>((resolve) => {
    browser.pipe.browser.on("Target.targetCreated", ({ targetInfo }) => resolve(targetInfo.url));
  });
  await browser.pipe.browser.send("Target.setDiscoverTargets", { discover: true });
  await browser.openWindow("https://page.sample.invalid/");
  expect(await opened).toBe("https://page.sample.invalid/");

  await browser.dispose();
  expect(await browser.ended).toBe("closed");
  await expect(browser.pipe.browser.send("Browser.getVersion")).rejects.toThrow("the browser has ended");
});

test("a new browser waits for one that is still ending", async () => {
  const former = await start();
  await former.pipe.browser.send("Browser.getVersion");
  const ending = former.dispose();
  const browser = await start();
  await ending;
  expect((await browser.pipe.browser.send("Browser.getVersion")).product).toMatch(/Chrom|Edg/);
  await browser.dispose();
});
