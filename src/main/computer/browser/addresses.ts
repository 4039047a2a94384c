import { translate } from "../../../shared/texts/translate.ts";

export type CheckedAddress = { readonly url: string } | { readonly error: string };

export const blankAddress = "about:blank";

const maxLength = 8_000;
const searchAddress = "https://duckduckgo.com/?q=";

const scheme = /^[a-z][a-z\d+.-]*:/i;
const hostWithPort = /^[^/:]+:\d+(?:[/?#]|$)/;
const localHost =
  /^(?:localhost|127\.0\.0\.1|\[::1\]|0\.0\.0\.0|[^\s/]+\.(?:localhost|test))(?::\d+)?(?:[/?#]|$)/i;
const numericHost = /^(?:\d{1,3}(?:\.\d{1,3}){3}|\[[\da-f:.]+\])(?::\d+)?(?:[/?#]|$)/i;

/** Turns what was typed into an address: a local server, a site, or else a web search. */
export function normalizeAddress(typed: string): CheckedAddress {
  const text = typed.trim();
  if (text === "") return { error: translate("core.browserPolicy.emptyUrl") };
  if (text.length > maxLength) return { error: translate("core.browserPolicy.urlTooLong") };
  if (text === blankAddress) return { url: text };
  if (scheme.test(text) && !hostWithPort.test(text)) return checkAddress(text);
  if (localHost.test(text)) return checkAddress(`http://${text}`);
  const [host = ""] = text.split("/", 1);
  const isSite = numericHost.test(text) || (!/\s/.test(text) && /\.[^.\s]{2}/.test(host));
  return isSite ? checkAddress(`https://${text}`) : { url: searchAddress + encodeURIComponent(text) };
}

function checkAddress(address: string): CheckedAddress {
  if (!URL.canParse(address)) return { error: translate("core.browserPolicy.invalidUrl") };
  const { protocol, username, password, href } = new URL(address);
  if (!["http:", "https:", "file:"].includes(protocol)) {
    return { error: translate("core.browserPolicy.unsupportedProtocol", { protocol }) };
  }
  return username || password ? { error: translate("core.browserPolicy.noCredentials") } : { url: href };
}

export const isFileAddress = (address: string): boolean => address.startsWith("file:");
