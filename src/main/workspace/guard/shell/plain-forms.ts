import { unknown } from "../paths/path-pattern.ts";
import type { ShellCommand } from "./command-words.ts";
import { commandsWithValues } from "./known-values.ts";

/**
 * Returns the text as written, and with quotes, braces and known variables resolved, so that `'rm'`, `r\m`,
 * `r{m,} a` and `rm$IFS-f` are recognised.
 */
export function plainForms(
  text: string,
  commands: readonly ShellCommand[] = commandsWithValues(text),
): readonly string[] {
  if (!/['"\\$`{<>()#\n]/.test(text)) return [text];
  const parts = commands.map(({ words, redirects }) =>
    [
      ...words.map((word) => word.text),
      ...redirects.map(({ writes, target }) => (writes ? ">" : "<") + target.text),
    ].join(" "),
  );
  const plain = parts.join("; ").replaceAll(unknown, " ");
  return plain === text ? [text] : [text, plain];
}
