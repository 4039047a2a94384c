/*
 * Runs the application against a simulated gateway and tests signing in, searching, connections,
 * appearance and organisation policy. `openSettings` stores a working connection through
 * `window.orvane`, reloads and opens the dialog; only the sign-in test begins at the greeting,
 * without a key. The tests steer the server side through `gateway.service`, and set a role or
 * policy before the window loads, so that the first answer already carries it. The test about
 * account news changes the role afterwards and asks for the account itself. Because `count` and
 * `inputValue` do not wait for a result, they are usually read after a visible sign that the
 * window has caught up.
 */
import { chromium, type Locator, type Page } from "playwright-core";
import { expect } from "vitest";
import { findBrowser } from "../src/desktop/chromium/find-browser.ts";
import { Gateway } from "../tools/gateway/gateway.ts";
import { test } from "./support/test.ts";

/** Returns the open settings dialog. */
async function openSettings(page: Page, gateway: Gateway) {
  const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
  await page.evaluate((given) => window.orvane.saveConnection(given), connection);
  // The reload makes the window start with the stored connection, so that it shows the account
  // menu and not the greeting.
  await page.reload();
  await page.getByRole("button", { name: /^Account menu/ }).press("Control+,");
  const settings = page.getByRole("dialog", { name: "Settings" });
  await settings.waitFor();
  return settings;
}

test("a person is greeted, signs in with their browser, and finds their account in the settings", async ({
  application,
  gateway,
}) => {
  const { page } = application;
  const greeting = page.getByRole("dialog", { name: "Welcome to Tavrino" });
  await greeting.getByRole("button", { name: "Other ways to connect" }).click();
  await greeting.getByRole("textbox", { name: "Server" }).fill(gateway.url);
  const key = greeting.getByLabel("Tavrino API key");
  // A wrong key has to be reported and the focus returned to the field, so that it can be
  // corrected at once. The focus may move after the alert appears, hence the poll.
  await key.fill("mistyped");
  await key.press("Enter");
  await greeting.getByRole("alert").waitFor();
  await expect.poll(() => key.evaluate((field) => field === document.activeElement)).toBe(true);
  await greeting.getByRole("button", { name: "Sign in", exact: true }).click();

  // The application hands this address over to be opened, and the test plays the person's browser
  // with a separate Chromium.
  const address = await application.openedAddress();
  await using browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
  const tab = await browser.newPage();
  await tab.goto(address);
  await tab.getByRole("button", { name: "Connect" }).click();
  await tab.getByRole("heading", { name: "You're signed in" }).waitFor();

  // Nothing is pressed in the application here: it has to notice the finished sign-in and close
  // the greeting by itself.
  await greeting.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Account menu: Ada Lovelace" }).click();
  await page.getByRole("menuitem", { name: "Settings" }).click();
  const settings = page.getByRole("dialog", { name: "Settings" });
  await settings.getByText("ada@example.com").waitFor();
  await settings.getByRole("meter", { name: "Usage this period" }).waitFor();
  // Turning the whole object into text lets the check below cover nested fields too, whatever they
  // are called.
  const known = JSON.stringify(await page.evaluate(() => window.orvane.getSettings()));
  expect(known).not.toContain("desktop-");
});

test("a setting is found, changed and left with the keyboard alone", async ({ application, gateway }) => {
  const { page } = application;
  const settings = await openSettings(page, gateway);
  const { keyboard } = page;
  // Typed without focusing anything, so the search field must have the focus as soon as the dialog
  // opens.
  await keyboard.type("re");
  await settings.getByRole("button", { name: "Reset", exact: true }).waitFor();
  await keyboard.type("duce");
  const motion = settings.getByRole("switch", { name: "Reduce motion" });
  await motion.waitFor();
  // It is the last control now, and the search the first.
  await keyboard.press("Shift+Tab");
  // Shift+Tab from the first control wraps round to the last, which is the switch while it is the
  // only result. If the focus could leave the dialog, Space would go elsewhere.
  await keyboard.press("Space");
  expect(await motion.getAttribute("aria-checked")).toBe("true");
  // The stored switch alone is not enough: the class on the root element shows that the change has
  // taken effect.
  await page.locator("html.motion-reduce").waitFor();

  await keyboard.press("Escape");
  await settings.waitFor({ state: "detached" });
  // Closing gives the focus back to the button from which the dialog was opened. If nothing had a
  // label, the value would not be a string and the match would fail.
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toMatch(/^Account menu/);
});

