/*
 * Walks through the application with axe-core and collects the barriers found on its screens. The
 * demo tour comes first, then an answer in Markdown, pinned rows with an open menu, and the
 * sections of the settings. Findings gather in one map and are judged only at the end, so a single
 * run reports them all.
 */
import { expect, test } from "vitest";
import { takeTour } from "../tools/demo/tour.ts";
import { demoAgent } from "../tools/gateway/demo-agent.ts";
import { findBarriers } from "./support/accessibility.ts";
import { startDriving } from "./support/driving.ts";

const markdown = `| Item | Sum |\n|---|---|\n| Tea | 1,234.50 |\n\n- [x] done\n- [ ] open\n\nA [link](https://example.com).[^1]\n\n[^1]: A note.`;

test("axe-core finds nothing serious on any screen, in either theme", { timeout: 300_000 }, async () => {
  await using driving = await startDriving({ respond: demoAgent });
  const { application, gateway } = driving;
  const { page } = application;
  const barriers = new Map<string, string>();
  const look = async (screen: string) => {
    // The first screen wins: a barrier seen on the home screen and again in the settings is listed
    // once, under the home screen.
    for (const barrier of await findBarriers(page)) if (!barriers.has(barrier)) barriers.set(barrier, screen);
  };
  for await (const shown of takeTour(driving)) await look(shown);

  gateway.answer({ text: markdown });
  await page.getByRole("textbox", { name: "Message", exact: true }).fill("Show a table");
  await page.keyboard.press("Enter");
  // The footnote is the last piece of the answer, so its text shows that the rest has arrived.
  await page.getByText("A note.").waitFor();
  await look("an answer in Markdown");

  const sidebar = page.getByRole("navigation", { name: "Navigation" });
  // The pins are set by calls instead of clicks, and the wait for the word Pinned makes sure the
  // sidebar shows them before the menu opens.
  await page.evaluate(async () => {
    const [thread] = await window.orvane.listThreads();
    const [project] = (await window.orvane.getSettings()).projects;
    await window.orvane.updateThreads({ threadIds: [thread?.id ?? ""], patch: { pinned: true } });
    await window.orvane.pinProject(project?.path ?? "", true);
  });
  await sidebar.getByText("Pinned").waitFor();
  await sidebar.getByRole("button", { pressed: true }).first().click({ button: "right" });
  await page.getByRole("menu").waitFor();
  await look("pinned rows and a row's menu");
  await page.keyboard.press("Escape");

  await page.keyboard.press("Control+,");
  const sections = page
    .getByRole("dialog", { name: "Settings" })
    .getByRole("tablist")
    .first()
    .getByRole("tab");
  await sections.first().waitFor();
  for (const section of await sections.all()) {
    await section.click();
    await look(`the settings: ${await section.textContent()}`);
  }
  expect([...barriers].map(([barrier, screen]) => `${screen} – ${barrier}`)).toEqual([]);
});
