/*
 * Drives the built-in browser as a person and as an agent would, with pages served by a test site.
 * The form reports its events to that site and told reads the latest value back, so a check covers
 * the whole way from key or click to page. The panel draws a page on a canvas, so the tests judge
 * it by colour and aim at it by coordinates. Input through the X server comes from handsOn, which
 * allows for window frame and zoom; other steps use Playwright's own input.
 */
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { isProcessAlive } from "../src/shared/node/is-process-alive.ts";
import { runChild } from "../src/shared/node/run-child.ts";
import type { Gateway } from "../tools/gateway/gateway.ts";
import { findBarriers } from "./support/accessibility.ts";
import type { Application } from "./support/application.ts";
import { test as base, startTask } from "./support/connected-test.ts";
import { waitFor } from "./support/wait-for.ts";
import { openWebSite, type WebSite } from "./support/web-site.ts";

// biome-ignore lint/correctness/noEmptyPattern: the pattern tells vitest what a fixture needs.
const test = base.extend("site", async ({}, { onCleanup }) => {
  const site = await openWebSite();
  onCleanup(() => site.close());
  return site;
});

/**
 * A layout that addForm and the tests share: row n of the form covers n * 40 to (n + 1) * 40
 * pixels, and the order of rows has to match the order of the elements in the body. The entry
 * bill, at index 5, covers 200 to 240.
 */
const rowHeight = 40;
const rows = ["name", "password", "size", "amount", "file", "bill", "signIn", "pay"] as const;

/** Each control has a row of its own. The page reports every event to the server. */
function addForm(site: WebSite, hasPhoneLayout: boolean): string {
  const bill = site.add((response) =>
    response.setHeader("content-disposition", "attachment; filename=bill.txt").end("42"),
  );
  // A click anywhere on this blue page posts a message to the opener and closes the window, so the
  // test needs no exact target in it.
  const signIn = site.add(
    `<title>Sign in</title><body style="margin:0;height:100vh;background:#00f" onclick="opener.postMessage('ada', '*'); window.close()">`,
    "b",
  );
  // The controls are 200 pixels wide and leave the green background bare to their right, where
  // waitForColour looks and where the pointer rests for scrolling. Without the viewport tag, a
  // phone lays the page out wide and shows it zoomed out. The script numbers its reports, because
  // separate requests may arrive in another order than they were sent.
  return site.add(`<title>Checkout</title>${hasPhoneLayout ? '<meta name="viewport" content="width=device-width">' : ""}
    <style>body { margin: 0; height: 9000px; background: #0f0 } body > :not(script) { display: block; box-sizing: border-box; width: 200px; height: ${rowHeight}px; margin: 0 }</style>
    <body><input id="name"><input id="password" type="password">
    <select id="size"><option>Small<optgroup label="More"><option>Medium<option>Large</optgroup></select>
    <input id="amount" type="range" value="0"><input id="file" type="file"><a href="${bill}">Bill</a>
    <button onclick="window.open('${signIn}')">Sign in</button>
    <button onclick="tell('pay', confirm('Pay now?'))">Pay</button>
    <script>
      let order = 0;
      const tell = (what, value) => fetch("/told", { method: "POST", body: JSON.stringify([order++, what, value]) });
      oninput = ({ target }) => tell(target.id, target.value);
      onmessage = ({ data }) => tell("signIn", data);
      onscroll = () => tell("scrolled", scrollY > 0);
    </script>`);
}

/** The latest value that the form has reported to the server. */
const told = (site: WebSite, what: string) => () =>
  site.requests
    .filter(({ path }) => path === "/told")
    .map(({ body }) => JSON.parse(body) as [number, string, unknown])
    .sort(([a], [b]) => a - b)
    .findLast(([, name]) => name === what)?.[2];

const picture = (page: Page) => page.locator("shell-web-view canvas");

/** Waits until the panel draws a page whose top right corner has this colour. */
async function waitForColour(page: Page, colour: "green" | "blue"): Promise<void> {
  const read = () =>
    picture(page).evaluate((canvas: HTMLCanvasElement) => {
      // The offset puts the canvas pixel 30 from the right edge and 30 from the top onto a canvas
      // of one pixel: on a picture 800 wide, that is the pixel at 770, 30. A blank canvas reads as
      // zeros and counts as other, so the poll goes on.
      const context = new OffscreenCanvas(1, 1).getContext("2d");
      context?.drawImage(canvas, 30 - canvas.width, -30);
      const [red = 0, green = 0, blue = 0] = context?.getImageData(0, 0, 1, 1).data ?? [];
      return red > 50 ? "other" : green > 200 ? "green" : blue > 200 ? "blue" : "other";
    });
  await expect.poll(read).toBe(colour);
}

