/**
 * Characters that turn the reading direction or show nothing at all: with them a command reads
 * differently from what it does. Those that join letters and emoji, or choose their form, stay.
 */
const hidden = /((?![\t\n\p{VS}]|\u200c|\u200d|\r\n)[\p{Cc}\p{Cf}\p{DI}\p{Zl}\p{Zp}\u2800\u{1d159}])\1*/gu;

export const showHiddenCharacters = (text: string): string =>
  text.replace(hidden, (run, character: string) => {
    const code = character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, "0");
    return `‹U+${code}${timesText(run.length / character.length)}›`;
  });

/** Wider than an indentation, or than the gap before a comment. */
const widestGap = 60;
const tabWidth = 8;
const blanks = /(?:[\p{Zs}\t\p{VS}]|\u200c|\u200d){8,}/gu;
const blankLines = /(?:\r?\n(?:[\p{Zs}\t\p{VS}]|\u200c|\u200d)*){9,}/gu;

/**
 * For what is to be approved: gaps that could push the rest out of sight are shortened too. Cut the text
 * only after this.
 */
export const showWithoutGaps = (text: string): string =>
  showHiddenCharacters(text)
    .replace(blankLines, (run) => `\n‹⏎${timesText(run.split("\n").length - 1)}›\n`)
    .replace(blanks, (run) => {
      const width = run.length + (tabWidth - 1) * (run.split("\t").length - 1);
      return width > widestGap ? `‹␣${timesText(run.length)}›` : run;
    });

const timesText = (count: number): string => (count > 1 ? ` ×${count}` : "");
