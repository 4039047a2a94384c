import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { describe, expect, onTestFinished, vi } from "vitest";
import { redirectTo } from "../../../../tests/support/web-site.ts";
import { ChromiumWebPage } from "../../../desktop/chromium/web/chromium-web-page.ts";
import type { DesktopWindow } from "../../../desktop/desktop.ts";
import { isProcessAlive } from "../../../shared/node/is-process-alive.ts";
import type { BrowserHost } from "./browser-manager.ts";
import { test } from "./testing/browser-test.ts";
import { openTestBrowser } from "./testing/test-browser.ts";

/** Far longer than a test may take: whatever ends under it has not waited for the limit. */
const noLimit = { limitMs: 600_000 };

async function openOwnBrowser(host: Partial<BrowserHost> = {}, lingerMs?: number) {
  const folder = await mkdtemp(join(tmpdir(), "web-"));
  const browser = openTestBrowser(folder, host, { lingerMs });
  onTestFinished(async () => {
    await browser.manager.dispose();
    vi.unstubAllEnvs();
    await rm(folder, { recursive: true, force: true, maxRetries: 5 });
  });
  return browser;
}

describe("a page costs at most one call", () => {
  test("an endless script is ended at the time limit", async ({ browser, site }) => {
    await browser.open(site.add('<button onclick="for (;;);">Loop</button>'));
    const looping = browser.call("evaluate", { code: "for (;;);" }, { limitMs: 2_000 });
    await expect(looping).rejects.toThrow("2 saniye içinde yanıt vermedi");
    expect(await browser.call("read_text")).toBe("Loop");
  });

  test("Stop ends a call that waits for a silent server, and the page works on", async ({
    browser,
    site,
  }) => {
    await browser.open(site.add("Before"));
    const stop = new AbortController();
    const silent = site.add(() => stop.abort(new Error("Stopped")));
    await expect(
      browser.call("navigate", { url: silent }, { ...noLimit, signal: stop.signal }),
    ).rejects.toThrow("Stopped");
    expect(await browser.call("read_text", {}, noLimit)).toBe("Before");
  });

  test("the person can leave a page that loops", async ({ browser, site }) => {
    await browser.manager.navigate(site.add("<script>console.log('looping'); for (;;);</script>"));
    await expect.poll(() => browser.manager.tab().console).toHaveLength(1);
    await browser.manager.navigate(site.add("<title>Free</title>"));
    await expect.poll(() => browser.manager.tab().info.title).toBe("Free");
  });

  test.for(["for (;;) alert('Call us');", "setInterval(() => confirm('Stay?'));"])(
    "a page that keeps asking can be left: %s",
    async (script, { browser, site }) => {
      const [asking, away] = [site.add(`<script>${script}</script>`), site.add("<title>Away</title>")];
      const open = async () => {
        void browser.manager.navigate(asking);
        await expect.poll(() => browser.manager.activeTab?.page.dialog).toBeDefined();
      };
      await open();
      await browser.manager.navigate(away);
      await expect.poll(() => browser.manager.tab().info).toMatchObject({ title: "Away", loading: false });
      await open();
      expect(await browser.open(away)).toContain("Sayfa: Away");
    },
  );

  test("a page that is being replaced is read once the next one is there", async ({ browser, site }) => {
    const last = 12;
    const path = "/steps";
    const script = `const step = Number(location.search.slice(1)) + 1;
      if (step <= ${last}) setTimeout(() => location.replace("?" + step), step); else document.title = "Last"`;
    await browser.manager.navigate(site.add(`<script>${script}</script>`, "a", path));
    await vi.waitUntil(async () => (await browser.call("snapshot")).startsWith("Last"), 20_000);
  });

  test("a document that has lost our scripts gets them again", async ({ browser, site }) => {
    await browser.open(site.add("Before"));
    const { target } = await (browser.manager.tab().page as ChromiumWebPage).connect();
    await target.session.send("Page.removeScriptToEvaluateOnNewDocument", { identifier: "1" });
    const next = site.add(async (response) => {
      response.setHeader("content-type", "text/html").write("<title>Next</title>");
      await target.frames.run("0");
      response.end();
    });
    await browser.manager.navigate(next);
    await expect.poll(() => browser.manager.tab().info.title).toBe("Next");
  });

  test("a page that never ends has its title at once", async ({ browser, site }) => {
    const endless = site.add((response) => response.write("<!doctype html><title>Endless</title>And so on"));
    await browser.manager.navigate(endless);
    await expect.poll(() => browser.manager.tab().info).toMatchObject({ title: "Endless", loading: true });
  });

  test("a frame that a page adds on its load event still counts as loading", async ({ browser, site }) => {
    let hasAnswered = false;
    const frame = site.add(async (response) => {
      await wait(300);
      hasAnswered = true;
      response.end();
    });
    const addFrame = `document.body.append(Object.assign(document.createElement("iframe"), { src: "${frame}" }))`;
    await browser.open(site.add(`<script>onload = () => ${addFrame}</script>`));
    expect(hasAnswered).toBe(true);
  });

  test("an alert is accepted, but a question is left to the person", async ({ browser, site }) => {
    await browser.open(
      site.add(`<button onclick="alert('Hi'); document.title = confirm('Delete all?')">Delete</button>
        <script>onbeforeunload = (event) => event.preventDefault()</script>`),
    );
    await expect(browser.call("click", { ref: "e1" }, noLimit)).rejects.toThrow('soruyor: "Delete all?"');
    await expect(browser.call("snapshot", {}, noLimit)).rejects.toThrow("request_user_takeover");
    browser.manager.tab().page.answerDialog(true);
    expect(await browser.call("snapshot")).toMatch(/^Sayfa bir uyarı gösterdi: "Hi"\.\ntrue — /);
    expect(await browser.open(site.add("<title>Left</title>"))).toContain("Sayfa: Left");
  });

  test("a crashed page says so, and a reload brings it back", async ({ browser, site }) => {
    await browser.open(site.add("Alive", "crash"));
    const pending = browser.call(
      "evaluate",
      { code: "console.log('waits'); new Promise(() => {})" },
      noLimit,
    );
    await expect.poll(() => browser.manager.tab().console).toHaveLength(1);
    // Only the browser's own addresses can crash a page on purpose, and no caller can reach them.
    const crashing = browser.manager.tab().page.load("chrome://crash");
    await Promise.allSettled([crashing, pending]);
    await expect(pending).rejects.toThrow("Page crashed");
    await expect(browser.call("read_text", {}, noLimit)).rejects.toThrow("Page crashed");
    // The panel's error line takes room from the page.
    const processId = browser.processId();
    browser.manager.tab().page.resize({ width: 900, height: 700 });
    await browser.call("tab", { action: "reload" });
    await expect.poll(() => browser.call("read_text")).toBe("Alive");
    expect(await browser.read("innerWidth")).toBe(900);
    expect(browser.processId()).toBe(processId);
  });

  test("a page that can't be loaded gives the reason, and no agent reads the error page", async ({
    browser,
    site,
  }) => {
    const broken = site.add((response) => response.destroy());
    await expect(browser.open(broken)).rejects.toThrow(`Could not open page: ERR_EMPTY_RESPONSE (${broken})`);
    await expect.poll(() => browser.call("snapshot").catch(String)).toContain("ERR_EMPTY_RESPONSE");
    await browser.open(site.add(`<a href="${broken}">Go</a>`));
    await browser.call("click", { ref: "e1" });
    await expect
      .poll(() => browser.manager.tab().info)
      .toMatchObject({ url: broken, error: `ERR_EMPTY_RESPONSE (${broken})` });
  });
});

