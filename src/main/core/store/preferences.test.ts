/*
 * Tests how the person's preferences combine with an organisation's policy, and which changes are
 * reported to the caller and to listeners.
 */
import { expect, test } from "vitest";
import { emptyPolicy } from "../../../shared/settings/policy.ts";
import { openTestStore } from "./testing/open-test-store.ts";

const status = () => ({ fetchedAt: 5, stale: false, device: false });

test("a default of the organisation holds until the person chooses, a lock always", async () => {
  const store = await openTestStore();
  const heard: unknown[] = [];
  store.onPreferences((changed) => heard.push(changed));
  // An unlocked value is only a default, which gives way to the person's choice.
  const setting = (value: string | boolean, locked: boolean) => ({ value, locked, source: "plan" }) as const;
  const settings = { effort: setting("low", false), voiceInput: setting(false, true) };
  const policy = { ...emptyPolicy, revision: "a", settings, blockedCommands: ["dd"] };

  expect(store.setManagedPolicy(policy, status)).toEqual(["effort", "blockedCommands", "voiceInput"]);
  // `voiceInput` is locked and `effort` is "low" already, so neither changes its effective value,
  // though the choice of "low" is recorded.
  expect(await store.setPreferences({ voiceInput: true, effort: "low", blockedCommands: ["rm"] })).toEqual([
    "blockedCommands",
  ]);
  expect(store.prefs()).toMatchObject({ voiceInput: false, blockedCommands: ["rm", "dd"] });
  // The person's own command is listed apart from the one the policy adds, whereas `prefs` joins
  // them.
  expect(await store.publicSettings()).toMatchObject({
    blockedCommands: ["rm"],
    managed: { locked: { voiceInput: "plan" }, added: { blockedCommands: ["dd"] }, fetchedAt: 5 },
  });

  // The person chose "low" as well, so that it stays when the organisation wants something else.
  const other = { ...policy, settings: { ...settings, effort: setting("high", false) } };
  expect(store.setManagedPolicy(other, status)).toEqual([]);
  // The second policy changes no effective value, so listeners hear nothing of it.
  expect(heard).toEqual([["effort", "blockedCommands", "voiceInput"], ["blockedCommands"]]);
});

test("a change counts as the person's own only when it changes something", async () => {
  const store = await openTestStore();
  expect(await store.setPreferences({ theme: "system", uiZoom: 500, searchMaxResults: 300 })).toEqual([]);
  store.setManagedPolicy(
    { ...emptyPolicy, settings: { effort: { value: "low", locked: false, source: "plan" } } },
    status,
  );
  await store.setPreferences({ theme: "system" });
  // `effort` was never chosen, so the organisation's default applies.
  expect(store.prefs().effort).toBe("low");
});
