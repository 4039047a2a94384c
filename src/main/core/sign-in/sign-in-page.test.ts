/*
 * Checks the shape of the sign-in address and the limits of the device name.
 */
import { expect, test } from "vitest";
import { deviceName, newProof, signInAddress } from "./sign-in-page.ts";

test("the page is asked for in the person's language, except English", () => {
  const address = (locale: "de" | "en", isSignUp = false) =>
    signInAddress({ gatewayUrl: "https://gateway.example", locale, isSignUp }, newProof(), 4711);
  // Base64url without padding turns the 24 random bytes of the state into 32 characters, and the
  // 32-byte SHA-256 challenge into 43.
  expect(address("de")).toMatch(
    /^https:\/\/gateway\.example\/de\/auth\/desktop\?port=4711&state=[\w-]{32}&challenge=[\w-]{43}&device=[^&]+$/,
  );
  expect(address("en", true)).toMatch(/^https:\/\/gateway\.example\/auth\/desktop\?port=.*&signup=1$/);
});

test.each([
  ["ada.LOCAL", "ada"],
  ["", "Desktop"],
  ["a".repeat(50), "a".repeat(40)],
])("%j is called %j", (host, name) => {
  expect(deviceName(host)).toBe(name);
});
