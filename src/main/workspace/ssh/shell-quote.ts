/** One word of a command line, for a POSIX shell. */
export const shellQuote = (text: string): string => `'${text.replaceAll("'", "'\\''")}'`;

/**
 * A command that has `sh` run the script, in words that mean the same to every shell: csh takes no line break and no
 * "!" inside quotes, and fish reads some backslashes there. "$1" is the first of the values.
 */
export function inAnyShell(script: string, values: readonly string[] = []): string {
  const text = `set -- ${values.map(shellQuote).join(" ")}\n${script}`;
  const encoded = text.replace(
    /[\\'!\r\n]/g,
    (char) => `\\0${char.charCodeAt(0).toString(8).padStart(3, "0")}`,
  );
  return `sh -c 'eval "$(printf %b "$1")"' sh '${encoded}'`;
}

/** Whether the shell understands the command lines that models write. */
export const isPosixShell = (path: string): boolean => /(?:^|\/)(?:r?ba|da|a|z|(?:m|lo)?k)?sh$/.test(path);