test.for([
  "fetch('/locked')",
  "navigator.credentials.get({ publicKey: { challenge: new Uint8Array(16) } })",
  "navigator.mediaDevices.getDisplayMedia()",
  "print()",
])("%s opens no invisible dialog that blocks the page", async (code, { browser, site }) => {
  site.add((response) => response.writeHead(401, { "www-authenticate": "Basic" }).end(), "a", "/locked");
  await browser.open(
    site.add(`<button onclick="if (!clicks++) ${code}">Go</button><script>clicks = 0</script>`),
  );
  for (let click = 0; click < 3; click++) await browser.call("click", { ref: "e1" }, { pauseFactor: 0.2 });
  expect(await browser.read("clicks")).toBe(3);
});

describe("the browser's process", () => {
  test("after its death every tab shows the crash, and a reload starts it again", async ({ site }) => {
    const browser = await openOwnBrowser();
    await browser.open(site.add("Alive"));
    process.kill(browser.processId() ?? Number.NaN, "SIGKILL");
    await expect.poll(() => browser.manager.tab().error).toContain("Page crashed");
    await browser.manager.command("reload");
    await expect.poll(() => browser.call("read_text")).toBe("Alive");
    expect(browser.manager.tab().error).toBeUndefined();
  });

  test("it ends with the last tab, keeps sign-ins, and forgets them when asked", async ({ site }) => {
    const browser = await openOwnBrowser({}, 1_000);
    const page = site.add("Shop");
    const signIn = () =>
      browser.read("document.cookie = 'a=1'; document.cookie = 'b=2; max-age=999'; localStorage.c = 3");
    const kept = () => browser.read("[...document.cookie.split('; ').sort(), localStorage.c].join()");
    const closeAndWait = async () => {
      const processId = browser.processId() ?? Number.NaN;
      await browser.call("tab", { action: "close" });
      await expect.poll(() => isProcessAlive(processId)).toBe(false);
    };
    await browser.open(page);
    await signIn();
    await closeAndWait();
    await browser.open(page);
    expect(await kept()).toBe("a=1,b=2,3");

    await browser.manager.clearData();
    await expect.poll(kept).toBe(",");
    await signIn();
    await closeAndWait();
    await browser.manager.clearData();
    await browser.open(page);
    expect(await kept()).toBe(",");
  });

  test("no link, frame, redirect or pop-up starts a program of the desktop, and no permission is granted", async ({
    site,
  }) => {
    const browser = await openOwnBrowser();
    const programs = join(browser.folder, "programs");
    await mkdir(programs);
    for (const name of ["xdg-open", "xdg-email"]) {
      await writeFile(join(programs, name), `#!/bin/sh\ntouch "$0.started"\n`, { mode: 0o755 });
    }
    vi.stubEnv("PATH", `${programs}:${process.env.PATH}`);
    const mail = "mailto:ada@example.com";
    const start = site.add(`<a href="${mail}">Link</a>
      <button onclick="f.src = '${site.add(redirectTo("news:all"))}'">Frame</button>
      <button onclick="window.open('${mail}')">Pop-up</button>
      <a href="${site.add(redirectTo(mail))}">Redirect</a><iframe id="f"></iframe>`);
    const worker = "onfetch = (event) => event.respondWith(fetch(event.request))";
    site.add(
      (response) => response.setHeader("content-type", "text/javascript").end(worker),
      "a",
      "/worker.js",
    );
    await browser.open(start);
    const processId = browser.processId();
    const clickAll = async () => {
      for (const ref of ["e1", "e2", "e3"]) expect(await browser.call("click", { ref })).toContain(start);
    };
    const states =
      "Promise.all(['camera', 'geolocation', 'clipboard-read'].map(async (name) => (await navigator.permissions.query({ name })).state))";
    expect(await browser.read(states)).toEqual(["denied", "denied", "denied"]);
    await clickAll();
    await browser.read(
      "navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready).then(() => 1)",
    );
    await browser.open(start);
    await clickAll();
    await browser.call("click", { ref: "e4" });
    await expect.poll(() => browser.manager.tab().error).toContain(mail);
    expect(browser.manager.tabs).toHaveLength(1);
    await browser.open(start);
    expect(browser.processId()).toBe(processId);
    await browser.manager.dispose();
    expect(await readdir(programs)).toEqual(["xdg-email", "xdg-open"]);
  });
});

