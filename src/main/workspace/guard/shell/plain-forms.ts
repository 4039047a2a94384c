import { unknown } from "../paths/path-pattern.ts";
import type { ShellCommand } from "./command-words.ts";
import { commandsWithValues } from "./known-values.ts";

/**
 * The text as it is, and as the shell takes it once quotes, braces and known variables are gone, so that
 * `'rm'`, `r\m`, `r{m,} a` and `rm$IFS-f` don't hide what they are.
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
