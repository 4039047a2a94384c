/*
 * Keeps one key for each local agent. The settings document holds the encrypted key with a
 * preview, and a key that can't be encrypted stays in the kept secrets' memory without an entry in
 * the document. Setting a key therefore goes to the kept secrets first, and their answer decides
 * what the document gets.
 */
import {
  agentKeyPreview,
  type LocalAgentId,
  type LocalAgentKeys,
  localAgentIds,
} from "../../../shared/system/local-agents.ts";
import type { KeptSecrets } from "./kept-secrets.ts";
import type { SettingsDocument } from "./settings-document.ts";

export interface LocalAgentKeyStore {
  localAgentKey(agent: LocalAgentId): string | null;
  localAgentKeyInfo(): LocalAgentKeys;
  /** An empty key removes it. Returns false when it is held in memory only. */
  setLocalAgentKey(agent: LocalAgentId, key: string): Promise<boolean>;
}

export function createLocalAgentKeyStore(
  document: SettingsDocument,
  secrets: KeptSecrets,
): LocalAgentKeyStore {
  const nameOf = (agent: LocalAgentId) => `key of ${agent}`;
  return {
    localAgentKey: (agent) =>
      secrets.read(nameOf(agent), document.current.localAgentKeys[agent]?.encrypted) ?? null,
    localAgentKeyInfo() {
      const previews = localAgentIds.flatMap((agent) => {
        const held = secrets.held(nameOf(agent));
        // A key in memory has no stored preview, so it is made from the key itself.
        const preview = held ? agentKeyPreview(held) : document.current.localAgentKeys[agent]?.preview;
        return preview === undefined ? [] : [[agent, { preview }]];
      });
      return Object.fromEntries(previews);
    },
    async setLocalAgentKey(agent, key) {
      // An empty key never reaches `keep`, which would otherwise drop the copy in memory.
      if (key === "") secrets.forget(nameOf(agent));
      // Undefined means removed and null means held in memory. Neither gets an entry, but only
      // null makes the result false.
      const encrypted = key === "" ? undefined : await secrets.keep(nameOf(agent), key);
      // Read after the wait for the keychain, so that keys of other agents changed meanwhile are
      // retained.
      const { [agent]: _, ...others } = document.current.localAgentKeys;
      const entry = encrypted && { [agent]: { encrypted, preview: agentKeyPreview(key) } };
      await document.change({ localAgentKeys: { ...others, ...entry } });
      return encrypted !== null;
    },
  };
}
