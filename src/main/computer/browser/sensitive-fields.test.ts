import { expect, test } from "vitest";
import { sensitiveFieldKind } from "./sensitive-fields.ts";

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
  [{ type: "search", name: "pass" }, undefined],
  [{ name: "shipping", label: "Passenger", autocomplete: "cc-name" }, undefined],
])("%j is %s", (field, kind) => {
  expect(sensitiveFieldKind(field)).toBe(kind);
});
