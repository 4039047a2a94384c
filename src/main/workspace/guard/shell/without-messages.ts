import { memoizeLatest } from "../../../../shared/memoize.ts";
import { messagesIn } from "../paths/text-arguments.ts";
import type { ShellWord } from "./command-words.ts";
import { ShellReader, type SourceSpans } from "./shell-reader.ts";

/**
 * Returns the command line with a plain word in place of each commit message and the like. Words such as "git
 * clean" in one are no commands.
 */
export const withoutMessages = memoizeLatest((line: string): string => {
  // `includes` is much quicker on a long text.
  if (!line.includes("git") && !line.includes("gh")) return line;
  if (!/\b(?:git|gh)\s/.test(line)) return line;
  const spans: SourceSpans = new Map();
  const { commands, inputs } = new ShellReader(line, { spans }).readAll();
  const messages = messagesIn(commands).filter((message) => {
    const { start, end } = spans.get(message) ?? { start: 0, end: 0 };
    return runsNothing(message, line.slice(start, end));
  });
  // `git commit -F - <<END`
  const documents = inputs.filter(({ command }) =>
    command.words.some((word) => word.text === "-" && messages.includes(word)),
  );
  return [...messages, ...documents]
    .flatMap((message) => spans.get(message) ?? [])
    .sort((one, other) => other.start - one.start)
    .reduce((text, { start, end }) => `${text.slice(0, start)}message${text.slice(end)}`, line);
});

/** `"$(cat <<'END' … )"`, the usual way to write a text of several lines. */
const document = /^"\$\(cat <<-?[ \t]*(['"]?)(\w+)\1\n(.*\n)?[ \t]*\2\n?[ \t]*\)"$/s;

/** A substitution in the word runs commands, unless it only holds a document. */
function runsNothing({ text }: ShellWord, source: string): boolean {
  if (!text.includes("$()")) return true;
  const [, quote = "", delimiter = "", content = ""] = document.exec(source) ?? [];
  const endsEarlier = content.split("\n").some((line) => line.trim() === delimiter);
  return delimiter !== "" && !endsEarlier && (quote !== "" || !/[$`\\]/.test(content));
}
