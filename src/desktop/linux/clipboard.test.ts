import { spawn } from "node:child_process";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateDisplay, type PrivateDisplay } from "../../../tests/support/private-display.ts";
import { runChild } from "../../shared/node/run-child.ts";
import { openClipboard } from "./clipboard.ts";
import { X11Display } from "./x11-display.ts";

let server: PrivateDisplay;
let display: X11Display | undefined;
let clipboard: ReturnType<typeof openClipboard>;
beforeAll(async () => {
  server = await openPrivateDisplay();
  display = await X11Display.open({ DISPLAY: server.name });
  clipboard = openClipboard(display);
});
afterAll(async () => {
  display?.close();
  await server.close();
});

const env = () => ({ PATH: process.env.PATH, DISPLAY: server.name });

/** Copies a text in another program, which keeps it until something else is copied. */
function copyOutside(text: string): Promise<void> {
  const copying = spawn("xclip", ["-in", "-selection", "clipboard"], {
    env: env(),
    stdio: ["pipe", "ignore", "ignore"],
  });
  copying.stdin.end(text);
  return new Promise((resolve) => copying.on("exit", () => resolve()));
}

async function pasteOutside(): Promise<string> {
  const pasted = await runChild("xclip", ["-out", "-selection", "clipboard", "-target", "UTF8_STRING"], {
    env: env(),
  });
  return pasted.stdout.toString();
}

test("an empty clipboard has no text, and a desktop without display no clipboard", async () => {
  expect(await clipboard.readText()).toBe("");
  await expect(openClipboard(undefined).readText()).rejects.toThrow("no clipboard");
});

test.each([
  ["short", "clé 🔑\nline"],
  ["large", "ş".repeat(1_000_000)],
])("a %s text goes to other programs and comes from them", async (_, text) => {
  await clipboard.writeText(text);
  expect(await clipboard.readText()).toBe(text);
  expect((await pasteOutside()) === text).toBe(true);

  await copyOutside(`${text}!`);
  // The other program lets go of its starter before it answers for the selection.
  await expect.poll(async () => (await clipboard.readText()) === `${text}!`).toBe(true);
  const read = await Promise.all([clipboard.readText(), clipboard.readText()]);
  expect(read.every((found) => found === `${text}!`)).toBe(true);
});
