import { expect, test } from "vitest";
import { matchBlockedSite } from "./blocked-sites.ts";

test.each<[string, readonly string[], string | undefined]>([
  ["https://example.com/a", ["", "other.org", " Example.com "], "example.com"],
  ["https://mail.EXAMPLE.com./", ["*.example.com"], "example.com"],
  ["http://example.com:8080", ["https://example.com/path"], "example.com"],
  ["https://notexample.com", ["example.com"], undefined],
  ["https://bücher.example", ["bücher.example"], "xn--bcher-kva.example"],
  ["file:///a", ["a"], undefined],
  ["example.com", ["example.com"], undefined],
])("%s against %j finds %s", (address, entries, site) => {
  expect(matchBlockedSite(address, entries)).toBe(site);
});
