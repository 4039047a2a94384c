/** The site of the first entry that the address belongs to, subdomains included; undefined when there is none. */
export function matchBlockedSite(address: string, entries: readonly string[]): string | undefined {
  const host = URL.canParse(address) ? withoutLastDot(new URL(address).hostname) : "";
  if (host === "") return undefined;
  return entries.map(siteOf).find((site) => site !== "" && (host === site || host.endsWith(`.${site}`)));
}

/** People write "example.com", "*.example.com" or a whole address. */
function siteOf(entry: string): string {
  const text = entry.trim().toLowerCase();
  const address = /^[a-z]+:\/\//.test(text) ? text : `https://${text}`;
  const host = URL.canParse(address) ? new URL(address).hostname : text.replace(/\/.*/s, "");
  return withoutLastDot(host.replace(/^\*\./, ""));
}

/** "example.com." is the same host. */
const withoutLastDot = (host: string): string => host.replace(/\.$/, "");
