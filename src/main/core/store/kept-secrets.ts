import type { Secrets } from "../../../desktop/desktop.ts";

/**
 * Keys and passwords. They are stored in the settings file, encrypted with the desktop's keychain; without a
 * keychain they are held in memory until the application ends.
 */
export interface KeptSecrets {
  /** Resolves when the keychain has been asked for the key. The person may take any time to unlock it. */
  readonly settled: Promise<void>;
  /** Returns the encrypted form for the settings file, or null if the secret is held in memory only. */
  keep(name: string, secret: string): Promise<string | null>;
  /** Returns undefined if there is no secret, or if it can't be decrypted. */
  read(name: string, sealed: string | null | undefined): string | undefined;
  /** The secret, if it is in memory alone. */
  held(name: string): string | undefined;
  forget(name: string): void;
}

export function createKeptSecrets(secrets: Secrets): KeptSecrets {
  const inMemory = new Map<string, string>();
  return {
    settled: secrets.settled,
    async keep(name, secret) {
      const canEncrypt = await secrets.prepare();
      inMemory.delete(name);
      if (canEncrypt) return Buffer.from(secrets.encrypt(secret)).toString("base64");
      inMemory.set(name, secret);
      return null;
    },
    read(name, sealed) {
      const held = inMemory.get(name);
      if (held !== undefined || !sealed || !secrets.isAvailable) return held;
      try {
        return secrets.decrypt(Buffer.from(sealed, "base64"));
      } catch {
        // Encrypted on another computer, or with a keychain that has since been reset.
        return undefined;
      }
    },
    held: (name) => inMemory.get(name),
    forget: (name) => void inMemory.delete(name),
  };
}