test("a search shows all that it finds, from the beginning, and keeps the rows that it still finds", async ({
  application,
  gateway,
}) => {
  const settings = await openSettings(application.page, gateway);
  const search = settings.getByRole("textbox", { name: "Search settings" });
  await search.fill("e");
  const last = settings.getByRole("button", { name: "Reset", exact: true });
  await last.scrollIntoViewIfNeeded();
  // A handle holds on to this one DOM node, while a locator would find a newly drawn button just
  // as well and could not tell the two apart.
  const drawn = await last.elementHandle();

  await search.fill("et");
  // "et" still matches the Reset row, so its node has to stay in the document and not be drawn
  // afresh. A missing handle gives undefined and fails too.
  expect(await drawn?.evaluate((element) => element.isConnected)).toBe(true);
  // An element without a box gives NaN. Every comparison with NaN is false, so a missing element
  // fails the check.
  const topOf = async (element: Locator) => (await element.boundingBox())?.y ?? Number.NaN;
  const first = settings.getByRole("heading", { name: "Account & Plan" });
  // The new search must start at the top although the list was scrolled to its end. With the
  // dialog at 40 and the heading at 120 this holds; scrolled on by 500, the heading would be at
  // -380.
  expect(await topOf(first)).toBeGreaterThan(await topOf(settings));
});

test("a letter can be typed at the moment when the search goes on to the rows out of sight", async ({
  application,
  gateway,
}) => {
  const settings = await openSettings(application.page, gateway);
  const search = settings.getByRole("textbox", { name: "Search settings" });
  await search.focus();
  // The whole sequence runs inside the page, because round trips between the test and the browser
  // would blur a timing of a few milliseconds.
  await search.evaluate(async () => {
    // `insertText` goes through the browser's editing, so the field receives an input event as it
    // does for a real key.
    const type = (letter: string) => document.execCommand("insertText", false, letter);
    type("s");
    // Once the page is free again, the search's timer has run out, and the next letter follows it at once.
    const typed = new Promise((resolve) => setTimeout(() => resolve(type("h")), 160));
    const end = performance.now() + 200;
    // Deliberately blocks the page: with `await` the timers would run as they fall due. After 200
    // ms both the search's timer and the one set for 160 ms are overdue, and they run one directly
    // after the other. This needs a search delay shorter than 160 ms.
    while (performance.now() < end);
    // Keeps `evaluate` from returning before the second letter has been typed.
    await typed;
  });
  await settings.getByRole("heading", { name: "About" }).waitFor();
  expect(await search.inputValue()).toBe("sh");
});

// `fields` is how many of the two controls the account may see: one for an administrator, none for
// others.
test.for([
  { who: "an administrator", isAdmin: true, fields: 1 },
  { who: "nobody else", isAdmin: false, fields: 0 },
])("$who finds the server's address by searching", async ({ isAdmin, fields }, { application, gateway }) => {
  gateway.service.account.is_admin = isAdmin;
  const settings = await openSettings(application.page, gateway);
  await settings.getByRole("tab", { name: "API & Connection" }).click();
  // Waits for the section's content, since a count taken earlier would be zero for everybody.
  await settings.getByText("Tavrino platform").waitFor();
  const address = settings.getByRole("textbox", { name: "Server address" });
  const toggle = settings.getByRole("button", { name: "Advanced connection settings" });
  expect([await address.count(), await toggle.count()]).toEqual([0, fields]);

  await settings.getByRole("textbox", { name: "Search settings" }).fill("address");
  // The search swaps the two: for an administrator the counts go from 0 and 1 to 1 and 0, the
  // field appearing without its toggle. For anybody else both stay 0, so the search does not
  // reveal the field.
  expect([await address.count(), await toggle.count()]).toEqual([fields, 0]);
});

