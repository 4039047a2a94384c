import { unknown } from "./path-pattern.ts";
import { type ShellCommand, type ShellWord, shellCommands } from "./shell-commands.ts";

/** The commands of a text with the variables filled in whose values it tells, and `unknown` for the others. */
export function commandsWithValues(
  text: string,
  initial: Readonly<Record<string, string>> = {},
): readonly ShellCommand[] {
  const values = new Map(Object.entries({ IFS: " ", ...initial }));
  return shellCommands(text).map((command) => ({
    words: command.words.map((word) => withValues(word, values)),
    redirects: command.redirects.map(({ writes, target }) => ({
      writes,
      target: withValues(target, values),
    })),
  }));
}

/** The word may also set a variable. */
function withValues(word: ShellWord, values: Map<string, string>): ShellWord {
  const text = word.dynamic ? filled(word.text, values) : word.text;
  const equals = text.indexOf("=");
  if (equals > 0 && /^\w+$/.test(text.slice(0, equals)))
    values.set(text.slice(0, equals), text.slice(equals + 1));
  return word.dynamic ? { text, glob: word.glob, dynamic: text.includes(unknown) } : word;
}

function filled(text: string, values: ReadonlyMap<string, string>): string {
  const result = text.replace(
    /\$(?:(\w+)|\{(\w+)\}|\{[^{}]*\}|\(\)|[^\s\w])/g,
    (_all, plain?: string, braced?: string) => values.get(plain ?? braced ?? "") ?? unknown,
  );
  // Values that are put together from themselves double with each step.
  return result.length > text.length + 4_096 ? unknown : result;
}
