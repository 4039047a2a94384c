/*
 * Drives the running application through Playwright: the task list, tabs, menus, dialogs, side
 * columns and extra windows. One application and one seeded task list serve the whole file, so a
 * task that a test deletes or archives stays gone for the tests after it. They therefore pick rows
 * by position and read the names at run time. Before a test starts, the local storage is emptied
 * and the page reloaded. Preferences set through window.orvane and text left in the message box
 * are not covered by that, so tests that change these put them back themselves.
 */
import type { Page } from "playwright-core";
import { beforeEach, expect, vi } from "vitest";
import { seedTasks } from "../tools/bench/support/seed-tasks.ts";
import { test as connectedTest, messageBox, startTask } from "./support/connected-test.ts";
import { waitFor } from "./support/wait-for.ts";

/** The list holds five hundred tasks of two projects. */
const test = connectedTest.extend(
  "tasks",
  { scope: "file", auto: true },
  async ({ application, connection }) => {
    // No test asks for "tasks" by name. It runs because of "auto", and its file scope makes it
    // seed once instead of before each test.
    const seeded = { tasks: 500, projects: 2 };
    await seedTasks(application, seeded);
    return { ...seeded, connection };
  },
);

/** Not the buttons in them, whose names have a colon. */
const rows = (page: Page) => page.getByRole("button", { name: /^Task \d+[^:]*$/ });
/**
 * Without a focused element the active one is usually the body, whose text is that of the whole
 * page, so a comparison with a row's name fails then.
 */
const focusedText = (page: Page) => page.evaluate(() => document.activeElement?.textContent ?? "");

beforeEach<{ application: { page: Page } }>(async ({ application: { page } }) => {
  // The loaded page still holds its old state in memory. Only the reload after the clearing makes
  // it start from the empty storage.
  await page.evaluate(() => localStorage.clear());
  await page.reload();
  // Reading or counting rows, as the tests do first, doesn't wait for any to appear, so that is
  // done here.
  await rows(page).first().waitFor();
});

test("keys reach every task of a long list, of which only what can be seen is drawn", async ({
  application: { page },
}) => {
  const drawn = await rows(page).allTextContents();
  expect(drawn.length).toBeLessThan(60);
  await rows(page).first().focus();
  // Goes past the rows drawn at the start: with 30 of them, indices 0 to 29, the 35 presses lead
  // from index 0 to index 35.
  for (let step = 0; step < drawn.length + 5; step++) await page.keyboard.press("ArrowDown");
  const focused = page.locator("button:focus");
  expect(drawn).not.toContain(await focused.textContent());
  await expect.poll(() => focused.isVisible()).toBe(true);
  // Counted again after scrolling, because rows that were added but not removed on the way would
  // show only now.
  expect(await rows(page).count()).toBeLessThan(60);
  // The focused row keeps the focus when scrolled out of view, and the next key continues from there.
  const before = await focusedText(page);
  // The wheel acts on what is under the pointer, which must be over the list first.
  await focused.hover();
  await page.mouse.wheel(0, -5_000);
  await expect.poll(() => page.getByText("Pinned").isVisible()).toBe(true);
  expect(await focusedText(page)).toBe(before);
});

test("a dialog gives the focus back, and when its task is gone to the next one", async ({
  application: { page },
}) => {
  const row = rows(page).nth(4);
  // Read before the deletion, because a locator is resolved anew at each use: afterwards, index 5
  // would be the row behind this one.
  const next = await rows(page).nth(5).textContent();
  await row.focus();
  const name = await focusedText(page);
  await page.keyboard.press("Shift+F10");
  await page.getByRole("menuitem", { name: "Rename" }).click();
  await page.getByRole("dialog", { name: "Rename task" }).waitFor();
  await page.keyboard.press("Escape");
  // The dialog was opened from a menu entry that no longer exists, so the focus has to return to
  // the row from which the menu was opened.
  await expect.poll(() => focusedText(page)).toBe(name);
  await page.keyboard.press("Delete");
  await page.getByRole("button", { name: "Move to Trash" }).click();
  await expect.poll(() => focusedText(page)).toBe(next);
});

