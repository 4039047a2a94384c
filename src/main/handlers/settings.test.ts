import { expect, test } from "vitest";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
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

test("nobody is asked to unlock what the organisation keeps locked", async () => {
  const settings = await openTestStore();
  const policy = { ...settings.managedPolicy(), allowedModes: ["ask" as const] };
  const status = settings.policyStatus();
  settings.setManagedPolicy(policy, () => status);
  const { setPreferences } = settingsHandlers(settings, () => expect.unreachable());
  const changed = await setPreferences({ fullAccessLocked: false, theme: "dark" });
  expect(changed).toMatchObject({ fullAccessLocked: true, theme: "dark" });
});
