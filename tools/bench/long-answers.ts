/*
 * Lets the gateway stream long answers in small pieces and reports the longest task that blocked
 * the page during each. The entries of answers drive everything: a key serves as the prompt, the
 * name of the row and the closing sentence, and its value is the text. longestBlock recognises the
 * end of the stream by that closing sentence, so measure and longestBlock must word it alike.
 */
import type { Page } from "playwright-core";
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";

const goal = 100;

const words = "The quick brown fox jumps over the lazy dog beside the river.";
/**
 * Numbers start at 1, as the steps and footnotes in the text do.
 */
const lines = (count: number, line: (number: number) => string) =>
  Array.from({ length: count }, (_, index) => line(index + 1)).join("\n");
/**
 * A paragraph has close to 450 characters, so 110 of them make about 49,500. The line break at its
 * end and the one from the join leave an empty line between paragraphs, without which Markdown
 * would merge them.
 */
const paragraphs = lines(110, (number) => `Paragraph ${number}. ${`${words} `.repeat(7)}\n`);

const answers = {
  "a list of 500 steps": lines(
    500,
    (step) => `${step}. **Step ${step}**: ${words} \`npm run step\` ${words}`,
  ),
  "a table of 1,000 rows": `| Number | Name | Text |\n| - | - | - |\n${lines(1_000, (row) => `| ${row} | \`name\` | ${words}|`)}`,
  "50 KB without footnotes": paragraphs,
  "50 KB with footnotes": [
    paragraphs.replace(/^Paragraph (\d+)/gm, "Paragraph[^$1]"),
    lines(110, (note) => `[^${note}]: ${words}`),
  ].join("\n\n"),
};

/** How long typing waits at most while a long answer streams in. */
export async function measure(): Promise<readonly Measurement[]> {
  const gateway = await Gateway.open();
  const application = await Application.start([]);
  const { page } = application;
  try {
    const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
    await page.evaluate((given) => window.orvane.saveConnection(given), connection);
    await page.reload();
    const rows: Measurement[] = [];
    for (const [name, text] of Object.entries(answers)) {
      // The answer has to be set before the message is sent. The empty line makes the closing
      // sentence a paragraph of its own, which the exact comparison in longestBlock relies on.
      gateway.answer({ text: `${text}\n\nThis was ${name}.`, pieceMs: 1 });
      const ours = await longestBlock(page, name);
      rows.push({ name: `longest block while ${name} streams in`, unit: "ms", ours, goal });
    }
    return rows;
  } finally {
    await application.close();
    await gateway.close();
  }
}

async function longestBlock(page: Page, name: string): Promise<number> {
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page.getByRole("textbox", { name: "Message", exact: true }).fill(`Write ${name}`);
  await page.keyboard.press("Enter");
  // Observing starts once the message is shown, which keeps the work of opening the task out of
  // the result.
  await page.getByRole("article").getByText(`Write ${name}`).waitFor();
  await page.evaluate(() => {
    const blocks: number[] = [];
    // The browser reports only tasks longer than 50 ms as long tasks, so a result of 0 means that
    // none went beyond that.
    new PerformanceObserver((list) => {
      for (const { duration } of list.getEntries()) blocks.push(duration);
    }).observe({ type: "longtask" });
    // The array is put on the window so that a later evaluate can read it. Each answer gets a new
    // one, so blocks do not carry over.
    Object.assign(window, { blocks });
  });
  // Looking for a text in so many elements would block the page itself.
  await page.waitForFunction(
    (end) => Array.from(document.querySelectorAll("article p")).some((found) => found.textContent === end),
    `This was ${name}.`,
    { polling: 1_000, timeout: 120_000 },
  );
  // Without the 0, an answer with no long task would give -Infinity.
  return Math.max(0, ...(await page.evaluate<number[]>("window.blocks")));
}