test("a task that is put away by keys leaves the focus to the next one", async ({
  application: { page },
}) => {
  const next = await rows(page).nth(4).textContent();
  await rows(page).nth(3).focus();
  await page.keyboard.press("Shift+F10");
  // Without this wait, the arrow keys could still reach the list and move the focus there.
  await page.getByRole("menu").waitFor();
  // From the first entry over the last ones to "Archive".
  for (const key of ["ArrowUp", "ArrowUp", "ArrowUp", "Enter"]) await page.keyboard.press(key);
  await page.getByText("Task archived.").waitFor();
  await expect.poll(() => focusedText(page)).toBe(next);
});

test("a task that was deleted elsewhere leaves the selection", async ({ application: { page } }) => {
  for (const index of [1, 2, 3])
    await rows(page)
      .nth(index)
      .click({ modifiers: ["Control"] });
  await page.getByText("3 tasks selected").waitFor();
  // The middle one of the three selected rows. Its title is what finds the task in the listing
  // below.
  const title = (await rows(page).nth(2).getAttribute("title")) ?? "";
  // The function runs in the page and can't see the test's variables, so the title is handed over
  // as an argument.
  await page.evaluate(async (deleted) => {
    const threads = await window.orvane.listThreads();
    // Calls the interface directly, past the list's own commands, so the list has to learn of the
    // deletion from outside.
    await window.orvane.deleteThreads(
      threads.filter((thread) => thread.title === deleted).map(({ id }) => id),
    );
  }, title);
  await page.getByText("2 tasks selected").waitFor();
  // The remaining two selected rows now stand at indices 1 and 2. Delete on one of them asks about
  // both, and Escape keeps them.
  await rows(page).nth(1).focus();
  await page.keyboard.press("Delete");
  await page.getByRole("alertdialog", { name: "Delete 2 tasks?" }).waitFor();
  await page.keyboard.press("Escape");
});

test("a task looks the same in two windows, and goes on when one reloads and the other closes", async ({
  application,
  gateway,
}) => {
  const { page } = application;
  const words = Array.from({ length: 300 }, (_, index) => `word${index}`).join(" ");
  // The replies are used in order: the long one for the first message, "Again." for the one from
  // the second window. The pieces come slowly to leave time for opening a window and reloading
  // during the run.
  gateway.answer({ text: `${words} The end.`, pieceMs: 10 }, { text: "Again." });
  await startTask(page, "Write in two windows");
  await page.evaluate(async () => {
    // Relies on the listing to put the task that was just started first.
    const [newest] = await window.orvane.listThreads();
    await window.orvane.openThreadWindow(newest?.id ?? "");
  });
  const second = await waitFor("the second window", () => application.windows()[1]);
  await second.getByRole("article").getByText("word1 ").waitFor();
  await page.reload();
  // The last words may be there before the run has ended, and its end can still change the
  // articles. The comparison below is therefore repeated until both windows agree.
  const conversation = async (window: Page) => {
    await window.getByText("The end.").waitFor();
    return window.getByRole("article").allInnerTexts();
  };
  // Each window learns of the run's end by itself.
  await vi.waitFor(async () => expect(await conversation(second)).toEqual(await conversation(page)), 30_000);

  await messageBox(second).fill("Once more");
  await second.keyboard.press("Enter");
  // The message must have been taken up before its window closes. The answer is then looked for in
  // the other window.
  await second.getByRole("article").getByText("Once more").waitFor();
  await second.close();
  await page.getByRole("article").getByText("Again.").waitFor();
});

test("what is written and not sent outlives a reload", async ({ application: { page } }) => {
  await messageBox(page).fill("Half a thought");
  // The name of a window survives a reload. The reload has to wait until the draft has arrived
  // there.
  await expect.poll(() => page.evaluate(() => window.name)).toContain("Half a thought");
  await page.keyboard.press("Control+r");
  // A key press doesn't wait for the page that it loads, unlike page.reload().
  await rows(page).first().waitFor();
  await expect.poll(() => messageBox(page).inputValue()).toBe("Half a thought");
  // Clearing the local storage leaves the window's name alone, so the draft would otherwise turn
  // up in the next test.
  await messageBox(page).fill("");
});

