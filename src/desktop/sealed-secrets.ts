import { createCipheriv, createDecipheriv, randomBytes } from "node:crypto";
import { setTimeout as wait } from "node:timers/promises";
import type { Secrets } from "./desktop.ts";

export const masterKeyBytes = 32;

/** Returns undefined without a keychain. Calls `onPrompt` when the keychain asks the person for a password. */
export type FetchMasterKey = (onPrompt: () => void) => Promise<Buffer | undefined>;

/**
 * Seals texts with a key that only the person's keyring keeps. The key is fetched here, once, so that
 * sealing needs no waiting afterwards. A keyring that is slow, or a person who does not answer its
 * question, holds the start up for a limited time; an answer that comes later still counts.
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

/** The sealed bytes tell by themselves whether they are whole and whether the key is theirs. */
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
