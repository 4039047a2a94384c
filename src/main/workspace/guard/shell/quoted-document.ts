import { readCommand } from "./read-command.ts";

/**
 * Replaces `"$(cat <<'END' … )"`, the usual way to write a text of several lines such as a commit message, with
 * a plain word. The shell expands nothing in it.
 */
export function withoutQuotedDocument(command: string): string {
  const start = /(?<!\\)\$\(cat <<'(\w+)'\n/.exec(command);
  if (!start) return command;
  const [opening, name] = start;
  const closing = `\n${name}\n`;
  const end = command.indexOf(closing, start.index + opening.length - 1) + closing.length;
  if (end < closing.length || command.charAt(end) !== ")") return command;
  const withWord = (word: string) => command.slice(0, start.index) + word + command.slice(end + 1);
  // In single quotes, where a "$" is readable, and in a comment it is no document: its lines could be commands.
  const short = withWord("quotedDocument");
  const isInWord = readCommand(short)?.some(({ words }) =>
    words.some(({ text }) => text.includes("quotedDocument")),
  );
  return isInWord && !readCommand(withWord("$")) ? short : command;
}