test("tabs are put in order with the mouse and with keys", async ({ application: { page } }) => {
  // Each round opens a task in the current tab and then a new tab behind it, which ends with three
  // tasks and an empty home tab.
  for (const index of [1, 2, 3]) {
    await rows(page).nth(index).click();
    await page.getByRole("button", { name: "New tab" }).click();
  }
  const titles = () =>
    page
      .getByRole("main")
      .getByRole("tab")
      .evaluateAll((tabs) => tabs.map((tab) => tab.getAttribute("title") ?? ""));
  const [first = "", second = "", third = "", home = ""] = await titles();
  const tabs = page.getByRole("main").getByRole("tab");
  // Dropping far into the third tab puts the first one behind it: 1, 2, 3, home becomes 2, 3, 1,
  // home.
  await tabs.nth(0).dragTo(tabs.nth(2), { targetPosition: { x: 150, y: 10 } });
  await expect.poll(titles).toEqual([second, third, first, home]);
  await tabs.nth(3).focus();
  await page.keyboard.press("ArrowLeft");
  await expect.poll(() => focusedText(page)).toBe(first);
  // With Alt the arrow moves the tab itself and not just the focus: 2, 3, 1, home becomes 2, 1, 3,
  // home.
  await page.keyboard.press("Alt+ArrowLeft");
  await expect.poll(titles).toEqual([second, first, third, home]);
  expect(await focusedText(page)).toBe(first);
  await page.keyboard.press("Shift+F10");
  await page.getByRole("menuitem", { name: "Close other tabs" }).waitFor();
  await page.keyboard.press("Escape");
  await expect.poll(() => focusedText(page)).toBe(first);
  // Closes the focused tab, and the focus goes to the one behind it. From 2, 1, 3, home this
  // leaves 2, 3, home, and the second Delete leaves 2, home.
  await page.keyboard.press("Delete");
  await expect.poll(() => focusedText(page)).toBe(third);
  await page.keyboard.press("Delete");
  await expect.poll(titles).toEqual([second, home]);
});

test("a menu that is higher than the window scrolls, with keys and with the wheel", async ({
  application: { page },
}) => {
  const tabs = Array.from({ length: 60 }, (_, index) => ({ key: `home:${index}`, kind: "home" }));
  // Has to be stored after the clearing before the test, and is read by the reload that follows.
  await page.evaluate((saved) => localStorage.setItem("orvane.tabs.v2", saved), JSON.stringify({ tabs }));
  await page.reload();
  await page.getByRole("main").getByRole("tab").nth(59).waitFor();
  await page.getByRole("button", { name: "All tabs" }).click();
  const menu = page.getByRole("menu");
  const scrolled = () => menu.evaluate(({ scrollTop }) => scrollTop);
  // From the first entry to the last.
  await menu.press("ArrowUp");
  await expect.poll(scrolled).toBeGreaterThan(0);
  // Puts the pointer over the menu, so that the wheel scrolls it and not the page behind.
  await menu.hover();
  await page.mouse.wheel(0, -10_000);
  await expect.poll(scrolled).toBe(0);
});

