import type { Secrets } from "../desktop.ts";
import { masterKeyBytes, openSealedSecrets } from "../sealed-secrets.ts";
import type { Bus } from "./bus.ts";
import { fetchKeyFromKeyring } from "./keyring.ts";

export function openSecrets(
  bus: Bus | undefined,
  application: string,
  limits?: Parameters<typeof openSealedSecrets>[1],
): Promise<Secrets> {
  return openSealedSecrets(
    async (onPrompt) => bus && fetchKeyFromKeyring(bus, { application, keyBytes: masterKeyBytes, onPrompt }),
    limits,
  );
}