/** The person's own mouse and keyboard, through the X server. */
function handsOn(application: Application, zoom: number) {
  const { page } = application;
  const run = (...args: readonly (string | number)[]) =>
    runChild("xdotool", args.map(String), { env: { ...process.env, DISPLAY: application.displayName } });
  /** Takes a point in the window's CSS pixels. */
  const moveInWindow = async (x: number, y: number) => {
    const { stdout } = await runChild(
      "xwininfo",
      ["-id", String((await run("getactivewindow")).stdout).trim()],
      {
        env: { ...process.env, DISPLAY: application.displayName },
      },
    );
    const [left = 0, top = 0, width = 0, height = 0] = [
      /upper-left X: +(-?\d+)/,
      /upper-left Y: +(-?\d+)/,
      /Width: (\d+)/,
      /Height: (\d+)/,
    ].map((pattern) => Number(pattern.exec(String(stdout))?.[1]));
    const inner = await page.evaluate(() => ({ width: innerWidth, height: innerHeight }));
    // The page doesn't know its window's frame, so it is worked out from the outer size, taking
    // the lower border to be as thick as the sides. With a zoom of 1, a window of 1002 by 831 and
    // an inside of 1000 by 800, the border is 1 and the head 831 - 800 - 1 = 30. One CSS pixel
    // covers zoom screen pixels, hence the products.
    const border = (width - inner.width * zoom) / 2;
    const head = height - inner.height * zoom - border;
    await run("mousemove", Math.round(left + border + x * zoom), Math.round(top + head + y * zoom));
  };
  const boxOf = (locator: ReturnType<Page["locator"]>) =>
    locator.evaluate((element) => element.getBoundingClientRect().toJSON() as DOMRect);
  return {
    run,
    /** Takes a point in the pixels of the page's picture. */
    async moveTo(x: number, y: number) {
      const { left, top, width } = await boxOf(picture(page));
      // The canvas may have more or fewer pixels than the CSS box it fills. At a zoom of 0.75, a
      // canvas of 600 pixels in a box of 800 gives a scale of 4 / 3, and moveInWindow multiplies
      // by 0.75 again, so 20 picture pixels end up as 20 screen pixels.
      const scale = width / (await picture(page).evaluate((canvas: HTMLCanvasElement) => canvas.width));
      await moveInWindow(left + x * scale, top + y * scale);
    },
    async click(locator: ReturnType<Page["locator"]>) {
      const { left, top, width, height } = await boxOf(locator);
      await moveInWindow(left + width / 2, top + height / 2);
      await run("click", 1);
    },
  };
}

async function startAfresh(page: Page): Promise<void> {
  // Zoom and tabs are set back before the reload, so the new page starts without them. Waiting for
  // the button keeps the caller from sending keys to a page that is still loading.
  await page.evaluate(async () => {
    await window.orvane.setPreferences({ uiZoom: 100 });
    for (const { id } of (await window.orvane.browserState()).tabs) await window.orvane.browserCloseTab(id);
  });
  await page.reload();
  await page.getByRole("button", { name: "New task", exact: true }).first().waitFor();
}

/** With the panel of the browser open. */
async function startInBrowser(page: Page): Promise<void> {
  await startAfresh(page);
  await page.keyboard.press("Control+k");
  await page.getByRole("option", { name: /Open built-in browser/ }).click();
}

/**
 * The latest request carries the tool results. As they are turned into JSON, a quotation mark
 * inside a result has a backslash before it, which the expected text has to match.
 */
const toolResults = (gateway: Gateway) =>
  JSON.stringify(gateway.chats.at(-1)?.messages.filter(({ role }) => role === "tool"));

