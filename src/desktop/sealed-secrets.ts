import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import type { Secrets } from "./desktop.ts";

export const masterKeyBytes = 32;

/** Returns undefined without a keychain. Calls `onPrompt` when the keychain asks the person for a password. */
export type FetchMasterKey = (onPrompt: () => void) => Promise<Buffer | undefined>;

/**
 * Encrypts texts with a key that is stored only in the keyring. The key is fetched once, here, so that
 * encrypting is synchronous afterwards. A slow keyring or an unanswered prompt delays start-up for a limited
 * time; a key that arrives later is still used.
 */
export async function openSealedSecrets(
  fetchKey: FetchMasterKey,
  limits = { keyringMs: 3_000, personMs: 30_000 },
): Promise<Secrets> {
  let key: Buffer | undefined;
  let isPersonAsked = false;
  const fetching = fetchKey(() => {
    isPersonAsked = true;
  }).then((fetched) => {
    key = fetched;
  });
  const limit = (ms: number) => wait(ms, undefined, { ref: false });
  await Promise.race([fetching, limit(limits.keyringMs)]);
  if (isPersonAsked) await Promise.race([fetching, limit(limits.personMs)]);

  const knownKey = () => {
    if (key === undefined) throw new Error("There is no keyring to take the key from");
    return key;
  };
  return {
    settled: Promise.race([fetching, limit(limits.personMs)]),
    get isAvailable() {
      return key !== undefined;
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
