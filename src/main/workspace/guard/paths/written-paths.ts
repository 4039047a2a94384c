/*
 * Works out from a command's words alone which paths it writes. Redirect targets are collected
 * first; then a table tells which arguments of the program are written, and the words are picked
 * by that rule. A command without a listed program yields only its redirects.
 */
import { findProgram, programName, type ShellCommand } from "../shell/command-words.ts";

/** Which of its arguments a program writes. */
type Written = "all" | "last" | "afterScript" | "output";

const programs: ReadonlyMap<string, Written> = new Map([
  ["tee", "all"],
  ["mv", "all"],
  ["truncate", "all"],
  ["cp", "last"],
  ["install", "last"],
  ["ln", "last"],
  ["rsync", "last"],
  ["ditto", "last"],
  ["sed", "afterScript"],
  ["curl", "output"],
  ["wget", "output"],
]);

/**
 * A ".." anywhere further on rules the match out, so "/tmp/../etc/hosts" still counts as written.
 */
const temporary = /^\/tmp\/(?!.*\.\.)/;

/** Returns the paths that a command writes, judging by its words. Temporary files don't count. */
export function writtenPaths(command: ShellCommand): readonly string[] {
  const redirected = command.redirects.filter(({ writes }) => writes).map(({ target }) => target.text);
  const at = findProgram(command, (name) => programs.has(name));
  if (at < 0) return redirected;
  const [program = "", ...args] = command.words.slice(at).map(({ text }) => text);
  const name = programName(program);
  const given = writtenArguments(programs.get(name), args);
  return [...redirected, ...(name === "tee" ? given : given.filter((path) => !temporary.test(path)))];
}

function writtenArguments(written: Written | undefined, args: readonly string[]): readonly string[] {
  const operands = args.filter((arg) => !arg.startsWith("-"));
  switch (written) {
    case "last": {
      const target = optionValue(args, /^(?:-t|--target-directory(?:=|$))/);
      // For `cp a b` this is "b"; a single operand names no destination.
      return target ?? (operands.length > 1 ? operands.slice(-1) : []);
    }
    case "afterScript": {
      // Without an in-place option the operands are taken as only read.
      if (!args.some((arg) => /^(?:-[a-zA-Z]*i|--in-place)/.test(arg))) return [];
      const takesScript = /^(?:-[a-zA-Z]*[ef]|--expression|--file)$/;
      const hasScriptOption = args.some(
        (arg) => takesScript.test(arg) || /^(?:-e|--(?:expression|file)=)/.test(arg),
      );
      // For macOS an empty text follows "-i".
      const files = args.filter(
        (arg, index) => /^[^-]/.test(arg) && !takesScript.test(args[index - 1] ?? ""),
      );
      // In `sed -i s/a/b/ x.txt` the first operand is the script, so only "x.txt" remains.
      return hasScriptOption ? files : files.slice(1);
    }
    case "output":
      return optionValue(args, /^(?:-[a-zA-Z]*[oO]|--output(?:-document)?(?:=|$))/) ?? [];
    default:
      return operands;
  }
}

/** What stands behind the option, or is the next argument. */
function optionValue(args: readonly string[], option: RegExp): readonly string[] | undefined {
  const at = args.findIndex((arg) => option.test(arg));
  if (at < 0) return undefined;
  const attached = args[at]?.replace(option, "");
  // "--target-directory=out" leaves "out"; for `-t out` nothing is left, so the next argument
  // counts. An option at the very end gives an empty list, not undefined, so "last" doesn't fall
  // back to the operands.
  return attached ? [attached] : args.slice(at + 1, at + 2);
}
