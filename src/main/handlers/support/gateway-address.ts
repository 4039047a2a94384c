import { translate } from "../../../shared/texts/translate.ts";

const thisComputer = ["localhost", "127.0.0.1", "[::1]"];

/** The key travels to this address: encrypted, or without leaving this computer. */
export function isAllowedGatewayUrl(address: string): boolean {
  if (/\s/.test(address) || !URL.canParse(address)) return false;
  const { protocol, hostname, username, password } = new URL(address);
  if (username !== "" || password !== "") return false;
  return protocol === "https:" || (protocol === "http:" && thisComputer.includes(hostname));
}

/** The address as it is stored. Throws the text for one that can't be used. */
export function readGatewayUrl(given: string): string {
  const address = given.trim().replace(/\/+$/, "");
  if (!isAllowedGatewayUrl(address)) throw new Error(translate("core.main.errors.invalidGatewayUrl"));
  return address;
}

export const sameOrigin = (one: string, other: string): boolean =>
  URL.canParse(one) && URL.canParse(other) && new URL(one).origin === new URL(other).origin;
