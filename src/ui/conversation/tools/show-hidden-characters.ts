/**
 * Characters that turn the reading direction or show nothing at all: with them a command reads
 * differently from what it does. Those that join letters and emoji stay.
 */
const hidden = /(?![\t\n\u200c\u200d]|\r\n)[\p{Cc}\p{Cf}\p{Zl}\p{Zp}\u115f\u1160\u3164\uffa0]/gu;

export const showHiddenCharacters = (text: string): string =>
  text.replace(hidden, (character) => {
    const code = character.codePointAt(0)?.toString(16).toUpperCase().padStart(4, "0");
    return `‹U+${code}›`;
  });
