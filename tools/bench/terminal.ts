/*
 * Measures the application's terminal: the delay of a key, the time to print a large file, and how
 * soon Ctrl+C brings the prompt back. All times come from timeToText, which waits for a text in
 * the terminal's rows, so each command is written such that its own echo lacks the awaited text.
 * Printing is compared with a bare xterm.js page that is fed by its own pseudo-terminal.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { spawn } from "@lydell/node-pty";
import type { Page } from "playwright-core";
import { startDriving } from "../../tests/support/driving.ts";
import { showProject } from "../../tests/support/show-project.ts";
import type { Measurement } from "../bench.ts";
import { openBarePage } from "./support/bare-page.ts";
import { median } from "./support/median.ts";
import { keyToCharacter, timeToText } from "./support/time-to-text.ts";

const rows = ".xterm-rows";
const rounds = 5;
/**
 * Two frames at 60 a second take 33.3 ms.
 */
const twoFramesMs = 34;

export async function measure(): Promise<readonly Measurement[]> {
  await using driving = await startDriving();
  const { application, gateway, folder } = driving;
  const { page } = application;
  // Two sentences of 45 characters, nine dots and the line break make 100 bytes; 500,000 such
  // lines are 50 MB.
  const line = `${"The quick brown fox jumps over the lazy dog. ".repeat(2).padEnd(99, ".")}\n`;
  await writeFile(join(folder, "large.txt"), line.repeat(500_000));

  await page.evaluate((given) => window.orvane.saveConnection(given), {
    gatewayUrl: gateway.url,
    apiKey: gateway.key,
  });
  await showProject(application, folder);
  await page.getByRole("button", { name: "Show terminal" }).click();
  await page.locator(".xterm.focus").waitFor();
  // The quote splits the word, so the typed line never holds "ready>" and only the new prompt
  // does. The time is dropped; this call just waits for the shell.
  await timeToText(page, rows, "ready>", () => page.keyboard.type("PS1=rea'dy> '\n"));
  const key = await keyToCharacter(page, rows);
  // Clears the typed characters, which would otherwise become part of the next command.
  await page.keyboard.press("Control+u");
  const cat = await measureCat(page, application.displayName, folder);
  return [
    { name: "key to character in the terminal", unit: "ms", ours: key, goal: twoFramesMs },
    { name: "cat of 50 MB in the terminal", unit: "ms", ...cat, goal: 1.25 },
    {
      name: "Ctrl+C during cat",
      unit: "ms",
      ours: await interrupt(page, "cat large.txt large.txt"),
      goal: 200,
    },
    { name: "Ctrl+C during yes", unit: "ms", ours: await interrupt(page, "yes"), goal: 200 },
  ];
}

/** The two terminals take turns. */
async function measureCat(page: Page, display: string, folder: string) {
  await using bare = await openBareTerminal(display, folder);
  const ours: number[] = [];
  const reference: number[] = [];
  for (let round = 0; round < rounds; round++) {
    // The echo shows e''nd while the output reads "end 0". The round's number keeps the previous
    // ending, which may still be on the screen, from matching.
    const [command, end] = [`cat large.txt; echo e''nd ${round}`, `end ${round}`];
    // Browsers slow down or stop drawing in pages that are hidden.
    await bare.page.bringToFront();
    // No key is pressed here, so the clock runs from the moment timeToText began to watch.
    reference.push(await timeToText(bare.page, rows, end, () => bare.run(command)));
    await page.bringToFront();
    ours.push(await timeToText(page, rows, end, () => page.keyboard.type(`${command}\n`)));
  }
  return { ours: median(ours), reference: median(reference) };
}

async function interrupt(page: Page, command: string): Promise<number> {
  await page.keyboard.type(`${command}\n`);
  // By then the output has pushed the old prompt out of the rows. If it were still there, the
  // first change after the key would end the timing.
  await page.waitForTimeout(2_000);
  return timeToText(page, rows, "ready>", () => page.keyboard.press("Control+c"));
}

/** The pseudo-terminal's output is streamed straight into the emulator. */
async function openBareTerminal(display: string, cwd: string) {
  const size = { cols: 158, rows: 15 };
  const library = join(import.meta.dirname, "../../node_modules/@xterm/xterm");
  // Read when "/stream" is requested, so run has to set it before the page fetches.
  let command = "";
  const bare = await openBarePage(display, library, (response) => {
    // It stays until it is killed: output that is unread when a program ends can be lost.
    const pty = spawn("sh", ["-c", `${command}; exec sleep 600`], { cwd, ...size });
    pty.onData((data) => response.write(data));
    // The sleeping shell of each round lives until its response closes, at the latest when the
    // bare page is disposed.
    response.on("close", () => pty.kill());
  });
  await bare.page.evaluate(`(async () => {
    document.body.innerHTML = '<link rel="stylesheet" href="/css/xterm.css"><div>';
    const { Terminal } = await import("/lib/xterm.mjs");
    window.terminal = new Terminal(${JSON.stringify({ ...size, fontSize: 13 })});
    terminal.open(document.querySelector("div"));
  })()`);
  // The void lets evaluate return at once instead of waiting for a stream that stays open. With
  // no-store, a later round can't be answered from the cache.
  const stream = `void fetch("/stream", { cache: "no-store" }).then(async ({ body }) => {
    for await (const chunk of body) terminal.write(chunk);
  })`;
  // The spread also copies the dispose method under its symbol, which `await using` needs.
  return {
    ...bare,
    run(given: string) {
      command = given;
      return bare.page.evaluate(stream);
    },
  };
}
