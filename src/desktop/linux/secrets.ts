import type { Secrets } from "../desktop.ts";
import { masterKeyBytes, openSealedSecrets } from "../sealed-secrets.ts";
import type { Bus } from "./bus.ts";
import { createKeyInKeyring, findKeyInKeyring } from "./keyring.ts";

export function openSecrets(
  bus: Bus | undefined,
  application: string,
  limits?: Parameters<typeof openSealedSecrets>[1],
): Promise<Secrets> {
  const request = { application, keyBytes: masterKeyBytes };
  return openSealedSecrets(
    {
      find: async (onPrompt) => bus && findKeyInKeyring(bus, { ...request, onPrompt }),
      findOrCreate: async () => bus && createKeyInKeyring(bus, { ...request, onPrompt() {} }),
    },
    limits,
  );
}
