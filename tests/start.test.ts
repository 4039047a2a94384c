/*
 * Checks the built application from outside, mostly through its main window: calls made in the
 * page reach the main process by way of `window.orvane`. The tests cover start-up, the block on
 * foreign scripts, and what is left after the main process is killed. The last one depends on its
 * order: save, note the child processes, kill, wait, restart, read again.
 */
import { readFile } from "node:fs/promises";
import { expect } from "vitest";
import { isProcessAlive } from "../src/shared/node/is-process-alive.ts";
import { test } from "./support/test.ts";
import { waitFor } from "./support/wait-for.ts";

test("the main window shows itself and can call the main process", async ({ application }) => {
  const { page } = application;
  expect(await page.title()).toBe("Tavrino");
  await page.getByRole("button", { name: "New task" }).first().waitFor();
  expect(await page.evaluate(() => window.orvane.ping())).toBeTruthy();
});

test("pages run no script but their own", async ({ application }) => {
  const { page } = application;
  const outcome = await page.evaluate(async () => {
    const element = document.createElement("script");
    element.textContent = "window.hasRunInline = true";
    document.head.append(element);
    // The page's content security policy does not apply to code that a test evaluates directly.
    const evaluated = await new Promise((resolve) => {
      setTimeout(() => {
        // Where the page's policy forbids evaluation, `new Function` throws, and that counts as
        // false.
        try {
          resolve(new Function("return true")());
        } catch {
          resolve(false);
        }
      });
    });
    // An inline script that is allowed runs during `append`, so the property would exist by now.
    return { inline: "hasRunInline" in window, evaluated };
  });
  expect(outcome).toEqual({ inline: false, evaluated: false });
});

test("a connection outlives a restart and a crash, and a crash takes the browser along", async ({
  application,
  gateway,
}) => {
  const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
  const saved = await application.page.evaluate((given) => window.orvane.saveConnection(given), connection);
  expect(saved).toMatchObject({ ok: true, settings: { hasKey: true } });

  // Read before the kill, because the entry under `/proc` vanishes with the process.
  const children = await childrenOf(application.processId);
  expect(children.length).toBeGreaterThan(0);
  await application.kill();
  await waitFor("the end of the browser", () => !children.some(isProcessAlive));

  await application.restart();
  // `page` is read afresh, since a restart replaces the main window's page.
  expect(await application.page.evaluate(() => window.orvane.getSettings())).toMatchObject({ hasKey: true });
});

/**
 * The file separates ids by spaces and ends with one, so "12 15 " is trimmed and becomes [12, 15].
 */
const childrenOf = async (id: number): Promise<number[]> =>
  (await readFile(`/proc/${id}/task/${id}/children`, "latin1")).trim().split(" ").map(Number);
