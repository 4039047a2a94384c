import { afterAll, beforeAll, expect, test } from "vitest";
import { evaluate, openShell, type TestShell } from "../../../tests/support/open-shell.ts";
import type { ChromiumWindow } from "./chromium-window.ts";

let shell: TestShell;
let window: ChromiumWindow;

beforeAll(async () => {
  shell = await openShell();
  shell.pages.set("/", "<title>Page</title><p>Hello</p>");
  shell.channels.set("echo", ({ args }) => args);
  window = await shell.open("/?x=1");
});

afterAll(() => shell.close());

test("a page calls the main process, which knows who calls", async () => {
  shell.channels.set("who", ({ window: caller, ...call }) => [caller === window, call]);
  expect(await evaluate(window, `bridge.request("who", [1])`)).toEqual([
    true,
    { isMainFrame: true, frameAddress: "app://main/?x=1", channel: "who", args: [1] },
  ]);
});
