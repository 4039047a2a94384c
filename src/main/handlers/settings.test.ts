import { expect, test } from "vitest";
import { openTestStore } from "../core/store/open-test-store.ts";
import { settingsHandlers } from "./settings.ts";

test.each([
  ["yes", false],
  ["no", true],
  ["no-window", true],
] as const)("when the person answers %s, full access is locked: %s", async (answer, isLocked) => {
  const settings = await openTestStore();
  await settings.setPreferences({ fullAccessLocked: true });
  const { setPreferences } = settingsHandlers(settings, async () => answer);
  const changed = await setPreferences({ fullAccessLocked: false, theme: "dark" });
  expect(changed).toMatchObject({ fullAccessLocked: isLocked, theme: "dark" });
});