test("an address can be saved where the search has found its field", async ({ application, gateway }) => {
  const { page } = application;
  gateway.service.account.is_admin = true;
  const settings = await openSettings(page, gateway);
  const search = settings.getByRole("textbox", { name: "Search settings" });
  const address = settings.getByRole("textbox", { name: "Server address" });
  await search.fill("server");
  // The gateway does not answer as expected under this path, so the address is refused and remains
  // as an unsaved draft.
  await address.fill(`${gateway.url}/elsewhere`);
  await address.press("Enter");
  await settings.getByRole("alert").waitFor();

  // This search takes the connection fields out of sight. The draft must survive that, and the
  // notice is what tells the person about it.
  await search.fill("theme");
  await settings.getByText("You have unsaved changes in Connection settings.").waitFor();
  await search.fill("server");
  await address.fill(gateway.url);
  await address.press("Enter");
  await settings.getByText("Connection verified and saved.").waitFor();
});

test("news of the account leaves alone what is typed into an open list", async ({ application, gateway }) => {
  const { page } = application;
  gateway.service.account.is_admin = false;
  const settings = await openSettings(page, gateway);
  await settings.getByRole("tab", { name: "Appearance" }).click();
  await settings.getByRole("button", { name: /language/i }).click();
  await settings.getByRole("combobox").fill("engl");

  gateway.service.account.is_admin = true;
  // Fetching the account brings the changed role to the window. The wait for "Admin" proves that
  // it has arrived; without it the list could be checked before anything was redrawn.
  await page.evaluate(() => window.orvane.getAccount());
  await page
    .getByRole("button", { name: /^Account menu/ })
    .getByText("Admin")
    .waitFor();
  expect(await settings.getByRole("combobox").inputValue()).toBe("engl");
});

test("an administrator keeps several connections, and gets back from one that is down", async ({
  application,
  gateway,
  onTestFinished,
}) => {
  const { page } = application;
  gateway.service.account.is_admin = true;
  const settings = await openSettings(page, gateway);
  await settings.getByRole("tab", { name: "API & Connection" }).click();
  await settings.getByRole("button", { name: "Advanced connection settings" }).click();
  // Includes the port, which tells the two local gateways apart. It is also the name a profile
  // gets when none is typed.
  const host = new URL(gateway.url).host;
  const profile = (name: string) => settings.getByRole("listitem").filter({ hasText: name });
  const active = (name: string) => profile(name).getByText("Active").waitFor();
  // Saves the connection in use, so the wanted one must have been verified first. Without a name,
  // the suggested one is confirmed as it stands, and the new profile has to become the active one.
  const saveProfile = async (name?: string) => {
    await settings.getByRole("button", { name: "Save current connection as profile" }).click();
    const prompt = page.getByRole("dialog", { name: "Save connection profile" });
    if (name) await prompt.getByRole("textbox").fill(name);
    await page.keyboard.press("Enter");
    await active(name ?? host);
  };
  const switchTo = async (name: string) => {
    await profile(name).getByRole("button", { name: "Switch" }).click();
    await active(name);
  };
  await saveProfile();

  const staging = await Gateway.open();
  // Registered straight after opening, so that the second gateway is closed even if a later step
  // fails.
  onTestFinished(() => staging.close());
  staging.service.account.is_admin = true;
  await settings.getByRole("textbox", { name: "Server address" }).fill(staging.url);
  await settings.getByLabel("Tavrino API key").fill(staging.key);
  await settings.getByRole("button", { name: "Verify and save" }).click();
  await settings.getByText("Connection verified and saved.").waitFor();
  await saveProfile("Staging");
  // Returns to the first gateway, so that the later switch to "Staging" is a real change and meets
  // the failing account request.
  await switchTo(host);

  // Enough failures for the application's own polling too.
  staging.answerAt("/api/v1/account", ...Array.from({ length: 50 }, () => ({ status: 503, body: {} })));
  // The switch itself must succeed although the account cannot be loaded. Only the content that
  // depends on the account disappears, and the way back stays usable.
  await switchTo("Staging");
  await settings.getByText("Tavrino platform: model usage").waitFor({ state: "detached" });
  await switchTo(host);
  await settings.getByText(`${host} · Connected`).waitFor();

  // Without a key there is only the greeting.
  await settings.getByRole("tab", { name: "Account" }).click();
  await settings.getByRole("button", { name: "Remove key" }).click();
  await page.getByRole("alertdialog").getByRole("button", { name: "Remove key" }).click();
  const greeting = page.getByRole("dialog", { name: "Welcome to Tavrino" });
  // The click needs exactly one button in this region, and it leads to Staging: the connection
  // whose key was just removed has none. One press restores both key and address.
  await greeting.getByRole("region", { name: "Connection profiles" }).getByRole("button").click();
  await greeting.waitFor({ state: "detached" });
  expect(await page.evaluate(() => window.orvane.getSettings())).toMatchObject({
    hasKey: true,
    gatewayUrl: staging.url,
  });
});