test("a language that is written from right to left mirrors the window", async ({
  application: { page },
}) => {
  await page.evaluate(() => window.orvane.setPreferences({ locale: "ar" }));
  await page.reload();
  try {
    const sidebar = page.getByRole("navigation").first();
    const main = page.getByRole("main");
    const left = async (part: typeof main) => (await part.boundingBox())?.x ?? 0;
    // A mirrored window has the sidebar to the right of the main column, so its left edge has the
    // larger x.
    await expect.poll(async () => (await left(sidebar)) > (await left(main))).toBe(true);
    const resizer = page.getByRole("separator").first();
    const width = Number(await resizer.getAttribute("aria-valuenow"));
    await resizer.focus();
    // The sidebar now lies to the right of its separator, so moving that to the left widens it by
    // one step: 260 would become 276.
    await page.keyboard.press("ArrowLeft");
    await expect.poll(() => resizer.getAttribute("aria-valuenow")).toBe(`${width + 16}`);

    /** Whether the comma of "Ctrl+," stands behind the key's name. */
    const isInOrder = (keys: Element) => {
      // Measures a single character by a range around it. The offsets count characters only inside
      // a text node, hence the first child.
      const left = (index: number) => {
        const range = document.createRange();
        range.setStart(keys.firstChild ?? keys, index);
        range.setEnd(keys.firstChild ?? keys, index + 1);
        return range.getBoundingClientRect().left;
      };
      // In text that runs from right to left, a closing comma would be moved to the left of
      // "Ctrl+" unless the key's name keeps its own direction.
      return left("Ctrl+".length) > left(0);
    };
    await page.getByRole("button", { name: /127\.0\.0\.1/ }).click();
    expect(await page.getByRole("menu").getByText("Ctrl+,").evaluate(isInOrder)).toBe(true);
    await page.keyboard.press("Escape");
    await page.keyboard.press("F10");
    expect(await page.getByRole("menu").getByText("Ctrl+,").evaluate(isInOrder)).toBe(true);
    await page.keyboard.press("Escape");
  } finally {
    // Needs no reload here, because the next test begins with one.
    await page.evaluate(() => window.orvane.setPreferences({ locale: "system" }));
  }
});

test("wide side columns give way to the conversation in a zoomed window", async ({
  application: { page },
}) => {
  // Together the columns ask for 1060 pixels, while a zoom of 150 % leaves the page only two
  // thirds of the window's width.
  await page.evaluate(() => localStorage.setItem("orvane.layout", '{ "sidebar": 420, "panel": 640 }'));
  await page.evaluate(() => window.orvane.setPreferences({ uiZoom: 150 }));
  await page.reload();
  try {
    await page.getByRole("button", { name: /^Account menu/ }).press("Control+b");
    await page.getByRole("complementary", { name: "Details" }).waitFor();
    const width = () => page.getByRole("main").evaluate((column) => column.clientWidth);
    await expect.poll(width).toBeGreaterThanOrEqual(300);
    // A key or drag starts from the width that is seen, not from the one that was chosen.
    const before = await width();
    // The panel was squeezed below its chosen 640. A step counted from 640 could still be wider
    // than what is seen, and the conversation would gain nothing.
    await page.getByRole("separator", { name: "Detail panel width" }).press("ArrowRight");
    await expect.poll(width).toBeGreaterThan(before);
    await messageBox(page).fill("There is room to read this");
    expect(await messageBox(page).evaluate((field) => field.clientWidth)).toBeGreaterThan(200);

    // A long list is only as high as the room that it has.
    await page.keyboard.press("Control+,");
    await page.getByRole("tab", { name: "Appearance" }).press("Enter");
    const language = page.getByRole("button", { name: /^Interface language/ });
    await language.press("Enter");
    // Asks the page what lies at a point of the row. If the row is covered or cut off there, the
    // answer is another element or null, and contains() gives false for both.
    const isInReach = (row: Element) => {
      row.scrollIntoView({ block: "nearest" });
      const { left, top, height } = row.getBoundingClientRect();
      return row.contains(document.elementFromPoint(left + 20, top + height / 2));
    };
    for (const option of [page.getByRole("option").first(), page.getByRole("option").last()]) {
      await expect.poll(() => option.evaluate(isInReach)).toBe(true);
    }
    await page.keyboard.press("Tab");
    // The list must be gone before Escape is pressed, or the key could close the list and leave
    // the settings open.
    await page.getByRole("listbox").waitFor({ state: "detached" });
    await page.keyboard.press("Escape");
  } finally {
    await messageBox(page).fill("");
    await page.evaluate(() => localStorage.removeItem("orvane.layout"));
    await page.evaluate(() => window.orvane.setPreferences({ uiZoom: 100 }));
    await page.reload();
  }
});

