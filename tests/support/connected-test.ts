import type { Page } from "playwright-core";
import { test as base } from "./test.ts";

/** A test of the whole application that is connected to the gateway. */
export const test = base.extend(
  "connection",
  { scope: "file", auto: true },
  async ({ application, gateway }) => {
    const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
    await application.page.evaluate((given) => window.orvane.saveConnection(given), connection);
    await application.page.reload();
    return connection;
  },
);

export const messageBox = (page: Page) => page.getByRole("textbox", { name: "Message", exact: true });

/** Writes the message on the home screen and sends it. */
export async function startTask(page: Page, message: string): Promise<void> {
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page.getByText("What should we work on?").waitFor();
  await messageBox(page).fill(message);
  await page.getByRole("button", { name: "Send", exact: true }).click();
  await page.getByRole("article").getByText(message, { exact: true }).waitFor();
}
