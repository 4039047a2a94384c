import { basename } from "node:path";
import type { Page } from "playwright-core";
import type { Application } from "./application.ts";

/** Adds the folder as a project and chooses it, in a fresh page without tabs. */
export async function showProject(application: Application, folder: string): Promise<void> {
  const { page } = application;
  await application.pickFile(folder);
  await page.evaluate(async () => {
    await window.orvane.addProject();
    await window.orvane.setPreferences({ startup: "blank" });
  });
  await page.reload();
  await page.locator("main > header").getByText(basename(folder)).waitFor();
}

/** Opens a file of the working folder by its name, and waits for its tab. */
export async function quickOpen(page: Page, path: string): Promise<void> {
  await page.keyboard.press("Control+p");
  await page.getByRole("dialog").getByRole("combobox").fill(path);
  await page.getByRole("option").first().click();
  await page.getByRole("region", { name: path, exact: true }).waitFor();
}