test.for([
  { name: "at 75 %", uiZoom: 75, isPhone: false },
  { name: "at 150 %", uiZoom: 150, isPhone: false },
  { name: "on a phone page that is zoomed out", uiZoom: 100, isPhone: true },
])(
  "a person finishes a hand-over $name",
  async ({ name, uiZoom, isPhone }, { application, gateway, site, folder }) => {
    const { page } = application;
    await startAfresh(page);
    // One answer for each step of the agent: it opens the form, switches to the phone size if
    // needed, hands over, reads the page afterwards and ends. The snapshot comes after the
    // hand-over, so it is where anything typed by the person could show.
    gateway.answer(
      { toolCalls: [{ name: "browser_navigate", input: { url: addForm(site, !isPhone) } }] },
      ...(isPhone ? [{ toolCalls: [{ name: "browser_viewport", input: { preset: "mobile" } }] }] : []),
      { toolCalls: [{ name: "request_user_takeover", input: { reason: "Please pay." } }] },
      { toolCalls: [{ name: "browser_snapshot", input: {} }] },
      { text: `Paid ${name}` },
    );
    await startTask(page, `Buy it ${name}`);
    const card = page.getByRole("complementary", { name: "Details" }).getByRole("alert");
    await card.getByText("Please pay.").waitFor();
    await page.evaluate((zoom) => window.orvane.setPreferences({ uiZoom: zoom }), uiZoom);
    const sharpness = () =>
      picture(page).evaluate(
        (canvas: HTMLCanvasElement) => canvas.width / canvas.getBoundingClientRect().width,
      );
    // One canvas pixel for each screen pixel: at 75 %, a box 800 CSS pixels wide needs a canvas of
    // 600. The wait also keeps the clicks from being aimed at a picture of the old size.
    if (!isPhone) await expect.poll(sharpness).toBeCloseTo(uiZoom / 100, 2);
    await waitForColour(page, "green");

    const hands = handsOn(application, uiZoom / 100);
    // Form coordinates have to shrink with the zoomed-out page. Row 0 is hit at 0.4 * 40 = 16 on a
    // page at full size, and at 16 * 390 / 980, about 6.4, on the phone.
    const pageScale = isPhone ? 390 / 980 : 1;
    const moveTo = (row: (typeof rows)[number], x = 20) =>
      hands.moveTo(x * pageScale, (rows.indexOf(row) + 0.4) * rowHeight * pageScale);
    const click = async (row: (typeof rows)[number]) => {
      await moveTo(row);
      await hands.run("click", 1);
    };

    await click("name");
    await hands.run("key", "R", "e", "n", "x", "BackSpace");
    await expect.poll(told(site, "name")).toBe("Ren");
    const input = await page.context().newCDPSession(page);
    // An accent is begun as a composition and then replaced by the finished letter, as an input
    // method does it. The field must end with René and keep no loose accent.
    await input.send("Input.imeSetComposition", { text: "´", selectionStart: 1, selectionEnd: 1 });
    await input.send("Input.insertText", { text: "é" });
    await expect.poll(told(site, "name")).toBe("René");

    await page.evaluate(() => navigator.clipboard.writeText("hunter2"));
    await hands.run("key", "Tab", "ctrl+v");
    await expect.poll(told(site, "password")).toBe("hunter2");

    await click("size");
    // The list of choices is an element of the interface, not part of the picture, so it is found
    // by role and has to be gone before the next click.
    await hands.click(page.locator("shell-web-view").getByRole("option", { name: "Large" }));
    await expect.poll(told(site, "size")).toBe("Large");
    await page.locator("shell-web-view select").waitFor({ state: "detached" });

    await moveTo("amount", 8);
    await hands.run("mousedown", 1);
    // The pointer ends 50 of the form's pixels beyond the slider's right edge with the button
    // still down. The value must reach its maximum of 100 there, so the drag has to go on outside
    // the control.
    await moveTo("amount", 250);
    await expect.poll(told(site, "amount")).toBe("100");
    await hands.run("mouseup", 1);

    await writeFile(join(folder, "photo.png"), "");
    // The choice is laid ready before the click that asks for a file. The same call names the
    // place for the download below.
    await application.pickFile(join(folder, "photo.png"));
    await click("file");
    await expect.poll(told(site, "file")).toContain("photo.png");
    await application.pickFile(join(folder, "saved.txt"));
    await click("bill");
    await expect.poll(() => readFile(join(folder, "saved.txt"), "utf8")).toBe("42");

    await click("signIn");
    await waitForColour(page, "blue");
    // Meant for the sign-in page, which is on show now: name only gives the position. The click
    // makes it post ada and close, and the green form comes back.
    await click("name");
    await expect.poll(told(site, "signIn")).toBe("ada");
    await waitForColour(page, "green");

    await click("pay");
    const question = page.getByRole("alertdialog", { name: /^a\.localhost/ });
    await question.getByText("Pay now?").waitFor();
    await hands.click(question.getByRole("button", { name: "OK" }));
    await expect.poll(told(site, "pay")).toBe(true);
    await question.waitFor({ state: "detached" });
    // At 240 the pointer is beside the controls, which end at 200, and button 5 of the X server is
    // the wheel turned down.
    await moveTo("name", 240);
    await hands.run("click", 5);
    await expect.poll(told(site, "scrolled")).toBe(true);

    await hands.click(card.getByRole("button", { name: "Done, continue" }));
    await page.getByText(`Paid ${name}`).waitFor();
    expect(toolResults(gateway)).toContain('seçili=\\"Large\\"');
    // The password and the name were entered during the hand-over, and neither may reach the model
    // with the tool results.
    expect(toolResults(gateway)).not.toMatch(/hunter2|René/);
  },
);