test("the accent follows the colour scheme, and green is the style sheet's own", async ({
  application,
  gateway,
}) => {
  const { page } = application;
  const settings = await openSettings(page, gateway);
  await settings.getByRole("tab", { name: "Appearance" }).click();
  // Reads the value set directly on the root element, not the computed one. It is empty when
  // nothing is set there, and the style sheet's own colour then applies.
  const accent = () => page.evaluate(() => document.documentElement.style.getPropertyValue("--accent"));
  const choose = async (theme: string) => {
    await settings.getByRole("button", { name: /^Theme/ }).click();
    await page.getByRole("option", { name: theme }).click();
  };
  await choose("Light");
  await settings.getByRole("radio", { name: "Blue" }).check();
  await expect.poll(accent).toBe("#2f6fe4");
  // Only the theme is changed here, so the same choice of blue has to be turned into its lighter
  // shade for the dark scheme.
  await choose("Dark");
  await expect.poll(accent).toBe("#5b94f5");
  await settings.getByRole("radio", { name: "Green" }).check();
  await expect.poll(accent).toBe("");
});

test("a row that the organisation has fixed says so, and the others can be reset", async ({
  application,
  gateway,
}) => {
  // One value is locked and one is merely preset: the first disables its field, while the second
  // acts as a default that the person may still change.
  gateway.service.policy = {
    schema: 1,
    settings: {
      dailyLimitUsd: { value: 50, locked: true, source: "global" },
      maxRaceModels: { value: 3, locked: false, source: "global" },
    },
  };
  const settings = await openSettings(application.page, gateway);
  await settings.getByRole("tab", { name: "Agent", exact: true }).click();
  const field = (name: string) => settings.getByRole("textbox", { name });
  await settings.getByText("Set by your organization").waitFor();
  expect(await field("Daily spending limit").isDisabled()).toBe(true);

  const models = field("Max models in comparison");
  await models.fill("1");
  await models.press("Enter");
  await settings.getByRole("alert").getByText("Must be between 2 and 10.").waitFor();
  // A decimal comma is understood, so this is 5. Read as 50, it would be refused for lying outside
  // 2 to 10.
  await models.fill("5,0");
  await models.press("Enter");
  await settings.getByText("Saved", { exact: true }).waitFor();
  await settings.getByRole("button", { name: "Reset to default" }).press("Enter");
  // The default to return to is the organisation's 3, not a value of the application's own.
  await expect.poll(() => models.inputValue()).toBe("3");
  // The button is gone, and the keyboard stays in its row.
  await models.and(application.page.locator(":focus")).waitFor();
});
