/*
 * One test switches the interface from English to German and then to Arabic, without a reload in
 * between. It checks that the old language's words vanish from the page, also from a task that is
 * still running, and that searches in the settings and the command list work with German words.
 */
import type { Page } from "playwright-core";
import { expect } from "vitest";
import { test } from "./support/connected-test.ts";

/** Chooses a language in the settings, whatever language they are in, and leaves them open. */
async function chooseLanguage(page: Page, section: string, picker: RegExp, language: RegExp): Promise<void> {
  // The shortcut is the same in all languages, while the section and the picker have to be given
  // in the words of the current one.
  await page.keyboard.press("Control+,");
  await page.getByRole("tab", { name: section, exact: true }).click();
  await page.getByRole("dialog").getByRole("button", { name: picker }).first().click();
  await page.getByRole("option", { name: language }).click();
}

test("a change of language shows at once, and searches find the language's own words", async ({
  application,
  gateway,
}) => {
  const { page } = application;
  await page.getByText("What should we work on?").waitFor();
  await chooseLanguage(page, "Appearance", /^Interface language/, /^German/);
  const settings = page.getByRole("dialog", { name: "Einstellungen" });
  await settings.getByPlaceholder("Einstellungen suchen").fill("standardmodell");
  await settings.getByText("Neue Aufgaben starten mit diesem Modell").waitFor();
  await settings.getByPlaceholder("Einstellungen suchen").fill("");
  await page.keyboard.press("Escape");
  // The dialog has to be gone before the page behind it is used.
  await settings.waitFor({ state: "detached" });

  await page.getByRole("main").getByRole("tab", { name: "Neue Aufgabe" }).waitFor();
  // Looks for English remnants in the whole visible text, not just in the places that were
  // translated above.
  expect(await page.locator("#root").innerText()).not.toMatch(/New task|No folder/);

  await page.keyboard.press("Control+k");
  await page.getByRole("dialog").getByRole("combobox").fill("seitenleiste");
  await page
    .getByRole("option", { name: /Seitenleiste/ })
    .first()
    .waitFor();
  await page.keyboard.press("Escape");

  const call = { name: "read_files", input: { paths: ["a.txt"] } };
  // The same call is made twice and counted as two files read. The second reply never comes, so
  // the task is still thinking when the language changes.
  gateway.answer({ toolCalls: [call, call] }, { waitMs: Number.POSITIVE_INFINITY });
  await page.getByRole("textbox", { name: "Nachricht", exact: true }).fill("Vergleiche sie");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "2 Dateien gelesen" }).waitFor();
  await page.getByRole("status").getByText("Denkt nach").waitFor();

  await chooseLanguage(page, "Erscheinungsbild", /^Sprache/, /^Arabisch/);
  await page.locator('html[dir="rtl"][lang="ar"]').waitFor();
  // The finished step and the running status must both change their words.
  expect(await page.locator("#root").innerText()).not.toMatch(/Dateien gelesen|Denkt nach/);
});