test("in the smallest zoomed windows nothing lies over a list or a button of the top bar", async ({
  application,
}) => {
  const { page } = application;
  // Expects a zoom of 150 %, by which the inner width is divided: 900 becomes 600, and 500 becomes
  // 333. It takes the window at index 1, so an earlier extra window has to be closed before the
  // next call.
  const smallest = async (open: () => Promise<unknown>, width: number, height: number) => {
    await open();
    const window = await waitFor("the second window", () => application.windows()[1]);
    const session = await window.context().newCDPSession(window);
    const { windowId } = await session.send("Browser.getWindowForTarget");
    await session.send("Browser.setWindowBounds", { windowId, bounds: { width, height } });
    await expect.poll(() => window.evaluate(() => innerWidth)).toBe(Math.floor(width / 1.5));
    return window;
  };
  /** Whether its corners can be pressed. */
  const isInReach = (element: Element) => {
    // Tests two opposite corners, 9 pixels inside the edges: a box from 100 to 300 is probed at
    // 109 and 291.
    const { left, right, top, bottom } = element.getBoundingClientRect();
    const isHere = (x: number, y: number) => element.contains(document.elementFromPoint(x, y));
    return isHere(left + 9, top + 9) && isHere(right - 9, bottom - 9);
  };
  await page.evaluate(() => window.orvane.setPreferences({ uiZoom: 150 }));
  try {
    const openTask = () => page.evaluate(() => window.orvane.openThreadWindow("seeded-1"));
    const second = await smallest(openTask, 900, 600);
    await messageBox(second).press("Control+b");
    for (const tab of ["Review", "Browser"]) {
      await second.getByRole("tab", { name: tab }).press("Enter");
      const buttons = second.locator("main > header").getByRole("button");
      // buttons.all() doesn't wait. With no button drawn yet, the loop below would pass without
      // having looked at anything.
      await expect.poll(() => buttons.evaluateAll((all) => all.length)).toBeGreaterThan(0);
      for (const shown of await buttons.all()) await expect.poll(() => shown.evaluate(isInReach)).toBe(true);
    }
    await second.getByRole("button", { name: /^Permission mode/ }).press("Enter");
    await expect.poll(() => second.locator(".popover").evaluate(isInReach)).toBe(true);
    await second.close();

    const quick = await smallest(() => page.evaluate(() => window.orvane.toggleQuickWindow()), 500, 330);
    await quick.getByRole("button", { name: /^Mode:/ }).press("Enter");
    await expect.poll(() => quick.locator(".popover").evaluate(isInReach)).toBe(true);
    await quick.close();
  } finally {
    await page.evaluate(() => window.orvane.setPreferences({ uiZoom: 100 }));
  }
});

test("the command palette keeps the focus until it is closed", async ({ application: { page } }) => {
  await page.keyboard.press("Control+K");
  const palette = page.getByRole("dialog", { name: "Command palette" });
  await palette.waitFor();
  // Tab, a click on the list's edge and Shift+Tab could each take the focus out of the palette.
  // Escape then goes to whatever has the focus.
  await page.keyboard.press("Tab");
  await palette.getByRole("listbox").click({ position: { x: 2, y: 2 } });
  await page.keyboard.press("Shift+Tab");
  await page.keyboard.press("Escape");
  await palette.waitFor({ state: "hidden" });
});

test("a dialog opened from the palette gives the focus back to where it was", async ({
  application: { page },
}) => {
  // press() focuses the button before it sends the keys, which makes it the place to return to.
  await page.getByRole("button", { name: /^Account menu/ }).press("Control+K");
  await page.getByRole("option", { name: /^Hooks settings/ }).click();
  const settings = page.getByRole("dialog", { name: "Settings" });
  await settings.getByRole("button", { name: "Close", exact: true }).click();
  // The palette from which the settings were opened is gone by now, so the focus has to go back
  // beyond it.
  await expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toMatch(/^Account menu/);
});

test("the plan's state leads to the usage", async ({ application: { page } }) => {
  // The beginning of the button's name varies with the plan's state, so only its end is matched.
  await page.getByRole("button", { name: /, open details$/ }).click();
  await page.getByRole("dialog").getByRole("heading", { name: "Usage", exact: true }).first().waitFor();
});
