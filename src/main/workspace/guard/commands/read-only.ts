/** Which commands may run without asking, because they only read, and only in the working folder. */

import type { Place } from "../place.ts";
import { beginsWithWildcard, readCommand, type Segment, type Word } from "../shell/read-command.ts";
import { leavesFolder, valueLeavesFolder } from "./leaves-folder.ts";
import { isReadOnlyFind } from "./read-only-find.ts";
import { isReadOnlyGit } from "./read-only-git.ts";
import { type OptionSpec, readOnlyPrograms } from "./read-only-programs.ts";
import { isVersionQuery } from "./version-query.ts";

/**
 * One segment that fails refuses the whole command, as in "ls; rm README.md". A command that
 * readCommand gives no result for is refused too.
 */
export const isReadOnlyCommand = (command: string, place: Place): boolean =>
  readCommand(command)?.every((segment) => isReadOnlySegment(segment, place)) ?? false;

export function isReadOnlySegment({ words }: Segment, place: Place): boolean {
  const [program, ...args] = words;
  // The analysis knows the shells and programs of POSIX systems only.
  if (!program || program.glob || place.platform === "win32") return false;
  // The shell may expand "*.md" to a file called "-oREADME.md", which the program would take for
  // an option. Without a name that starts with a dash, the wildcard goes on to the later checks.
  if (args.some(beginsWithWildcard) && place.disk.names(place.cwd).some((name) => name.startsWith("-")))
    return false;
  // Comes before the table, because a program needs no entry there to print its version.
  if (isVersionQuery(program.text, args, place)) return true;
  if (program.text === "git") return isReadOnlyGit(args, place);
  if (program.text === "find") return isReadOnlyFind(args, place);
  if (program.text === "echo") return !args.some((arg) => valueLeavesFolder(arg, place));
  const spec = readOnlyPrograms.get(program.text);
  return spec !== undefined && areOptionsAllowed(args, spec, place);
}

function areOptionsAllowed(args: readonly Word[], spec: OptionSpec, place: Place): boolean {
  // A missing list allows nothing, while a missing maxOperands sets no limit.
  const { short = "", shortValue = "", long = [], longValue = [], maxOperands = Infinity } = spec;
  const texts = args.map((arg) => arg.text);
  if (spec.followsLinks?.(texts) || spec.check?.(texts) === false) return false;

  // A copy that the main loop and takesNext both shift from, so the value of an option isn't
  // looked at again as an operand.
  const rest = [...args];
  /** A wildcard could give more than the one value, and the others would be operands. */
  const takesNext = () => {
    const value = rest.shift();
    return value !== undefined && !value.glob && !leavesFolder(value, place);
  };

  const isLongAllowed = ({ text, glob }: Word) => {
    // Names have to match in full, so an abbreviation such as "--outp" is refused unless it is
    // listed itself.
    const [, name = "", value] = /^--([^=]*)(?:=(.*))?$/.exec(text) ?? [];
    // An entry that ends in "?" has an optional value: the bare option passes without taking the
    // next word, and a value counts only after "=".
    const isOptional = longValue.includes(`${name}?`);
    if (value === undefined)
      return isOptional || long.includes(name) || (longValue.includes(name) && takesNext());
    return (isOptional || longValue.includes(name)) && !leavesFolder({ text: value, glob }, place);
  };
  const isClusterAllowed = ({ text, glob }: Word) => {
    const letters = text.slice(1);
    for (let index = 0; index < letters.length; index++) {
      const letter = letters.charAt(index);
      const following = letters.slice(index + 1);
      if (!shortValue.includes(letter)) {
        if (!short.includes(letter)) return false;
      } else if (following === "" || (spec.valuesStandApart && !/^\d+$/.test(following))) {
        if (!takesNext()) return false;
      } else {
        // The rest of the cluster is the value, so the loop ends here. With "d" in shortValue,
        // "-d:" has the value ":".
        return !leavesFolder({ text: following, glob }, place);
      }
    }
    return true;
  };

  let operands = 0;
  let areOptionsOver = false;
  for (let arg = rest.shift(); arg; arg = rest.shift()) {
    const { text } = arg;
    if (areOptionsOver || text === "-" || !text.startsWith("-")) {
      // A wildcard may match several files, so it counts as two and already exceeds a limit of 1.
      operands += arg.glob ? 2 : 1;
      if (operands > maxOperands || leavesFolder(arg, place)) return false;
    } else if (text === "--") {
      areOptionsOver = true;
    } else if (text.startsWith("--")) {
      if (!isLongAllowed(arg)) return false;
    } else if (!(spec.numeric && /^-\d+$/.test(text)) && !isClusterAllowed(arg)) {
      return false;
    }
  }
  return true;
}
