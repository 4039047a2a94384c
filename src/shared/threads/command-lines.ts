import { isRecord } from "../is-record.ts";

/** Models nest their input in unexpected ways, but never this deep. */
const maxDepth = 8;

/**
 * The command lines in a command tool's input. Both the guard and the tool use this, so that nothing runs
 * that was not judged.
 */
export function commandsOfInput(input: unknown, depth = 0): readonly string[] {
  if (typeof input === "string") return [input];
  if (Array.isArray(input)) {
    return depth < maxDepth ? input.flatMap((element) => commandsOfInput(element, depth + 1)) : [];
  }
  if (!isRecord(input)) return [];
  const carried = [input.commands, input.command, input.cmd].find((value) => value !== undefined);
  if (typeof carried === "string") return [Array.isArray(input.args) ? commandLineOf(input) : carried];
  if (isRecord(carried)) return [commandLineOf(carried)].filter(Boolean);
  if (!Array.isArray(carried)) return [];
  return carried
    .map((entry) => (typeof entry === "string" ? entry : isRecord(entry) ? commandLineOf(entry) : ""))
    .filter(Boolean);
}

/** One command line from a program and its arguments. */
function commandLineOf(record: Readonly<Record<string, unknown>>): string {
  const program = [record.command, record.cmd].find((value) => typeof value === "string") ?? "";
  const args = Array.isArray(record.args) ? record.args.map((arg) => quoteShellWord(String(arg))) : [];
  return [program, ...args].join(" ");
}

/** The word as a POSIX shell reads it back; one without special characters stays as it is. */
export function quoteShellWord(word: string): string {
  return /^[\w@%+=:,./-]+$/.test(word) ? word : `'${word.replaceAll("'", "'\\''")}'`;
}
