/*
 * Defines the browser tools that read, scroll, hover or wait. A run gets unchecked model input and
 * a BrowserCall, turns the fields into usable values with the tool-inputs helpers, and works
 * mostly through call.page. Scroll and hover resolve refs to a target before they act, and answer
 * through call.report. The text of browser_read_text and the console lines pass through
 * page.hideSecrets before the model sees them.
 */
import { setTimeout as wait } from "node:timers/promises";
import { type BrowserToolDefinition, joinLines, snapshotLines } from "./browser-call.ts";
import { clamp, clipText, finiteNumber, parseSnapshotRef, tabIdParam } from "./tool-inputs.ts";

/**
 * The cap applies after the filters, so entries that are dropped take none of the 80 places, and
 * the last ones in the list stay.
 */
const shownConsoleEntries = 80;

/** The tools that every mode allows. */
export const readingTools: readonly BrowserToolDefinition[] = [
  {
    name: "browser_snapshot",
    description:
      "Read the current page of Tavrino's built-in browser as a list: headings and every visible interactive element with a ref (e1, e2…). Use refs with browser_click, browser_type and browser_select. Prefer this over screenshots: it is faster, cheaper and exact. Refs change when the page changes, so take a new snapshot after navigation.",
    properties: {
      ...tabIdParam,
      full: { type: "boolean", description: "Include elements far below the viewport too." },
    },
    async run(input, call) {
      call.mark("Snapshot");
      const snapshot = await call.page.snapshot(input.full === true);
      // The end of the range is height minus viewport: a page of 2000 px in a viewport of 800 px
      // ends at 1200. A page shorter than its viewport gives 0 instead of a negative number.
      const { y, height, viewport } = snapshot.scroll;
      return joinLines(
        `${snapshot.title} — ${snapshot.url}`,
        `Kaydırma: ${y}/${Math.max(0, height - viewport)} px`,
        snapshotLines(snapshot),
        snapshot.truncated && "… (liste kısaltıldı)",
      );
    },
  },
  {
    name: "browser_screenshot",
    description:
      "See the built-in browser's page as an image (layout, images, charts, visual bugs). Coordinates in the image are page coordinates for browser_click with x/y. Use browser_snapshot first when you only need text or buttons.",
    properties: tabIdParam,
    async run(_, call) {
      call.mark("Screenshot");
      const { png, width, height } = await call.page.screenshot();
      const { title, url } = call.page.tab.info;
      const caption = `Görüntü ${width}×${height}; koordinatlar doğrudan browser_click x/y için geçerli.`;
      return [
        { type: "text", text: `${title} — ${url}\n${caption}` },
        { type: "image", data: Buffer.from(png).toString("base64"), mediaType: "image/png" },
      ];
    },
  },
  {
    name: "browser_read_text",
    description:
      "Read the visible text of the page's main content, or of one element by ref (articles, search results, error messages, tables). Up to 20,000 characters.",
    properties: { ...tabIdParam, ref: { type: "string" } },
    async run(input, call) {
      call.mark("ReadText");
      const { text, length } = await call.page.text(parseSnapshotRef(input.ref));
      // length counts the whole text and text is the part that came back, so 25,000 characters
      // with 20,000 returned leave 5,000. It is worked out before hideSecrets, which may change
      // the length.
      const rest = length - text.length;
      return joinLines(await call.page.hideSecrets(text), rest > 0 && `…(${rest} karakter daha)`);
    },
  },
  {
    name: "browser_tabs",
    description: "List the built-in browser's tabs with their ids, titles and addresses.",
    properties: {},
    async run(_, { browser }) {
      // The refusal check is asynchronous, so the lines are built together and Promise.all keeps
      // them in tab order. A refusal takes the place of both title and address.
      const lines = browser.tabs.map(async (tab) => {
        const { id, title, url, loading } = tab.info;
        const page = (await browser.rules.shownPageRefusal(url)) ?? `${title} — ${url}`;
        return `${tab === browser.activeTab ? "*" : " "} ${id}  ${page}${loading ? " (yükleniyor)" : ""}`;
      });
      return (await Promise.all(lines)).join("\n") || "Açık sekme yok.";
    },
  },
  {
    name: "browser_console",
    description: "Read the page's recent console messages (up to 200), to debug a web app you are building.",
    properties: { ...tabIdParam, only_errors: { type: "boolean" } },
    async run(input, { browser, page }) {
      // The entries come straight from the tab, so the page is checked here first. They carry
      // addresses of their own, which the filter below checks one by one.
      await page.assertAllowed();
      const lines = page.tab.console
        .filter(({ address }) => browser.rules.siteRefusal(address) === undefined)
        .filter(({ level }) => input.only_errors !== true || level === "error" || level === "warning")
        .slice(-shownConsoleEntries)
        .map(({ level, text, source }) => `[${level}] ${text}${source.length > 1 ? `  (${source})` : ""}`);
      return lines.length === 0 ? "Konsol boş." : page.hideSecrets(lines.join("\n"));
    },
  },
  {
    name: "browser_scroll",
    description:
      "Scroll the page (or the scrollable area under an element) up, down, left or right. amount is in pixels (default: most of a screen).",
    properties: {
      ...tabIdParam,
      direction: { type: "string", enum: ["up", "down", "left", "right"] },
      amount: { type: "number" },
      ref: { type: "string" },
    },
    required: ["direction"],
    async run({ direction, ...input }, call) {
      call.mark("Scroll");
      // The direction alone sets the sign: an amount of -300 is raised to 20, and a missing or
      // non-numeric one becomes 650.
      const amount = clamp(finiteNumber(input.amount) ?? 650, 20, 10_000);
      const distance = direction === "up" || direction === "left" ? -amount : amount;
      const isSideways = direction === "left" || direction === "right";
      const ref = parseSnapshotRef(input.ref);
      const point = ref === undefined ? undefined : await call.page.target({ ref });
      const { moved, y, height } = await call.page.scroll(
        isSideways ? distance : 0,
        isSideways ? 0 : distance,
        point,
      );
      const isAtEnd = !isSideways && moved === 0;
      return call.report(
        isAtEnd ? "Daha fazla kaydırılamıyor (sayfanın ucunda)." : `Kaydırıldı: ${y}/${height} px.`,
      );
    },
  },
  {
    name: "browser_hover",
    description: "Move the mouse over an element (by ref) or a point, to open hover menus or tooltips.",
    properties: { ...tabIdParam, ref: { type: "string" }, x: { type: "number" }, y: { type: "number" } },
    async run(input, call) {
      call.mark("Hover");
      const ref = parseSnapshotRef(input.ref);
      // A missing coordinate counts as 0, so without ref, x and y the target is the top left
      // corner. A ref wins over coordinates.
      const point = { x: finiteNumber(input.x) ?? 0, y: finiteNumber(input.y) ?? 0 };
      const element = await call.page.target(ref === undefined ? point : { ref });
      await call.page.hover(element);
      return call.report(`Fare ${element.description} üzerinde.`);
    },
  },
  {
    name: "browser_wait",
    description: "Wait until some text appears on the page (up to 30 s), or for a number of milliseconds.",
    properties: { ...tabIdParam, text: { type: "string" }, ms: { type: "number" } },
    async run(input, call) {
      call.mark("Wait");
      const { page, signal } = call;
      const text = clipText(input.text, 300);
      // Without ms, a text gets 15 s and a plain pause 1 s. An ms of 0 is kept by ?? and then
      // raised to 100; 60,000 is cut to 30,000.
      const limitMs = clamp(finiteNumber(input.ms) ?? (text ? 15_000 : 1_000), 100, 30_000);
      // An empty text lands here too. The timer resolves to its second argument, which is the
      // tool's answer, and rejects when the signal aborts.
      if (!text) return wait(limitMs, "Beklendi.", { signal });
      return `"${text}" ${(await page.waitForText(text, limitMs)) ? "sayfada göründü." : "süre içinde görünmedi."}`;
    },
  },
];
