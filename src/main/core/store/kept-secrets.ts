import type { Secrets } from "../../../desktop/desktop.ts";

/**
 * Keys and passwords. The settings file gets them sealed by the desktop's keychain; where there is none
 * they are held here and end with the application.
 */
export interface KeptSecrets {
  /** Resolves once it is known whether there is a keychain. */
  readonly settled: Promise<void>;
  hasKeychain(): boolean;
  /** What the settings file may hold, or null when the secret is held in memory alone. */
  keep(name: string, secret: string): string | null;
  /** Nothing when there is none, or when it can't be read. */
  read(name: string, sealed: string | null | undefined): string | undefined;
  /** The secret, if it is in memory alone. */
  held(name: string): string | undefined;
  forget(name: string): void;
}

export function createKeptSecrets(secrets: Secrets): KeptSecrets {
  const inMemory = new Map<string, string>();
  return {
    settled: secrets.settled,
    hasKeychain: () => secrets.isAvailable,
    keep(name, secret) {
      inMemory.delete(name);
      if (secrets.isAvailable) return Buffer.from(secrets.encrypt(secret)).toString("base64");
      inMemory.set(name, secret);
      return null;
    },
    read(name, sealed) {
      const held = inMemory.get(name);
      if (held !== undefined || !sealed || !secrets.isAvailable) return held;
      try {
        return secrets.decrypt(Buffer.from(sealed, "base64"));
      } catch {
        // Sealed on another computer, or before the keychain was made anew: as good as none.
        return undefined;
      }
    },
    held: (name) => inMemory.get(name),
    forget: (name) => void inMemory.delete(name),
  };
}
