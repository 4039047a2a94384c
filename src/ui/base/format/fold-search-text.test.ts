/*
 * Checks that case, accents and the Turkish forms of i make no difference.
 */
import { expect, test } from "vitest";
import { foldSearchText } from "./fold-search-text.ts";

test.each([
  ["Café", "cafe"],
  ["IŞIK İzin ışık", "isik izin isik"],
])("%s is found as %s", (text, folded) => {
  expect(foldSearchText(text)).toBe(folded);
});
