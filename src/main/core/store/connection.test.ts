/*
 * Runs the connection store through a person's moves between gateways, checking that profiles
 * follow the working connection only while they are active.
 */
import { expect, test } from "vitest";
import { openTestStore } from "./testing/open-test-store.ts";

test("the connection belongs to a profile until its address changes", async () => {
  const store = await openTestStore();
  let changes = 0;
  store.onConnection(() => changes++);
  await store.setConnection("https://one.example:8443", "key one");
  // A blank name falls back to the host, port included.
  const one = await store.saveProfile(" ");
  // The slash at the end doesn't make it another address, so the profile stays active and takes
  // over the new key and account.
  await store.setConnection("https://one.example:8443/", "new key", { email: null, name: "Ada" });
  // Another address detaches the profile before the key is stored, so `one` keeps "new key".
  await store.setConnection("https://two.example", "key two");
  expect(await store.publicSettings()).toMatchObject({
    activeProfileId: null,
    signedInAs: null,
    profiles: [{ id: one, name: "one.example:8443", hasKey: true }],
  });
  const two = await store.saveProfile(" Two ");

  const fingerprint = store.keyFingerprint();
  expect(await store.switchProfile(one)).toBe(true);
  expect([store.gatewayUrl(), store.apiKey()]).toEqual(["https://one.example:8443", "new key"]);
  expect((await store.publicSettings()).signedInAs).toEqual({ email: null, name: "Ada" });
  expect(store.keyFingerprint()).not.toBe(fingerprint);

  // Clears the key of the active profile `one` as well, hence the `false` in the list below.
  await store.clearKey();
  expect(await store.switchProfile(two)).toBe(true);
  expect(store.apiKey()).toBe("key two");
  expect((await store.publicSettings()).profiles.map(({ hasKey }) => hasKey)).toEqual([false, true]);
  expect(await store.switchProfile("nobody")).toBe(false);
  // Three calls of `setConnection`, two successful switches and one `clearKey`; saving a profile
  // or failing to switch tells nobody.
  expect(changes).toBe(6);

  // Removing the active profile leaves the working connection and its key in place.
  await store.removeProfile(two);
  expect(await store.publicSettings()).toMatchObject({ activeProfileId: null, hasKey: true });
});

test("an imported profile comes once, without a key", async () => {
  const store = await openTestStore();
  expect(await store.addProfileWithoutKey(" Work ", "https://work.example")).toBe(true);
  // Names are trimmed before they are compared, so this is the same profile again.
  expect(await store.addProfileWithoutKey("Work", "https://work.example")).toBe(false);
  expect(await store.addProfileWithoutKey("Work", "ftp://work.example")).toBe(false);
  expect(await store.addProfileWithoutKey(" ", "https://work.example")).toBe(false);
  expect((await store.publicSettings()).profiles).toMatchObject([{ name: "Work", hasKey: false }]);
});
