/*
 * Checks what a read does when a key is stored but can't be read yet. The fake settings give null
 * as the key until the keychain settles, and the fetch function returns the key it was given.
 */
import { expect, test } from "vitest";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import { readForConnection } from "./read-for-connection.ts";

function readWithKeychain(keyAfterwards: string | null) {
  let key: string | null = null;
  // The read starts before setImmediate fires, so its first look at the key finds null.
  const keychainSettled = new Promise<void>((resolve) => setImmediate(resolve)).then(() => {
    key = keyAfterwards;
  });
  const settings = {
    gatewayUrl: () => "https://gateway.example",
    apiKey: () => key,
    hasKey: () => true,
    keychainSettled,
    onConnection: () => () => {},
    prefs: () => defaultPreferences,
  };
  return readForConnection(
    settings,
    async ({ apiKey }) => apiKey,
    () => {},
  )();
}

test("a stored key is waited for while the keychain is slow", async () => {
  expect(await readWithKeychain("key")).toBe("key");
});

// hasKey stays true, which selects the message about an unreadable key.
test("a stored key without a keychain is not reported as missing", async () => {
  await expect(readWithKeychain(null)).rejects.toThrow("keychain is missing");
});
