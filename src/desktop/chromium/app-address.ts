/**
 * The browser can't load addresses of a scheme of our own. Behind each stands a web address that nobody
 * can own, which stays the same for good, since what pages store hangs on it. Only this file knows it:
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

/** What the browser asks the shell for. */
export const appAddressPattern = "https://*.invalid/*";

const isWeb = (scheme: string) => scheme === "https" || scheme === "http";
