/*
 * Drives a real browser on a private display and checks its whole life: start, opening a window,
 * ending, and restarting while the former one still exits. The tests share one display and one
 * profile folder, and since a profile admits a single browser at a time, each test ends what it
 * started. Page tests go through `openPage`, which hands out a DevTools session and leaves the
 * clean-up to the end of the test. Only the test of the window flags needs no browser.
 */
import { once } from "node:events";
import { mkdtemp, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeAll, expect, onTestFinished, test } from "vitest";
import { openPrivateDisplay, type PrivateDisplay } from "../../../tests/support/private-display.ts";
import { windowFlags } from "./browser-flags.ts";
import { BrowserProcess } from "./browser-process.ts";
import { findBrowser } from "./find-browser.ts";

let display: PrivateDisplay;
let profileFolder: string;

beforeAll(async () => {
  display = await openPrivateDisplay();
  // Must be set before the first start: the browser inherits this environment, and `hasX11` is
  // read from it.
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

  // Listens before discovery is turned on, so that the event can't be missed. The first target
  // settles the promise; the empty list above shows that it can't be an older one.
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

// The tests may run as root, where they would never see the window of an ordinary user.
test.each([true, false])("a window has no warning bar, and only root has no sandbox (root: %s)", (isRoot) => {
  const machine = { platform: "linux", isRoot, hasX11: true, sharedMemoryBytes: 2 ** 30 } as const;
  const flags = windowFlags("https://page.sample.invalid/", profileFolder, machine);
  expect(flags).toContain("--test-type");
  expect(flags.includes("--no-sandbox")).toBe(isRoot);
});

test("a new browser waits for one that is still ending", async () => {
  const former = await start();
  // `start` resolves at the spawn. An answer shows that the former browser is really up before it
  // is told to end.
  await former.pipe.browser.send("Browser.getVersion");
  // Not awaited, so that the next start meets a browser that is still exiting.
  const ending = former.dispose();
  const browser = await start();
  await ending;
  // A browser that had handed over to the former one would have exited and could not answer.
  expect((await browser.pipe.browser.send("Browser.getVersion")).product).toMatch(/Chrom|Edg/);
  await browser.dispose();
});

async function openPage() {
  const browser = await start();
  onTestFinished(() => browser.dispose());
  const { pipe } = browser;
  const { targetId } = await pipe.browser.send("Target.createTarget", { url: "about:blank" });
  const { sessionId } = await pipe.browser.send("Target.attachToTarget", { targetId, flatten: true });
  return pipe.session(sessionId);
}

test.each([
  ["Page.close", "closed"],
  ["Page.crash", "crashed"],
] as const)("a pending call is rejected after %s", async (command, reason) => {
  const page = await openPage();
  // The promise never settles, so only the end of the page can finish this call.
  const pending = page.send("Runtime.evaluate", { expression: "new Promise(() => {})", awaitPromise: true });
  // Its answer shows that the page has already received the pending call.
  await page.send("Runtime.evaluate", { expression: "1" });
  page.post(command);
  await expect(pending).rejects.toThrow(reason);
});

test("the windows' browser reaches a page server on loopback, and resolves no other name", async () => {
  const server = createServer((_, response) => response.end("page")).listen(0, "127.0.0.1");
  onTestFinished(() => void server.close());
  await once(server, "listening");
  const { port } = server.address() as AddressInfo;
  const page = await openPage();
  // `errorText` is undefined when the navigation succeeds.
  const failureOf = async (host: string) =>
    (await page.send("Page.navigate", { url: `http://${host}:${port}/` })).errorText;
  expect(await failureOf("localhost")).toBeUndefined();
  expect(await failureOf("127.0.0.1")).toBeUndefined();
  // Without the rule this name would lead to the same server.
  expect(await failureOf("other.localhost")).toBe("net::ERR_NAME_NOT_RESOLVED");
});
