import { defaultPreferences } from "../../../../shared/settings/preferences.ts";
import { translate } from "../../../../shared/texts/translate.ts";

export const maxQuickPrompts = 20;
export const maxQuickPromptChars = 500;

/** The prompts that come with the application, in the language of the interface. */
export const defaultQuickPrompts = (): readonly string[] => [
  translate("wb.quickPrompts.defaults.structure"),
  translate("wb.quickPrompts.defaults.tests"),
  translate("wb.quickPrompts.defaults.readme"),
];

/** Who never changed the prompts sees them in their own language. */
export function quickPromptsForDisplay(stored: readonly string[]): readonly string[] {
  const { quickPrompts } = defaultPreferences;
  const isUntouched =
    stored.length === quickPrompts.length && stored.every((text, index) => text === quickPrompts[index]);
  return isUntouched ? defaultQuickPrompts() : stored;
}

/** The prompts as they are saved: trimmed, without blank ones, and with what has been typed but not added. */
export function promptsToSave(rows: readonly string[], typed = ""): readonly string[] {
  const prompts = rows.map((text) => text.trim()).filter(Boolean);
  const last = rows.length < maxQuickPrompts ? typed.trim() : "";
  return last ? [...prompts, last] : prompts;
}

export const findDuplicates = (prompts: readonly string[]): ReadonlySet<string> =>
  new Set(prompts.filter((text, index) => prompts.indexOf(text) !== index));
