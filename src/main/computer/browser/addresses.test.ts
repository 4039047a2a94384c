import { expect, test } from "vitest";
import { normalizeAddress } from "./addresses.ts";

test.each([
  [" localhost:3000 ", "http://localhost:3000/"],
  ["LOCALHOST:3000?token=x", "http://localhost:3000/?token=x"],
  ["[::1]:80/a", "http://[::1]/a"],
  ["shop.test/cart", "http://shop.test/cart"],
  ["example.com/a", "https://example.com/a"],
  ["example.com:8443", "https://example.com:8443/"],
  ["10.0.0.1/admin?token=x", "https://10.0.0.1/admin?token=x"],
  ["10.0.0.1:8080", "https://10.0.0.1:8080/"],
  ["about:blank", "about:blank"],
  ["file:///a b.html", "file:///a%20b.html"],
  ["what is example.com", "https://duckduckgo.com/?q=what%20is%20example.com"],
  ["weather", "https://duckduckgo.com/?q=weather"],
])("%s leads to %s", (typed, url) => {
  expect(normalizeAddress(typed)).toEqual({ url });
});

test.each([
  [" ", "empty"],
  [`https://example.com/${"a".repeat(8_000)}`, "too long"],
  ["javascript:alert(1)", '"javascript:"'],
  ["view-source:file:///etc/passwd", '"view-source:"'],
  ["chrome://settings", '"chrome:"'],
  ["https://ada:secret@example.com", "username or password"],
  ["http://", "Invalid"],
])("%.40s is refused: %s", (typed, reason) => {
  expect(normalizeAddress(typed)).toEqual({ error: expect.stringContaining(reason) });
});
