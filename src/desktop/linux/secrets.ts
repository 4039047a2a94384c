import type { Secrets } from "../desktop.ts";
import { masterKeyBytes, openSealedSecrets } from "../sealed-secrets.ts";
import type { Bus } from "./bus.ts";
import { createKeyInKeyring, findKeyInKeyring } from "./keyring.ts";

export function openSecrets(
  bus: Bus | undefined,
  application: string,
  /** Whether a locked keyring is worth a question before there is a secret to keep. */
  mayUnlock = true,
  limits?: Parameters<typeof openSealedSecrets>[1],
): Promise<Secrets> {
  const request = { application, keyBytes: masterKeyBytes };
  return openSealedSecrets(
    {
      find: async (onPrompt) => bus && findKeyInKeyring(bus, { ...request, mayUnlock, onPrompt }),
      findOrCreate: async () =>
        bus && createKeyInKeyring(bus, { ...request, mayUnlock: true, onPrompt() {} }),
    },
    limits,
  );
}
