/*
 * Turns the text typed into a settings field into a value to store, or into a translated message.
 * Both readers take the kind and limits from the preference's schema entry, and report bad input
 * in the result instead of throwing. Saving is left to the caller.
 */
import { type PreferenceKey, preferenceSchema } from "../../shared/settings/preferences.ts";
import { translate } from "../../shared/texts/translate.ts";

/** The parsed value of a typed text, or why it is invalid. */
export type FieldReading<Value> = { readonly value: Value } | { readonly error: string };

/** A comma is a decimal mark, never a thousands separator. */
export function readNumber(key: PreferenceKey, typed: string): FieldReading<number> {
  const spec = preferenceSchema[key];
  // Number("") is 0, so blank text is made NaN by hand. Only the first comma is replaced: "1,5"
  // gives 1.5, but "1,2,3" fails.
  const number = typed.trim() === "" ? Number.NaN : Number(typed.trim().replace(",", "."));
  const isWhole = spec.kind === "int";
  if (isWhole ? !Number.isInteger(number) : !Number.isFinite(number)) {
    return { error: translate(`settings.controls.${isWhole ? "enterInteger" : "enterNumber"}`) };
  }
  const { min = 0, max = Number.MAX_SAFE_INTEGER } = "min" in spec ? spec : {};
  if (number < min || number > max) return { error: translate("settings.controls.rangeError", { min, max }) };
  return { value: number };
}

/** A list has one entry a line. */
export function readText(key: PreferenceKey, typed: string): FieldReading<string | readonly string[]> {
  const spec = preferenceSchema[key];
  if (spec.kind === "list") {
    const lines = typed.split(/\r?\n/).map((line) => line.trim());
    // Blanks and repeats go before the limits are checked, and the first occurrence keeps its
    // place.
    const entries = [...new Set(lines.filter((line) => line !== ""))];
    const { maxItems, maxLen } = spec;
    const fits = entries.length <= maxItems && entries.every((entry) => entry.length <= maxLen);
    return fits
      ? { value: entries }
      : { error: translate("settings.controls.maxLinesError", { maxItems, maxLen }) };
  }
  // Plain text is neither trimmed nor split, so outer spaces count towards the limit.
  const max = "max" in spec ? spec.max : Number.MAX_SAFE_INTEGER;
  return typed.length <= max
    ? { value: typed }
    : { error: translate("settings.controls.maxCharsError", { max, current: typed.length }) };
}
