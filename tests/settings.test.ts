import { chromium, type Page } from "playwright-core";
import { expect } from "vitest";
import { findBrowser } from "../src/desktop/chromium/find-browser.ts";
import type { Gateway } from "../tools/gateway/gateway.ts";
import { test } from "./support/test.ts";

/** Answers the open settings dialog. */
async function openSettings(page: Page, gateway: Gateway) {
  const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
  await page.evaluate((given) => window.orvane.saveConnection(given), connection);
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
  await greeting.getByRole("button", { name: "Sign in", exact: true }).click();

  const address = await application.openedAddress();
  await using browser = await chromium.launch({ executablePath: findBrowser() ?? "chromium" });
  const tab = await browser.newPage();
  await tab.goto(address);
  await tab.getByRole("button", { name: "Connect" }).click();
  await tab.getByRole("heading", { name: "You're signed in" }).waitFor();

  await greeting.waitFor({ state: "detached" });
  await page.getByRole("button", { name: "Account menu: Ada Lovelace" }).click();
  await page.getByRole("menuitem", { name: "Settings" }).click();
  const settings = page.getByRole("dialog", { name: "Settings" });
  await settings.getByText("ada@example.com").waitFor();
  await settings.getByRole("meter", { name: "Usage this period" }).waitFor();
  const known = JSON.stringify(await page.evaluate(() => window.orvane.getSettings()));
  expect(known).not.toContain("desktop-");
});

test("a setting is found, changed and left with the keyboard alone", async ({ application, gateway }) => {
  const { page } = application;
  const settings = await openSettings(page, gateway);
  const { keyboard } = page;
  await keyboard.type("reduce");
  const motion = settings.getByRole("switch", { name: "Reduce motion" });
  await motion.waitFor();
  // It is the last control now, and the search the first.
  await keyboard.press("Shift+Tab");
  await keyboard.press("Space");
  expect(await motion.getAttribute("aria-checked")).toBe("true");
  await page.locator("html.motion-reduce").waitFor();

  await keyboard.press("Escape");
  await settings.waitFor({ state: "detached" });
  expect(await page.evaluate(() => document.activeElement?.ariaLabel)).toMatch(/^Account menu/);
});

test("an administrator keeps several connections", async ({ application, gateway }) => {
  gateway.service.account.is_admin = true;
  const settings = await openSettings(application.page, gateway);
  await settings.getByRole("tab", { name: "API & Connection" }).click();
  await settings.getByRole("button", { name: "Advanced connection settings" }).click();
  for (const name of [undefined, "Staging"]) {
    await settings.getByRole("button", { name: "Save current connection as profile" }).click();
    const prompt = application.page.getByRole("dialog", { name: "Save connection profile" });
    if (name) await prompt.getByRole("textbox").fill(name);
    await application.page.keyboard.press("Enter");
    await prompt.waitFor({ state: "detached" });
  }
  const host = new URL(gateway.url).host;
  const profile = (text: string) => settings.getByRole("listitem").filter({ hasText: text });
  await profile("Staging").getByText("Active").waitFor();
  await profile(host).first().getByRole("button", { name: "Switch" }).click();
  await profile("Staging").getByRole("button", { name: "Switch" }).waitFor();
  await profile(host).first().getByText("Active").waitFor();
});
