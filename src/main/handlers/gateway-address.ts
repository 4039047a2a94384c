const thisComputer = ["localhost", "127.0.0.1", "[::1]"];

/** The key travels to this address: encrypted, or without leaving this computer. */
export function isAllowedGatewayUrl(address: string): boolean {
  if (/\s/.test(address) || !URL.canParse(address)) return false;
  const { protocol, hostname, username, password } = new URL(address);
  if (username !== "" || password !== "") return false;
  return protocol === "https:" || (protocol === "http:" && thisComputer.includes(hostname));
}

export const sameOrigin = (one: string, other: string): boolean =>
  URL.canParse(one) && URL.canParse(other) && new URL(one).origin === new URL(other).origin;