test("a download goes where the person says, or nowhere; an agent's click opens no file dialog", async ({
  site,
}) => {
  const answers: (string | undefined)[] = [];
  const pickSavePath = vi.fn(async (_: object) => answers.shift());
  const pickFiles = vi.fn(async () => []);
  const browser = await openOwnBrowser({ pickSavePath, pickFiles });
  const saved = join(browser.folder, "saved.txt");
  answers.push(undefined, join(browser.folder, "missing", "file.txt"), saved);
  const file = site.add((response) =>
    response.setHeader("content-disposition", "attachment; filename=bill.txt").end("42"),
  );
  await browser.open(
    site.add(`<a href="${file}">Bill</a><input type="file"><a href="${file}" target="_blank">Bill</a>`),
  );
  // The browser may report these a moment after the click.
  let told = await browser.call("click", { ref: "e2" });
  const waitUntilTold = (text: string) =>
    expect.poll(async () => (told += await browser.call("snapshot"))).toContain(text);
  await waitUntilTold("Dosyayı yalnızca kullanıcı seçebilir");
  told = await browser.call("navigate", { url: file });
  expect(told).toContain("Bu adres bir sayfa açmadı");
  await waitUntilTold('İndirme başladı: "bill.txt"');
  await expect.poll(() => pickSavePath.mock.calls[0]?.[0]).toMatchObject({ defaultPath: "bill.txt" });
  await browser.call("click", { ref: "e1" });
  await expect.poll(() => browser.manager.tab().error).toContain("Could not download bill.txt");
  await browser.call("click", { ref: "e3" });
  await expect.poll(() => readFile(saved, "utf8")).toBe("42");
  await expect
    .poll(() => readdir(join(browser.folder, "Partitions/orvane-browser/Pending downloads")))
    .toEqual([]);
  await expect.poll(() => browser.manager.tabs).toHaveLength(1);
  expect(pickFiles).not.toHaveBeenCalled();
});

