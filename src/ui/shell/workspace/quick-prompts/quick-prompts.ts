export const maxQuickPrompts = 20;
export const maxQuickPromptChars = 500;

/** The prompts as they are saved: trimmed, without blank ones, and with what has been typed but not added. */
export function promptsToSave(rows: readonly string[], typed = ""): readonly string[] {
  const prompts = rows.map((text) => text.trim()).filter(Boolean);
  const last = rows.length < maxQuickPrompts ? typed.trim() : "";
  return last ? [...prompts, last] : prompts;
}

export const findDuplicates = (prompts: readonly string[]): ReadonlySet<string> =>
  new Set(prompts.filter((text, index) => prompts.indexOf(text) !== index));
