/*
 * Runs the clipboard on a private X11 display and lets separate programs copy and paste beside it,
 * so that content really passes between owners. The tests share one display and clipboard and run
 * in order, each starting from what the one before left.
 */
import { randomBytes } from "node:crypto";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openPrivateDisplay, type PrivateDisplay } from "../../../tests/support/private-display.ts";
import { x11Programs } from "../../../tests/support/x11-programs.ts";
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

const outside = () => x11Programs(server.name);

// Has to run first, as the later tests leave content on the clipboard.
test("an empty clipboard has no text, and a desktop without display no clipboard", async () => {
  expect(await clipboard.readText()).toBe("");
  await expect(openClipboard(undefined).readText()).rejects.toThrow("no clipboard");
});

// The large text has 2,000,000 bytes in UTF-8, which the clipboard writes in ten pieces of
// 200,000.
test.each([
  ["short", "clé 🔑\nline"],
  ["large", "ş".repeat(1_000_000)],
])("a %s text goes to other programs and comes from them", async (_, text) => {
  await clipboard.writeText(text);
  expect(await clipboard.readText()).toBe(text);
  expect(String(await outside().paste()) === text).toBe(true);

  await outside().copy(`${text}!`);
  // Both reads go through the same window property, so they would disturb each other if they ran
  // at once.
  const read = await Promise.all([clipboard.readText(), clipboard.readText()]);
  expect(read.every((found) => found === `${text}!`)).toBe(true);
});

test("a picture that the person copied is back after pastes, also after one that failed", async () => {
  const { copy, paste } = outside();
  const picture = randomBytes(1_500_000);
  await copy(picture, "image/png");
  const pasted: string[] = [];
  const lend = (text: string) =>
    clipboard.lendText(text, async () => {
      pasted.push(String(await paste()));
      if (text === "second") throw new Error("no keyboard");
    });
  // Both are started together; the queue runs the second only after the first has given the
  // picture back.
  const results = await Promise.allSettled([lend("first"), lend("second")]);
  expect([pasted, results.map(({ status }) => status)]).toEqual([
    ["first", "second"],
    ["fulfilled", "rejected"],
  ]);
  expect((await paste("image/png")).equals(picture)).toBe(true);
  expect(await clipboard.readText()).toBe("");
});

test("a paste that no program has taken fails", async () => {
  const { copy, paste } = outside();
  await copy("older");
  // Nothing fetches the text, so this takes the full two seconds before it fails.
  await expect(clipboard.lendText("lent", async () => {})).rejects.toThrow("No program took the text");
  expect(String(await paste())).toBe("older");
});

test("what the person copies during a paste stays", async () => {
  const { copy, paste } = outside();
  await copy("older");
  await clipboard.lendText("lent", async () => {
    // Fetching the lent text first keeps the call from failing; the copy then takes ownership, so
    // nothing is restored.
    await paste();
    await copy("newer");
  });
  expect(await clipboard.readText()).toBe("newer");
});