test("a download that its server breaks off says so", async ({ site }) => {
  const browser = await openOwnBrowser({ pickSavePath: async () => join(browser.folder, "saved.txt") });
  const file = site.add((response) => {
    response.writeHead(200, {
      "content-disposition": "attachment; filename=bill.txt",
      "content-length": "1000",
    });
    response.write("42", () => setTimeout(() => response.destroy(), 100));
  });
  await browser.open(site.add(`<a href="${file}">Bill</a>`));
  await browser.call("click", { ref: "e1" });
  await expect
    .poll(() => browser.manager.tab().error)
    .toBe("Could not download bill.txt: The connection to the server was lost.");
});

test("a file input gets several files only if it asks for them", async ({ site }) => {
  const paths: string[] = [];
  const browser = await openOwnBrowser({
    pickFiles: async (isMultiple) => (isMultiple ? paths : paths.slice(1)),
  });
  paths.push(join(browser.folder, "a.txt"), join(browser.folder, "b.txt"));
  await Promise.all(paths.map((path) => writeFile(path, "")));
  await browser.open(site.add('<input id="one" type="file"><input id="many" type="file" multiple>'));
  const page = browser.manager.tab().page as ChromiumWebPage;
  for (const [id, names] of Object.entries({ one: "b.txt", many: "a.txt,b.txt" })) {
    page.noteInput("person");
    const expression = `new Promise((resolve) => {
      ${id}.onchange = () => resolve([...${id}.files].map((file) => file.name).join());
      ${id}.click();
    })`;
    const options = { expression, userGesture: true, awaitPromise: true };
    expect((await page.connection?.target.session.send("Runtime.evaluate", options))?.result.value).toBe(
      names,
    );
  }
});

test("the developer tools open again right after they were closed", async ({ browser, site }) => {
  await browser.open(site.add("Page"));
  const { browser: running, target } = await (browser.manager.tab().page as ChromiumWebPage).connect();
  const targetIds = new Set<string | undefined>();
  for (let round = 0; round < 3; round++) {
    const tools = new ChromiumWebPage({
      browser: async () => running,
      async openDeveloperTools() {},
      onClosing() {},
    });
    await running.openDeveloperTools(target, tools);
    targetIds.add(tools.connection?.target.id);
    tools.close();
  }
  expect(targetIds.size).toBe(3);
});

test("when the shown hand-over is answered, an earlier one that still waits is shown again", ({
  browser: { manager },
}) => {
  manager.beginHandOver({ threadId: "first", reason: "Sign in" });
  manager.beginHandOver({ threadId: "second", reason: "Pay" });
  expect(manager.state.takeover?.reason).toBe("Pay");
  manager.endHandOver("second");
  expect(manager.state.takeover?.reason).toBe("Sign in");
  manager.endHandOver("first");
  expect(manager.state.takeover).toBeNull();
});

test("the page moves to the focused window, and to another one when that has no room for it", async () => {
  const windows = [
    { id: 1, isFocused: false },
    { id: 2, isFocused: true },
  ] as DesktopWindow[];
  const { manager } = await openOwnBrowser({ windows: () => windows });
  const { page } = await manager.newTab();
  const widthAfter = (windowId: number, width: number | null) => {
    manager.setBounds(windowId, width === null ? null : { x: 0, y: 0, width, height: 500 });
    return page.size.width;
  };
  expect(widthAfter(1, 700)).toBe(700);
  expect(widthAfter(2, 800)).toBe(800);
  expect(widthAfter(1, 750)).toBe(800);
  expect(widthAfter(2, null)).toBe(750);
});