test("the panel is a browser for the person, whose clipboard no agent gets", async ({
  application,
  gateway,
  site,
}) => {
  const { page } = application;
  await startInBrowser(page);
  const panel = page.getByRole("complementary", { name: "Details" });
  const address = panel.getByRole("textbox", { name: "Address" });
  await panel.getByRole("button", { name: "New tab", exact: true }).last().click();
  await panel.getByRole("tab", { name: "New tab" }).waitFor();
  await address.fill("ftp://example.com");
  await address.press("Enter");
  await panel.getByRole("alert").getByText('"ftp:" URLs cannot be opened').waitFor();
  await address.click();
  const elsewhere = site.add("<title>Elsewhere</title>");
  // The other page arrives while the address field has the focus. The keys typed afterwards must
  // still land in the field and replace its old text.
  await page.evaluate((other) => window.orvane.browserNavigate({ url: other }), elsewhere);
  await panel.getByRole("tab", { name: "Elsewhere" }).waitFor();
  await page.keyboard.type("typed");
  expect(await address.inputValue()).toBe("typed");
  const url = addForm(site, true);
  await address.fill(url.replace("http://", ""));
  await address.press("Enter");
  await waitForColour(page, "green");
  await expect.poll(() => address.inputValue()).toBe(url);
  expect(await panel.getByRole("alert").count()).toBe(0);

  expect(await findBarriers(page)).toEqual([]);

  await picture(page).click({ position: { x: 20, y: 20 } });
  await page.keyboard.type("diary");
  await page.keyboard.press("Control+a");
  await page.keyboard.press("Control+x");
  await expect.poll(told(site, "name")).toBe("");
  // Selecting everything first lets the poll paste again and again without adding up. It has to
  // repeat because the cut text may reach the clipboard only after the page has reported the
  // change.
  const pasteIntoAddress = async () => {
    await address.click();
    await page.keyboard.press("Control+a");
    await page.keyboard.press("Control+v");
    return address.inputValue();
  };
  await expect.poll(pasteIntoAddress).toBe("diary");
  await address.press("Escape");
  expect(await address.inputValue()).toBe(url);
  await picture(page).click({ position: { x: 20, y: 60 } });
  await page.keyboard.press("Control+v");
  await expect.poll(told(site, "password")).toBe("diary");

  // The window's menu edits the page too.
  await picture(page).click({ position: { x: 20, y: 20 } });
  await page.keyboard.type("menu");
  await expect.poll(told(site, "name")).toBe("menu");
  // Each entry works on what the one before left, so the order matters: cut empties the field,
  // paste fills it from the clipboard and undo takes that paste back.
  for (const [entry, name] of [
    ["Select All", "menu"],
    ["Cut", ""],
    ["Paste", "menu"],
    ["Undo", ""],
  ] as const) {
    await page.getByRole("menuitem", { name: "Edit", exact: true }).click();
    await page.getByRole("menuitem", { name: entry }).click();
    await expect.poll(told(site, "name")).toBe(name);
  }

  // The page is hidden under any overlay of the interface, and the application keeps its shortcuts.
  await page.keyboard.press("Control+k");
  await picture(page).waitFor({ state: "detached" });
  await page.keyboard.press("Escape");
  await waitForColour(page, "green");

  await panel.getByRole("button", { name: "Open in default browser" }).click();
  expect(await application.openedAddress()).toBe(url);
  await panel.getByRole("button", { name: "Developer tools" }).click();
  const tools = await waitFor("the developer tools", () =>
    page
      .context()
      .pages()
      .find((other) => other.url().includes("developer-tools")),
  );
  // Reads a strip of 400 by 100 pixels as 32-bit numbers, one for each pixel, and counts the
  // different ones. A blank picture gives 1, so more than 50 means that real content has been
  // drawn.
  const countColours = () =>
    picture(tools).evaluate((canvas: HTMLCanvasElement) => {
      const context = new OffscreenCanvas(400, 100).getContext("2d");
      context?.drawImage(canvas, 0, 0);
      return new Set(new Uint32Array(context?.getImageData(0, 0, 400, 100).data.buffer ?? new ArrayBuffer(0)))
        .size;
    });
  await expect
    .poll(() => picture(tools).evaluate((canvas: HTMLCanvasElement) => canvas.width - innerWidth))
    .toBe(0);
  await expect.poll(countColours).toBeGreaterThan(50);
  await tools.close();

  // The clipboard still holds menu from the cut above. If the agent's Control+V pasted it, the
  // field would end as menuz instead of z.
  gateway.answer(
    { toolCalls: [{ name: "browser_click", input: { x: 20, y: 20 } }] },
    { toolCalls: [{ name: "browser_press_key", input: { key: "Control+V" } }] },
    { toolCalls: [{ name: "browser_press_key", input: { key: "z" } }] },
    { text: "Nothing to paste." },
  );
  await startTask(page, "Paste it");
  await page.getByText("Nothing to paste.").waitFor();
  await expect.poll(told(site, "name")).toBe("z");
});

