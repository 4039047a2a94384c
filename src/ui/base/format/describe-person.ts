import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import { bcp47Tag } from "../../../shared/texts/translate.ts";
import { hostOf } from "./host-of.ts";

export interface PersonDescription {
  readonly name: string;
  readonly email: string | undefined;
  /** Of the gateway. */
  readonly host: string;
  /** One letter for the picture. */
  readonly initial: string;
}

/** Who is signed in; someone who gave a key is called by the gateway's host. */
export function describePerson({
  gatewayUrl,
  signedInAs,
}: Pick<PublicSettings, "gatewayUrl" | "signedInAs">): PersonDescription {
  const host = hostOf(gatewayUrl.replace(/\/+$/, ""));
  const email = signedInAs?.email || undefined;
  const name = signedInAs?.name || email || host;
  return {
    name,
    email,
    host,
    initial: (name.trim().match(/./u)?.[0] ?? "?").toLocaleUpperCase(bcp47Tag()),
  };
}
