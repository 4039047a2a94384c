/*
 * Runs a test browser against test sites and files on disk to check which loads are refused, to
 * whom, and what a server still gets to see. The browser's own open call takes the agent's path,
 * where a refusal rejects the call, while navigation through the manager takes the person's.
 * Refusals of loads that a page starts itself surface later as the tab's error, so the tests poll
 * for that before they look at recorded requests or open tabs.
 */
import { symlink, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { pathToFileURL } from "node:url";
import { describe, expect } from "vitest";
import { redirectTo, type WebSite } from "../../../../tests/support/web-site.ts";
import { LoadRules } from "./load-rules.ts";
import { test } from "./testing/browser-test.ts";
import type { TestBrowser } from "./testing/test-browser.ts";

const blocked = '"bank.localhost" is on the agent\'s blocked sites list';
const bankRequests = (site: WebSite) => site.requests.filter(({ host }) => host.endsWith("bank"));
/**
 * Returns a function so that polling reads the error afresh. It looks at the first tab, which is
 * the opener when there are pop-ups, and gives an empty string while there is no error.
 */
const errorOf = (browser: TestBrowser) => () => browser.manager.tabs[0]?.error ?? "";

/** Opens the address as the person, and waits for the page. */
async function visit(browser: TestBrowser, address: string): Promise<void> {
  await browser.manager.navigate(address);
  // Address and loading flag are checked together, so that an idle previous page can't pass for
  // the new one.
  await expect.poll(() => browser.manager.tab().info).toMatchObject({ url: address, loading: false });
}

describe("blocked sites", () => {
  test("what such a site's page has made itself counts as the site", () => {
    const rules = new LoadRules({
      blockedSites: () => ["bank.localhost"],
      fileAccess: async () => ({ isKnown: false, isPrivate: false }),
    });
    expect(rules.siteRefusal("blob:https://bank.localhost/5f1c")).toContain(blocked);
  });

  // A row holds a name, a function that builds the start page's HTML around the bank's address,
  // and a mouse button where the click needs a special one.
  test.for<[string, (bank: string, site: WebSite) => string, string?]>([
    ["a link", (bank) => `<a href="${bank}">Go</a>`],
    ["a redirect", (bank, site) => `<a href="${site.add(redirectTo(bank), "b")}">Go</a>`],
    ["a frame", (bank) => `<button onclick="f.src='${bank}'">Go</button><iframe id="f"></iframe>`],
    [
      "a frame in another site's frame",
      (bank, site) =>
        `<button onclick="f.src='${site.add(`<iframe src="${bank}"></iframe>`, "b")}'">Go</button><iframe id="f"></iframe>`,
    ],
    ["a pop-up", (bank) => `<button onclick="window.open('${bank}')">Go</button>`],
    ["a link without an opener", (bank) => `<a href="${bank}" target="_blank" rel="noopener">Go</a>`],
    ["a middle click", (bank) => `<a href="${bank}">Go</a>`, "middle"],
    [
      "a prerendered link",
      (bank) => `<a href="${bank}">Go</a><script type="speculationrules">
        { "prerender": [{ "urls": ["${bank}"] }], "prefetch": [{ "urls": ["${bank}"] }] }</script>`,
    ],
  ])("the site's server sees nothing of %s", async ([, html, button], { browser, site }) => {
    const start = site.add(html(site.address("/account", "www.bank"), site));
    await browser.open(start);
    await browser.call("click", { ref: "e1", button });
    // Waiting for the refusal comes first: an empty request list would prove nothing before the
    // click had taken effect.
    await expect.poll(errorOf(browser)).toContain(blocked);
    expect(bankRequests(site)).toEqual([]);
    expect(browser.manager.state.tabs.map(({ url }) => url)).toEqual([start]);
  });

  test("the person may open one, but no agent may use that tab or go back to it", async ({
    browser,
    site,
  }) => {
    // The word stands in both the title and a console message, so a leak through the tab list or
    // the console can be noticed.
    const bank = site.add("<title>Balance 12</title><script>console.log('Balance')</script>", "bank");
    await expect(browser.open(bank)).rejects.toThrow(blocked);
    expect(bankRequests(site)).toEqual([]);
    await visit(browser, bank);
    for (const [tool, input] of [
      ["snapshot"],
      ["screenshot"],
      ["read_text"],
      ["console"],
      ["wait", { text: "Balance" }],
      ["click", { x: 1, y: 1 }],
      ["press_key", { key: "Tab" }],
      ["evaluate", { code: "1" }],
      ["tab", { action: "reload" }],
    ] as const) {
      await expect(browser.call(tool, input), tool).rejects.toThrow(blocked);
    }
    expect(await browser.call("tabs")).not.toContain("Balance");

    // This puts the bank one step back in the tab's history. The requests of the person's visit
    // are then cleared, so that later ones stand out.
    await browser.open(site.add('<button onclick="history.back()">Back</button>'));
    site.requests.length = 0;
    // A tab keeps its console entries when it navigates, with the address of the page that wrote
    // them, so the bank's message is still stored and has to be held back.
    expect(await browser.call("console")).not.toContain("Balance");
    await expect(browser.call("tab", { action: "back" })).rejects.toThrow(blocked);
    await browser.call("click", { ref: "e1" });
    await expect.poll(errorOf(browser)).toContain(blocked);
    // The browser asks for a site's icon by itself, so that request says nothing about the page.
    expect(bankRequests(site).filter(({ path }) => path !== "/favicon.ico")).toEqual([]);
    // The person's own way back still works, which shows that the refusals left the history entry
    // intact.
    await browser.manager.command("back");
    await expect.poll(() => browser.manager.tab().info.title).toBe("Balance 12");
  });

  /** The person opens the bank, which installs a worker that passes every request on. Returns its address. */
  async function installWorker(browser: TestBrowser, site: WebSite, host = "app.bank"): Promise<string> {
    // Because the worker forwards what it receives, a page load that reached it would show up in
    // the site's requests.
    const worker = "onfetch = (event) => event.respondWith(fetch(event.request))";
    site.add(
      (response) => response.setHeader("content-type", "text/javascript").end(worker),
      host,
      "/worker.js",
    );
    const address = site.add("<title>Bank</title>", host);
    await visit(browser, address);
    // Waits until the worker is active. The last step swaps the registration object for a plain
    // number as the result.
    await browser.read(
      "navigator.serviceWorker.register('/worker.js').then(() => navigator.serviceWorker.ready).then(() => 1)",
    );
    return address;
  }

  test("the site's service worker gets no request, and other sites keep theirs", async ({
    browser,
    site,
  }) => {
    const shop = await installWorker(browser, site, "shop");
    const bank = await installWorker(browser, site);
    const start = site.add(`<a href="${bank}">Go</a>`);
    await browser.open(start);
    site.requests.length = 0;
    await browser.call("click", { ref: "e1" });
    await expect.poll(errorOf(browser)).toContain(blocked);
    // Compares paths, so that requests for the worker's script don't count, just those for the
    // bank's page.
    expect(bankRequests(site).filter(({ path }) => bank.endsWith(path))).toEqual([]);
    expect(browser.manager.tab().info.url).toBe(start);
    await browser.open(shop);
    // The shop is the control: its page must still be run by its worker after the bank's was kept
    // out.
    expect(await browser.read("navigator.serviceWorker.controller !== null")).toBe(true);
  });

  test("a page from a worker that was installed after the agent's action is not left open", async ({
    browser,
    site,
  }) => {
    const bank = await installWorker(browser, site);
    await visit(browser, site.add(`<a href="${bank}">Go</a>`));
    // Starts the agent's 20 seconds directly, and the click then goes straight to the page without
    // a tool call.
    browser.manager.tab().touch();
    await browser.manager.tab().page.click({ x: 15, y: 15 }, "left", 1);
    await expect.poll(() => browser.manager.tab().info).toMatchObject({ url: "about:blank", loading: false });
    expect(errorOf(browser)()).toContain(blocked);
  });
});

describe("local files", () => {
  const write = async (path: string, text: string) => {
    await writeFile(path, text);
    return pathToFileURL(path).href;
  };

  test("an agent opens a project's files, but neither private ones nor others", async ({ browser }) => {
    const { project, folder } = browser;
    const outside = await write(join(folder, "key.txt"), "KEY");
    // The link lies inside the project but its target doesn't. Access goes by the real path, so it
    // must be refused like the target itself.
    await symlink(join(folder, "key.txt"), join(project, "link.txt"));
    const env = await write(join(project, ".env"), "TOKEN");
    await write(join(project, "second.html"), "<title>Second</title>");
    await expect(browser.open(outside)).rejects.toThrow("only open local files inside a project");
    await expect(browser.open(env.replace(".env", "link.txt"))).rejects.toThrow("only open local files");
    await expect(browser.open(env)).rejects.toThrow(".tavrinoignore");

    await browser.open(
      await write(join(project, "first.html"), `<a href="${outside}">Out</a><a href="second.html">In</a>`),
    );
    await browser.call("click", { ref: "e1" });
    // The asking page is a local file here, yet the text is the same: a target outside the known
    // folders gets this refusal too.
    await expect.poll(errorOf(browser)).toContain("Web pages cannot open local files");
    await browser.call("click", { ref: "e2" });
    await expect.poll(() => browser.manager.tab().info.title).toBe("Second");

    await visit(browser, env);
    await expect(browser.call("read_text")).rejects.toThrow(".tavrinoignore");
  });

  test("a project's page embeds only the project's files, whoever opens it", async ({ browser }) => {
    const { project, folder } = browser;
    const script = await write(join(folder, "outside.js"), "loaded.push('outside')");
    const key = await write(join(folder, "key.txt"), "KEY");
    await write(join(project, "inside.js"), "loaded.push('inside')");
    await write(join(project, ".env"), "TOKEN");
    const html = `<script>loaded = []</script><script src="${script}"></script><script src="inside.js"></script>
      <iframe src="${key}"></iframe><iframe src=".env"></iframe>`;
    await visit(browser, await write(join(project, "embeds.html"), html));
    // The person opened this page, but it lies in a project, so the exemption for a person's own
    // pages doesn't apply and the outside script is refused.
    expect(await browser.read("loaded")).toEqual(["inside"]);
    // The private file is inside the project, but a frame would show its text, so it is refused
    // even for the person.
    expect(String(await browser.manager.tab().page.runInEveryFrame("document.body?.innerText"))).not.toMatch(
      /KEY|TOKEN/,
    );

    // A saved page from elsewhere is the person's own affair.
    await visit(browser, await write(join(folder, "saved.html"), html));
    // The relative "inside.js" now points into the outer folder, where no such file was written,
    // so just the script with the full address runs.
    expect(await browser.read("loaded")).toEqual(["outside"]);
  });

  test.for(["link", "redirect"])(
    "a web page's %s to a project's file is refused",
    async (kind, { browser, site }) => {
      const file = await write(join(browser.project, "page.html"), "<title>Local</title>");
      // For the redirect, the link leads to a web address that answers with the file's, so the
      // refusal has to come at the second step.
      await browser.open(site.add(`<a href="${kind === "link" ? file : site.add(redirectTo(file))}">Go</a>`));
      await browser.call("click", { ref: "e1" });
      await expect.poll(errorOf(browser)).toContain("Web pages cannot open local files");
      expect(browser.manager.tab().info.title).not.toBe("Local");
    },
  );
});

describe("pop-ups", () => {
  test("a pop-up keeps its form data and its opener, and may close itself", async ({ browser, site }) => {
    const signIn = site.add(
      `<button onclick="opener.postMessage('signed in', '*'); window.close()">Allow</button>`,
      "b",
    );
    await browser.open(
      site.add(`<form method="post" target="popup" action="${signIn}"><input type="hidden" name="state" value="42">
        <button>Sign in</button></form><script>onmessage = ({ data }) => (document.title = data)</script>`),
    );
    await browser.call("click", { ref: "e1" });
    await expect.poll(() => browser.manager.tab().info).toMatchObject({ url: signIn, loading: false });
    // The posted body proves that the pop-up received the form's own request and not a fresh load
    // of the same address.
    expect(site.requests).toContainEqual(
      expect.objectContaining({ host: "b", method: "POST", body: "state=42" }),
    );
    // A new snapshot is needed because "e1" must now mean the pop-up's button, not the opener's.
    await browser.call("snapshot");
    await browser.call("click", { ref: "e1" });
    await expect.poll(() => browser.manager.state.tabs.map(({ title }) => title)).toEqual(["signed in"]);
  });

  test("a blank pop-up that its opener writes into becomes a tab", async ({ browser, site }) => {
    await browser.open(
      site.add(`<button onclick="window.open().document.write('<h1>Receipt</h1>')">Print</button>`),
    );
    await browser.call("click", { ref: "e1" });
    await expect.poll(() => browser.manager.tabs.length).toBe(2);
    expect(await browser.call("read_text")).toBe("Receipt");
  });

  test("a flood of pop-ups ends after three", async ({ browser, site }) => {
    const advert = site.add("<title>Buy</title>", "b");
    await browser.manager.navigate(
      site.add(`<script>for (let n = 0; n < 6; n++) window.open("${advert}")</script>`),
    );
    // Of the six calls, three take a slot within the 10 seconds and the other three find none. The
    // error belongs to the opener, which is the first tab and is therefore sliced off below.
    await expect.poll(errorOf(browser)).toContain("too many");
    const titles = () => browser.manager.state.tabs.slice(1).map(({ title }) => title);
    await expect.poll(titles).toEqual(["Buy", "Buy", "Buy"]);
  });
});