test("in the browser, the keys for reloading reload the page and not the window", async ({
  application: { page },
  site,
}) => {
  await startInBrowser(page);
  // Each answer carries the next number in its title, so the tab's name tells how often the page
  // was fetched. A key that didn't reload the page would leave the number as it was.
  let loads = 0;
  const url = site.add((response) => response.end(`<title>Load ${++loads}</title>`));
  await page.evaluate((address) => window.orvane.browserNewTab(address), url);
  const panel = page.getByRole("complementary", { name: "Details" });
  await panel.getByRole("tab", { name: "Load 1" }).waitFor();
  await picture(page).click();
  await page.keyboard.press("F5");
  await panel.getByRole("tab", { name: "Load 2" }).waitFor();
  await page.keyboard.press("Control+r");
  await panel.getByRole("tab", { name: "Load 3" }).waitFor();
  await panel.getByRole("textbox", { name: "Address" }).press("Control+r");
  await panel.getByRole("tab", { name: "Load 4" }).waitFor();
});

test("in formatted text of a web page, Ctrl+B makes it bold; elsewhere it hides the panel", async ({
  application: { page },
  site,
}) => {
  await startInBrowser(page);
  // The page copies the editor's markup into its title, which makes the bold text readable from
  // the tab's name.
  const url = site.add(
    `<title>Editor</title><div contenteditable style="height: 50vh" oninput="document.title = innerHTML"></div>`,
  );
  await page.evaluate((address) => window.orvane.browserNewTab(address), url);
  const panel = page.getByRole("complementary", { name: "Details" });
  await panel.getByRole("tab", { name: "Editor" }).waitFor();
  await picture(page).click({ position: { x: 100, y: 30 } });
  // The attribute tells that the focus is in formatted text. Pressing Ctrl+B before it is there
  // could hide the panel instead.
  await page.locator("shell-web-view[data-formatting-keys]").waitFor();
  await page.keyboard.press("Control+b");
  await page.keyboard.type("bold");
  await panel.getByRole("tab", { name: "<b>bold</b>" }).waitFor();
  // Below the editor, which takes the upper half.
  const { height = 0 } = (await picture(page).boundingBox()) ?? {};
  await picture(page).click({ position: { x: 100, y: height - 30 } });
  await page.locator("shell-web-view:not([data-formatting-keys])").waitFor();
  await page.keyboard.press("Control+b");
  await panel.waitFor({ state: "hidden" });
});

