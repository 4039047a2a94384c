import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** The prompts that come with the application, in the language of the interface. */
export const defaultQuickPrompts = (): readonly string[] => [
  translate("wb.quickPrompts.defaults.structure"),
  translate("wb.quickPrompts.defaults.tests"),
  translate("wb.quickPrompts.defaults.readme"),
];

/** Prompts that the person never changed are shown in the current language. */
export function quickPromptsForDisplay(stored: readonly string[]): readonly string[] {
  const { quickPrompts } = defaultPreferences;
  const isUntouched =
    stored.length === quickPrompts.length && stored.every((text, index) => text === quickPrompts[index]);
  return isUntouched ? defaultQuickPrompts() : stored;
}
