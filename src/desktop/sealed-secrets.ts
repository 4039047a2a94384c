import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import type { Secrets } from "./desktop.ts";

export const masterKeyBytes = 32;

/** The keychain's part: it keeps one random key for the application. Both return undefined without a keychain. */
export interface MasterKeySource {
  /** Calls `onPrompt` when the keychain asks the person for a password. */
  find(onPrompt: () => void): Promise<Buffer | "none" | undefined>;
  findOrCreate(): Promise<Buffer | undefined>;
}

/**
 * Encrypts texts with a key that is stored only in the keychain. A stored key is fetched here, so that decrypting is
 * synchronous afterwards. It may arrive later if the keychain is slow, or asks the person for its password. A new key
 * is made only when there is a secret to keep.
 */
export async function openSealedSecrets(
  source: MasterKeySource,
  limits = { keychainMs: 3_000, personMs: 120_000 },
): Promise<Secrets> {
  let found: Buffer | "none" | undefined;
  let creating: Promise<void> | undefined;
  let hasAnswered = false;
  let onPrompt = () => {};
  const prompted = new Promise<void>((resolve) => {
    onPrompt = resolve;
  });
  const settled = source.find(onPrompt).then((result) => {
    found = result;
    hasAnswered = true;
  });
  const within = (ms: number, ...events: readonly Promise<void>[]) =>
    Promise.race([...events, wait(ms, undefined, { ref: false })]);
  await within(limits.keychainMs, settled, prompted);

  const key = () => (found === "none" ? undefined : found);
  const knownKey = () => {
    const known = key();
    if (known === undefined) throw new Error("There is no keychain to take the key from");
    return known;
  };
  const create = async () => {
    await settled;
    if (!key()) found = await source.findOrCreate();
  };
  return {
    settled,
    get isAvailable() {
      return !hasAnswered || found !== undefined;
    },
    async prepare() {
      if (!key()) {
        creating ??= create().finally(() => {
          creating = undefined;
        });
        await within(limits.personMs, creating);
      }
      return key() !== undefined;
    },
    encrypt: (text) => seal(knownKey(), text),
    decrypt: (sealed) => unseal(knownKey(), sealed),
  };
}

const format = 1;
const nonceBytes = 12;
const tagBytes = 16;
const headBytes = 1 + nonceBytes + tagBytes;

/** Authenticated encryption: decrypting detects modified bytes and a wrong key. */
function seal(key: Buffer, text: string): Uint8Array {
  const nonce = randomBytes(nonceBytes);
  const cipher = createCipheriv("aes-256-gcm", key, nonce);
  const sealed = Buffer.concat([cipher.update(text, "utf8"), cipher.final()]);
  return Buffer.concat([Buffer.of(format), nonce, cipher.getAuthTag(), sealed]);
}

function unseal(key: Buffer, sealed: Uint8Array): string {
  if (sealed[0] !== format || sealed.length < headBytes) throw new Error("These bytes hold no sealed text");
  const decipher = createDecipheriv("aes-256-gcm", key, sealed.subarray(1, 1 + nonceBytes));
  decipher.setAuthTag(sealed.subarray(1 + nonceBytes, headBytes));
  return Buffer.concat([decipher.update(sealed.subarray(headBytes)), decipher.final()]).toString("utf8");
}
