/**
 * The browser can't load a custom scheme, so each such address maps to a web address under a reserved domain.
 * The mapping must never change, because page storage is keyed by origin. Only this file knows it:
 * "orvane-app://renderer/index.html" is "https://renderer.orvane-app.invalid/index.html".
 */
export function toWebAddress(address: string): string {
  const [, scheme = "", host, rest] = /^([a-z][a-z0-9+.-]*):\/\/([^/?#]*)(.*)$/s.exec(address) ?? [];
  return isWeb(scheme) || scheme === "" ? address : `https://${host}.${scheme}.invalid${rest}`;
}

export function toAppAddress(address: string): string {
  const [, host, scheme, rest] =
    /^https:\/\/([^./?#]+)\.([^./?#]+)\.invalid(?=[/?#]|$)(.*)$/s.exec(address) ?? [];
  return host === undefined ? address : `${scheme}://${host}${rest}`;
}

export const isAppAddress = (webAddress: string): boolean => toAppAddress(webAddress) !== webAddress;

/** The requests that the shell intercepts. */
export const appAddressPattern = "https://*.invalid/*";

const isWeb = (scheme: string) => scheme === "https" || scheme === "http";
