/*
 * Opens the real settings store with fixed options and a keychain made of plain string operations.
 * Passing the `userData` of an earlier store imitates a restart.
 */
import { mkdtemp } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import type { Secrets } from "../../../../desktop/desktop.ts";
import { Problems } from "../../problems.ts";
import { openSettings, type SettingsStore } from "../settings-store.ts";

/** A store in a temporary folder, for tests. `keychain` stands for the one on this computer; empty means none. */
export async function openTestStore({
  userData = "",
  keychain = "one",
} = {}): Promise<SettingsStore & { readonly userData: string }> {
  const folder = userData || (await mkdtemp(join(tmpdir(), "settings-")));
  const store = await openSettings({
    problems: new Problems(),
    userData: folder,
    secrets: testSecrets(keychain),
    appVersion: "1.2.0",
    isPackaged: false,
    platform: "linux",
    defaultGatewayUrl: "https://gateway.example",
  });
  return { ...store, userData: folder };
}

/**
 * Sealing puts the keychain's name in front and reverses the bytes: "abc" under "one" becomes "cba
 * eno". The clear text thus can't be found by a search, and the name tells who sealed it.
 */
const testSecrets = (keychain: string): Secrets => ({
  isAvailable: keychain !== "",
  settled: Promise.resolve(),
  prepare: async () => keychain !== "",
  encrypt: (text) => Buffer.from(`${keychain} ${text}`).reverse(),
  decrypt(sealed) {
    // Only the first word is the name, so it must not contain a space. The text may, as the rest
    // is joined again.
    const [sealedBy, ...text] = Buffer.from(sealed).reverse().toString().split(" ");
    if (sealedBy !== keychain) throw new Error("sealed with another key");
    return text.join(" ");
  },
});
