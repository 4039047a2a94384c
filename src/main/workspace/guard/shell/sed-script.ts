const scriptOption = /^(?:-[a-zA-Z]*e|--expression)$/;
const attachedScript = /^(?:-[nErsuz]*e|--expression=)(?=.)/s;

/** The scripts among the arguments of "sed". */
export function sedScripts(args: readonly string[]): readonly string[] {
  const given = args.flatMap((arg, index) => {
    if (scriptOption.test(args[index - 1] ?? "")) return arg;
    return attachedScript.test(arg) ? arg.replace(attachedScript, "") : [];
  });
  if (given.length > 0 || args.some((arg) => /^(?:-[a-zA-Z]*f|--file)/.test(arg))) return given;
  // For macOS an empty text follows "-i".
  return args.filter((arg) => /^[^-]/.test(arg)).slice(0, 1);
}

const quoted = (path: string) => `'${path.replaceAll("'", "")}'`;

/** The line of shell that writes the file, or nothing for the program's own output. */
export const writingTo = (path: string): string =>
  /^\/dev\/(?:null|stdout|stderr|tty)$/.test(path) ? "" : `: > ${quoted(path)}`;

/** Returns what a script of "sed" does besides editing, as lines of shell: reading, writing, running a command. */
export function shellOfSed(script: string): readonly string[] {
  const lines: string[] = [];
  let at = 0;
  const take = (pattern: RegExp): string => {
    pattern.lastIndex = at;
    const found = pattern.exec(script)?.[0] ?? "";
    at += found.length;
    return found;
  };
  /** Up to the next delimiter, which in a pattern may also stand in brackets. */
  const skipPart = (delimiter: string, isPattern: boolean) => {
    let hasBrackets = isPattern;
    while (at < script.length) {
      const char = script.charAt(at++);
      if (char === delimiter) return;
      if (char === "\\") at++;
      if (char !== "[" || !hasBrackets) continue;
      take(/\^?\]?/y);
      const end = script.indexOf("]", at);
      if (end < 0) hasBrackets = false;
      else at = end + 1;
    }
  };
  const restOfLine = () => take(/[^\n]*/y).trim();

  while (at < script.length) {
    take(/[\s;{}!,$~+\d]+/y);
    const command = script.charAt(at++);
    if (command === "/") skipPart("/", true);
    else if (command === "\\") skipPart(script.charAt(at++), true);
    else if (/[sy]/.test(command)) {
      const delimiter = script.charAt(at++);
      skipPart(delimiter, command === "s");
      skipPart(delimiter, false);
      // With "e" the result is run.
      if (command === "s" && take(/[gpiImMe\d]*/y).includes("e")) lines.push('eval "$0"');
    } else if (/[rR]/.test(command)) lines.push(`: < ${quoted(restOfLine())}`);
    else if (/[wW]/.test(command)) lines.push(writingTo(restOfLine()));
    else if (command === "e") lines.push(restOfLine() || 'eval "$0"');
    else if (/[aic]/.test(command)) take(/(?:[^\\\n]|\\.)*/sy);
    else if (/[btT:#v]/.test(command)) take(/[^;\n]*/y);
  }
  return lines.filter(Boolean);
}
