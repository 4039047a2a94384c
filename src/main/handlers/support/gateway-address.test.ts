import { expect, test } from "vitest";
import { isAllowedGatewayUrl, sameOrigin } from "./gateway-address.ts";

test.each([
  ["https://gateway.example/base", true],
  ["http://localhost:8080", true],
  ["http://127.0.0.1", true],
  ["http://[::1]:8080", true],
  ["http://192.168.1.4", false],
  ["http://localhost.example", false],
  ["https://name:secret@gateway.example", false],
  ["https://name@gateway.example", false],
  ["https://gateway.example/a b", false],
  ["ftp://localhost", false],
  ["gateway.example", false],
])("a key may be sent to %s: %s", (address, isAllowed) => {
  expect(isAllowedGatewayUrl(address)).toBe(isAllowed);
});

test.each([
  ["https://gateway.example", "https://gateway.example:443/other", true],
  ["https://gateway.example", "https://gateway.example:8443", false],
  ["https://gateway.example", "http://gateway.example", false],
  ["nowhere", "nowhere", false],
])("%s and %s are one server: %s", (one, other, isSame) => {
  expect(sameOrigin(one, other)).toBe(isSame);
});
