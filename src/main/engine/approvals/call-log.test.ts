/*
 * Checks that a browser call is described with the address of the tab in its `tab_id`, or of the
 * default tab if it names none.
 */
import { tmpdir } from "node:os";
import { expect, test } from "vitest";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { CallLog } from "./call-log.ts";

test.each([
  [{ ref: "e1", tab_id: "second" }, "ref=e1 sayfa=https://second.example"],
  [{ ref: "e1" }, "ref=e1 sayfa=https://active.example"],
])("a browser call %j is described with the page of its own tab", (input, description) => {
  // `userDataDir` is all the store needs here, since `describe` reads no preferences and writes
  // nothing.
  const log = new CallLog({ userDataDir: tmpdir } as SettingsStore, {
    mcpOriginOf: () => undefined,
    browser: {
      introduction: () => [],
      beginHandOver() {},
      endHandOver() {},
      pageAddress: (tabId = "active") => `https://${tabId}.example`,
    },
  });
  expect(log.describe(undefined, { toolCallId: "call", toolName: "browser_click", input })).toBe(description);
});
