import { remember } from "../../../shared/remember.ts";
import { unknown } from "./path-pattern.ts";
import { type ShellCommand, type ShellWord, shellCommands } from "./shell-commands.ts";

/**
 * The commands of a text with the variables filled in whose values it tells, and `unknown` for the others. A
 * command with variables that nobody sets comes twice: also with nothing in their place.
 */
export function commandsWithValues(
  text: string,
  initial: Readonly<Record<string, string>> = {},
): readonly ShellCommand[] {
  const commands = shellCommands(text);
  if (!/[$`~=]/.test(text)) return commands;
  const variables = new Variables(text, { IFS: " ", ...initial });
  return commands.flatMap((command) => {
    variables.unsetValue = unknown;
    variables.hasMetUnset = false;
    const filled = withValues(command, variables);
    variables.unsetValue = "";
    return variables.hasMetUnset ? [filled, withValues(command, variables)] : [filled];
  });
}

/** Variables that name something in the home folder, such as XDG_CONFIG_HOME. What an agent runs inherits them. */
export const inheritedPaths = remember((home: string): Readonly<Record<string, string>> => {
  const inHome = Object.entries(process.env).filter(([, value]) => value?.startsWith(`${home}/`));
  return Object.fromEntries(inHome.map(([name, value = ""]) => [name, value]));
});

class Variables {
  unsetValue = unknown;
  hasMetUnset = false;
  private readonly text: string;
  private readonly values: Map<string, string>;
  /** Every name that the text could set: all that stand there without "$". */
  private names: ReadonlySet<string> | undefined;

  constructor(text: string, initial: Readonly<Record<string, string>>) {
    this.text = text;
    this.values = new Map(Object.entries(initial));
  }

  set(name: string, value: string): void {
    this.values.set(name, value);
  }

  /** Undefined when somebody else may have set it. */
  get(name: string): string | undefined {
    const known = this.values.get(name);
    if (known !== undefined) return known;
    this.names ??= new Set(this.text.match(/(?<![\w$]|\$\{)[a-z_]\w*/gi));
    if (name in process.env || this.names.has(name) || (/^\d/.test(name) && this.names.has("set"))) {
      return undefined;
    }
    this.hasMetUnset = true;
    return this.unsetValue;
  }
}

const withValues = ({ words, redirects }: ShellCommand, variables: Variables): ShellCommand => ({
  words: words.flatMap((word) => wordsOf(withValue(word, variables))),
  redirects: redirects.map(({ writes, target }) => ({ writes, target: withValue(target, variables) })),
});

/** The word may also set a variable. */
function withValue(word: ShellWord, variables: Variables): ShellWord {
  let text = word.dynamic ? filled(word.text, variables) : word.text;
  // Somebody's home folder, the working folder, the one before it.
  if (/^~[^/]/.test(text)) {
    text = text.replace(/^~([+-]|[\w.-]+)(?=\/|$)/, (_all, name: string) =>
      name === "+" ? (variables.get("PWD") ?? ".") : name === "-" ? unknown : "~",
    );
  }
  const equals = text.indexOf("=");
  if (equals > 0 && /^\w+$/.test(text.slice(0, equals)))
    variables.set(text.slice(0, equals), text.slice(equals + 1));
  return text === word.text ? word : { ...word, text, dynamic: text.includes(unknown) };
}

function wordsOf(word: ShellWord): readonly ShellWord[] {
  if (!word.splits || /^\w+=/.test(word.text)) return [word];
  if (word.text === "") return [];
  if (!/\s/.test(word.text)) return [word];
  return word.text
    .split(/\s+/)
    .filter(Boolean)
    .map((text) => ({ ...word, text }));
}

function filled(text: string, variables: Variables): string {
  const result = text.replace(
    /\$(?:(\d|[a-z_]\w*)|\{(\w*)([^{}]*)\}|\(\)|[^\s\w{])/gi,
    (_all, plain?: string, braced?: string, change = "") => {
      if (braced === "" && change === "") return "";
      const name = plain ?? braced;
      return (name && changed(variables.get(name), change, variables)) ?? unknown;
    },
  );
  // Values that are put together from themselves double with each step.
  if (result.length > text.length + 4_096) return unknown;
  // "${A:-${B}}" is read from the inside out.
  return result !== text && result.includes("${") ? filled(result, variables) : result;
}

/** What becomes of a value in "${NAME#start}", "${NAME%end}" and "${NAME:-other}". */
function changed(value: string | undefined, change: string, variables: Variables): string | undefined {
  const [, operator, operand = ""] = /^(:?[-=+]|##?|%%?)(.*)$/s.exec(change) ?? [];
  if (operator === undefined) return change === "" ? value : undefined;
  if (/[-=]/.test(operator)) return value && value !== unknown ? value : filled(operand, variables);
  if (operator.includes("+")) return filled(operand, variables);
  if (value === undefined || /[*?[]/.test(operand)) return undefined;
  if (operator.startsWith("#")) return value.startsWith(operand) ? value.slice(operand.length) : value;
  return value.endsWith(operand) ? value.slice(0, value.length - operand.length) : value;
}
