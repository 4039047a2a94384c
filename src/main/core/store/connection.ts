import { createHash, randomUUID } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import { Emitter, type Unsubscribe } from "../../../shared/emitter.ts";
import type {
  ConnectionProfile,
  SettingsFile,
  SignedInAccount,
} from "../../../shared/settings/settings-file.ts";
import type { KeptSecrets } from "./kept-secrets.ts";
import type { SettingsDocument } from "./settings-document.ts";

/**
 * The gateway's address and key, and the profiles among which a person switches. The connection is a
 * working copy of the active profile, or belongs to none.
 */
export interface ConnectionStore {
  /** Without slashes at its end. */
  gatewayUrl(): string;
  apiKey(): string | null;
  hasKey(): boolean;
  /** Until this resolves, a stored key may be unreadable only because the keychain is slow. */
  readonly keychainSettled: Promise<void>;
  /** Distinguishes keys without revealing them; empty without a key. */
  keyFingerprint(): string;
  /** An empty key keeps the stored one. Returns false if the new key is held in memory only. */
  setConnection(gatewayUrl: string, key: string, account?: SignedInAccount | null): Promise<boolean>;
  clearKey(): Promise<void>;
  /** The address or the key may have changed. */
  onConnection(listener: () => void): Unsubscribe;

  saveProfile(name: string): Promise<string>;
  /** Returns false when there is no such profile. */
  switchProfile(id: string): Promise<boolean>;
  /** For imported settings. Returns false for a profile that is not usable, or there already. */
  addProfileWithoutKey(name: string, gatewayUrl: string): Promise<boolean>;
  renameProfile(id: string, name: string): Promise<void>;
  removeProfile(id: string): Promise<void>;
}

const keyName = "gateway key";
/** Requests wait this long for the person to unlock the keychain. */
const unlockingMs = 30_000;

export function createConnectionStore(document: SettingsDocument, secrets: KeptSecrets): ConnectionStore {
  const changes = new Emitter();

  /** Changes the connection and, with it, the profile that it belongs to. */
  const changeConnection = async (fields: Partial<SettingsFile>): Promise<void> => {
    const profiles = syncActiveProfile({ ...document.current, ...fields });
    const saved = document.change({ ...fields, profiles });
    changes.emit();
    await saved;
  };

  const hasKey = () => document.current.encryptedKey !== null || secrets.held(keyName) !== undefined;
  const apiKey = () => secrets.read(keyName, document.current.encryptedKey) ?? null;
  if (hasKey() && apiKey() === null) {
    void secrets.settled.then(() => apiKey() !== null && changes.emit());
  }

  return {
    gatewayUrl: () => withoutSlashes(document.current.gatewayUrl),
    apiKey,
    hasKey,
    keychainSettled: Promise.race([secrets.settled, wait(unlockingMs, undefined, { ref: false })]),
    keyFingerprint() {
      const held = secrets.held(keyName);
      const identity = document.current.encryptedKey ?? (held === undefined ? undefined : `memory:${held}`);
      return identity ? createHash("sha256").update(identity).digest("hex").slice(0, 16) : "";
    },
    async setConnection(gatewayUrl, key, account = null) {
      const encryptedKey = key === "" ? undefined : await secrets.keep(keyName, key);
      const { profiles, activeProfileId } = document.current;
      const active = profiles.find((profile) => profile.id === activeProfileId);
      const isOther = active && withoutSlashes(active.gatewayUrl) !== withoutSlashes(gatewayUrl);
      await changeConnection({
        gatewayUrl,
        ...(isOther && { activeProfileId: null }),
        ...(encryptedKey !== undefined && { encryptedKey, signedInAs: account }),
      });
      return encryptedKey !== null;
    },
    async clearKey() {
      secrets.forget(keyName);
      await changeConnection({ encryptedKey: null, signedInAs: null });
    },
    onConnection: changes.subscribe,

    async saveProfile(name) {
      const { gatewayUrl, encryptedKey, signedInAs, profiles } = document.current;
      const id = randomUUID();
      const host = URL.canParse(gatewayUrl) ? new URL(gatewayUrl).host : gatewayUrl;
      const profile = { id, name: profileName(name) || host, gatewayUrl, encryptedKey, signedInAs };
      await document.change({ profiles: [...profiles, profile], activeProfileId: id });
      return id;
    },
    async switchProfile(id) {
      const profiles = syncActiveProfile(document.current);
      const chosen = profiles.find((profile) => profile.id === id);
      if (!chosen) return false;
      // Switching to the active profile would only lose a key that is held in memory.
      if (id === document.current.activeProfileId) return true;
      secrets.forget(keyName);
      await changeConnection({
        profiles,
        activeProfileId: id,
        gatewayUrl: chosen.gatewayUrl,
        encryptedKey: chosen.encryptedKey,
        signedInAs: chosen.signedInAs ?? null,
      });
      return true;
    },
    async addProfileWithoutKey(givenName, gatewayUrl) {
      const { profiles } = document.current;
      const name = profileName(givenName);
      const isKnown = profiles.some((profile) => profile.name === name && profile.gatewayUrl === gatewayUrl);
      if (name === "" || !/^https?:\/\/\S+$/.test(gatewayUrl) || isKnown) return false;
      const profile = { id: randomUUID(), name, gatewayUrl, encryptedKey: null };
      await document.change({ profiles: [...profiles, profile] });
      return true;
    },
    async renameProfile(id, givenName) {
      const { profiles } = document.current;
      const name = profileName(givenName);
      if (name === "" || !profiles.some((profile) => profile.id === id)) return;
      await document.change({
        profiles: profiles.map((profile) => (profile.id === id ? { ...profile, name } : profile)),
      });
    },
    async removeProfile(id) {
      const { profiles, activeProfileId } = document.current;
      await document.change({
        profiles: profiles.filter((profile) => profile.id !== id),
        activeProfileId: activeProfileId === id ? null : activeProfileId,
      });
    },
  };
}

const syncActiveProfile = ({
  profiles,
  activeProfileId,
  gatewayUrl,
  encryptedKey,
  signedInAs,
}: SettingsFile): readonly ConnectionProfile[] =>
  profiles.map((profile) =>
    profile.id === activeProfileId ? { ...profile, gatewayUrl, encryptedKey, signedInAs } : profile,
  );

const profileName = (name: string): string => name.trim().slice(0, 60);

const withoutSlashes = (address: string): string => address.replace(/\/+$/, "");
