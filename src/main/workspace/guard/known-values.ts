import { remember } from "../../../shared/remember.ts";
import { unknown } from "./path-pattern.ts";
import { type ShellCommand, type ShellWord, shellCommands } from "./shell-commands.ts";

/** The commands of a text with the variables filled in whose values it tells, and `unknown` for the others. */
export function commandsWithValues(
  text: string,
  initial: Readonly<Record<string, string>> = {},
): readonly ShellCommand[] {
  const commands = shellCommands(text);
  if (!/[$`~=]/.test(text)) return commands;
  const values = new Map(Object.entries({ IFS: " ", ...initial }));
  return commands.map((command) => ({
    words: command.words.flatMap((word) => wordsOf(withValues(word, values))),
    redirects: command.redirects.map(({ writes, target }) => ({
      writes,
      target: withValues(target, values),
    })),
  }));
}

/** Variables that name something in the home folder, such as XDG_CONFIG_HOME. What an agent runs inherits them. */
export const inheritedPaths = remember((home: string): Readonly<Record<string, string>> => {
  const inHome = Object.entries(process.env).filter(([, value]) => value?.startsWith(`${home}/`));
  return Object.fromEntries(inHome.map(([name, value = ""]) => [name, value]));
});

/** The word may also set a variable. */
function withValues(word: ShellWord, values: Map<string, string>): ShellWord {
  let text = word.dynamic ? filled(word.text, values) : word.text;
  // Somebody's home folder, the working folder, the one before it.
  if (/^~[^/]/.test(text)) {
    text = text.replace(/^~([+-]|[\w.-]+)(?=\/|$)/, (_all, name: string) =>
      name === "+" ? (values.get("PWD") ?? ".") : name === "-" ? unknown : "~",
    );
  }
  const equals = text.indexOf("=");
  if (equals > 0 && /^\w+$/.test(text.slice(0, equals)))
    values.set(text.slice(0, equals), text.slice(equals + 1));
  return text === word.text ? word : { ...word, text, dynamic: text.includes(unknown) };
}

function wordsOf(word: ShellWord): readonly ShellWord[] {
  if (!word.splits || !/\s/.test(word.text) || /^\w+=/.test(word.text)) return [word];
  return word.text
    .split(/\s+/)
    .filter(Boolean)
    .map((text) => ({ ...word, text }));
}

function filled(text: string, values: ReadonlyMap<string, string>): string {
  const result = text.replace(
    /\$(?:(\w+)|\{(\w+)(?::?[-=]([^{}]*))?\}|\{[^{}]*\}|\(\)|[^\s\w])/g,
    (_all, plain?: string, braced?: string, standIn?: string) =>
      values.get(plain ?? braced ?? "") ?? (standIn ? filled(standIn, values) : unknown),
  );
  // Values that are put together from themselves double with each step.
  return result.length > text.length + 4_096 ? unknown : result;
}