test("the shown tab stays in view when the window becomes narrower", async ({ application }) => {
  const { page } = application;
  await startInBrowser(page);
  for (let count = 0; count < 5; count++) await page.evaluate(() => window.orvane.browserNewTab());
  const panel = page.getByRole("complementary", { name: "Details" });
  const tabs = panel.getByRole("tab", { name: "New tab" });
  await expect.poll(() => tabs.last().getAttribute("aria-selected")).toBe("true");
  const { run } = handsOn(application, 1);
  const windowId = String((await run("getactivewindow")).stdout).trim();
  const width = await page.evaluate(() => innerWidth);
  await run("windowsize", windowId, 1000, 800);
  // How far the tab goes on beyond the strip, which the button for a new tab follows.
  const hiddenWidth = async () => {
    const [tab, button] = await Promise.all([
      tabs.last().boundingBox(),
      panel.getByRole("button", { name: "New tab", exact: true }).boundingBox(),
    ]);
    // A tab ending at 420 with the button at 400 has 20 pixels hidden, and one ending before the
    // button counts as 0. A missing box gives null, which isn't 0, so the poll goes on.
    return tab && button && Math.max(0, tab.x + tab.width - button.x);
  };
  // Waits until the panel has shrunk; measured earlier, the tab could be in full view in the old
  // layout, and the next check would pass too soon.
  await expect.poll(async () => (await panel.boundingBox())?.width).toBeLessThan(450);
  await expect.poll(hiddenWidth).toBe(0);
  await run("windowsize", windowId, width, 940);
  await startAfresh(page);
});

test("a task's own window can show the page too, and takes the zoom", async ({
  application,
  gateway,
  site,
}) => {
  const { page } = application;
  await startAfresh(page);
  gateway.answer(
    { toolCalls: [{ name: "browser_navigate", input: { url: addForm(site, true) } }] },
    { text: "It is open." },
  );
  await startTask(page, "Open the form");
  await page.getByText("It is open.").waitFor();
  await waitForColour(page, "green");

  await page.keyboard.press("Control+k");
  await page.getByRole("option", { name: /new window/ }).click();
  const other = await waitFor("the task's window", () =>
    application.windows().find((window) => window.url().includes("thread=")),
  );
  await other.getByRole("button", { name: "Show detail panel" }).click();
  await other.getByRole("tab", { name: /^Browser/ }).click();
  // The first window hides its panel, and only then is the other one expected to draw the page.
  await page.getByRole("button", { name: "Hide detail panel" }).click();
  await waitForColour(other, "green");
  await page.getByRole("button", { name: "Show detail panel" }).click();

  const width = await other.evaluate(() => innerWidth);
  await other.evaluate(() => window.orvane.setPreferences({ uiZoom: 80 }));
  // A smaller zoom makes room for more CSS pixels: 800 at 100 % become 1000 at 80 %.
  await expect.poll(() => other.evaluate(() => innerWidth)).toBeGreaterThan(width);
  await other.close();
  await waitForColour(page, "green");
  await startAfresh(page);
});

test("the card answers the task whose hand-over it shows", async ({ application: { page }, gateway }) => {
  const card = page.getByRole("complementary", { name: "Details" }).getByRole("alert");
  for (const reason of ["First step", "Second step"]) {
    gateway.answer({ toolCalls: [{ name: "request_user_takeover", input: { reason } }] });
    await startTask(page, `Ask for the ${reason}`);
    await card.getByText(reason).waitFor();
  }
  expect(await findBarriers(page)).toEqual([]);
  // Queued before the click, because the click lets the task go on and ask the gateway at once.
  gateway.answer({ text: "Without the second." });
  await card.getByRole("button", { name: "Can't complete" }).click();
  await page.getByText("Without the second.").waitFor();
  await card.getByText("First step").waitFor();
  gateway.answer({ text: "With the first." });
  await card.getByRole("button", { name: "Go to task" }).click();
  await card.getByRole("button", { name: "Done, continue" }).click();
  await page.getByText("With the first.").waitFor();
});

test("the browser for web pages has no port, and does not outlive a killed application", async ({
  application,
  site,
}) => {
  await application.page.evaluate((url) => window.orvane.browserNewTab(url), site.add("Page"));
  // Lists the application's child processes; the empty headings leave just the process id and the
  // command line. The option -ww keeps long lines from being cut, so a port option can't go unseen
  // at their end.
  const { stdout } = await runChild("ps", [
    "-o",
    "pid=,args=",
    "-ww",
    "--ppid",
    String(application.processId),
  ]);
  const line =
    String(stdout)
      .split("\n")
      .find((one) => one.includes("orvane-browser")) ?? "";
  // Reads the leading number and stops at the space after it, so a line that begins with 4321
  // gives 4321.
  const processId = Number.parseInt(line, 10);
  expect(isProcessAlive(processId)).toBe(true);
  expect(line).not.toContain("--remote-debugging-port");
  await application.kill();
  await expect.poll(() => isProcessAlive(processId)).toBe(false);
});
