import { unknown } from "../paths/path-pattern.ts";
import type { ShellCommand } from "./command-words.ts";
import { commandsWithValues } from "./known-values.ts";
import { withoutMessages } from "./without-messages.ts";

/**
 * Returns the text as written, and with quotes, braces and known variables resolved, so that `'rm'`, `r\m`,
 * `r{m,} a` and `rm$IFS-f` are recognised. Both are without messages, whose words are no commands.
 */
export function plainForms(line: string, known?: readonly ShellCommand[]): readonly string[] {
  const text = withoutMessages(line);
  if (!/['"\\$`{<>()#\n]/.test(text)) return [text];
  const commands = (text === line ? known : undefined) ?? commandsWithValues(text);
  const parts = commands.map(({ words, redirects }) =>
    [
      ...words.map((word) => word.text),
      ...redirects.map(({ writes, target }) => (writes ? ">" : "<") + target.text),
    ].join(" "),
  );
  const plain = parts.join("; ").replaceAll(unknown, " ");
  return plain === text ? [text] : [text, plain];
}
