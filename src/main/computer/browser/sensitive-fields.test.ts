/*
 * Runs the field classifier over a table of field descriptions and compares each result with the
 * exact Turkish phrase, or with undefined for an ordinary field. A changed phrase therefore fails
 * here too.
 */
import { expect, test } from "vitest";
import { sensitiveFieldKind } from "./sensitive-fields.ts";

// The rows with undefined guard against near misses. "Discard notes" contains "card no", but a
// blank after "card" counts only where "card" begins a word; "Compass" has "pass" inside a longer
// word. "txtCardNumber" matches because it is first split into "txt card number".
test.each([
  [{ type: "Password" }, "şifre alanı"],
  [{ autocomplete: "section-a new-password" }, "şifre alanı"],
  [{ autocomplete: "one-time-code" }, "tek kullanımlık kod alanı"],
  [{ autocomplete: "billing cc-exp-month" }, "kart bilgisi alanı"],
  [{ name: "card_exp_month" }, "ödeme veya hesap numarası alanı"],
  [{ label: "Your IBAN" }, "ödeme veya hesap numarası alanı"],
  [{ id: "tc_kimlik" }, "kimlik numarası alanı"],
  [{ name: "pin" }, "şifre veya doğrulama kodu alanı"],
  [{ label: "Doğrulama kodu" }, "şifre veya doğrulama kodu alanı"],
  [{ label: "T.C. KİMLİK NO" }, "kimlik numarası alanı"],
  [{ label: "T.C. Kimlik Numaranız" }, "kimlik numarası alanı"],
  [{ label: "GÜVENLİK KODU" }, "şifre veya doğrulama kodu alanı"],
  [{ label: "ŞİFRENİZ" }, "şifre veya doğrulama kodu alanı"],
  [{ name: "txtCardNumber" }, "ödeme veya hesap numarası alanı"],
  [{ type: "text", name: "newpassword" }, "şifre veya doğrulama kodu alanı"],
  [{ type: "search", name: "pass" }, undefined],
  [{ role: "combobox", type: "text", autocomplete: "new-password", label: "Country" }, undefined],
  [{ role: "combobox", type: "password", autocomplete: "new-password" }, "şifre alanı"],
  [{ label: "Compass heading" }, undefined],
  [{ label: "Discard notes", name: "phone_time" }, undefined],
  [{ label: "Kimlik notu" }, undefined],
  [{ name: "shipping", label: "Passenger", autocomplete: "cc-name" }, undefined],
])("%j is %s", (field, kind) => {
  expect(sensitiveFieldKind(field)).toBe(kind);
});
