/** Comma-separated words to look for in a text. */
export interface WordList {
  /** Matched as whole words only. */
  readonly whole?: string;
  /** Matched at the start of a word. */
  readonly start?: string;
  /** What may stand right before a beginning, besides the start of the text. By default all but letters. */
  readonly before?: string;
}

export interface WordFinder {
  readonly isIn: (text: string) => boolean;
  /** The text in lower case without the first word that is found. */
  readonly withoutFirst: (text: string) => string;
}

const letter = "[\\p{L}\\p{N}_]";

export function wordFinder(...lists: readonly WordList[]): WordFinder {
  const alternatives = lists.flatMap(({ whole, start, before }) => {
    const opening = before ? `(?<=^|${before})` : `(?<!${letter})`;
    return [
      ...(whole ? [`${opening}(?:${choice(whole)})(?!${letter})`] : []),
      ...(start ? [`${opening}(?:${choice(start)})`] : []),
    ];
  });
  const pattern = new RegExp(alternatives.join("|"), "u");
  return {
    isIn: (text) => inLowerCase(text).some((form) => pattern.test(form)),
    withoutFirst: (text) => {
      const forms = inLowerCase(text);
      return (forms.find((form) => pattern.test(form)) ?? text).replace(pattern, "");
    },
  };
}

const choice = (words: string): string =>
  words
    .split(",")
    .map((word) => word.trim().replace(/\s+/g, "\\s+"))
    .join("|");

/**
 * "SİL" and "ÇIKIŞ" become "sil" and "çıkış" only by Turkish case rules, which get "SIGN" wrong, so both
 * rules are tried.
 */
export function inLowerCase(text: string): readonly string[] {
  const composed = text.normalize("NFC");
  return [...new Set([composed.toLowerCase(), composed.toLocaleLowerCase("tr")])];
}
