import { memoizeLatest } from "../../../../shared/memoize.ts";
import { autoRun } from "../paths/special-files.ts";
import { messagesIn } from "../paths/text-arguments.ts";
import type { ShellCommand, ShellWord } from "./command-words.ts";
import { ShellReader, type SourceSpans } from "./shell-reader.ts";
import { quotedForPosixOnly } from "./windows-line.ts";

/**
 * Returns the command line with a plain word in place of each commit message, of what is only written to a file,
 * and the like. Words such as "git clean" in one are no commands.
 */
export const withoutMessages = memoizeLatest((line: string): string => {
  // `includes` is much quicker on a long text.
  if (!withTexts.some((name) => line.includes(name))) return line;
  if (!/\b(?:git|gh|cat|tee|echo|printf)\s/.test(line)) return line;
  const spans: SourceSpans = new Map();
  const { commands, codes, inputs } = new ShellReader(line, { spans }).readAll();
  const onlyWrites = codes.length === 0 && commands.every(onlyWritesText);
  const written = commands.flatMap(({ words: [program, ...args] }) =>
    onlyWrites && /^(?:echo|printf)$/.test(program?.text ?? "") ? args : [],
  );
  const messages = [...messagesIn(commands), ...written].filter((message) => {
    const { start, end } = spans.get(message) ?? { start: 0, end: 0 };
    return runsNothing(message, line.slice(start, end));
  });
  // `git commit -F - <<END`
  const documents = inputs.filter(
    ({ command }) => onlyWrites || command.words.some((word) => word.text === "-" && messages.includes(word)),
  );
  const found = [...messages, ...documents].flatMap((message) => spans.get(message) ?? []);
  const kept: string[] = [];
  let at = 0;
  for (const { start, end } of found.sort((one, other) => one.start - other.start)) {
    // A document can stand within a message.
    if (start < at) continue;
    kept.push(line.slice(at, start));
    at = end;
  }
  return [...kept, line.slice(at)].join("message");
});

const withTexts = ["git", "gh", "cat", "tee", "echo", "printf"];

/** With such commands alone, nothing runs what the line writes. */
const onlyWritesText = ({ words, redirects }: ShellCommand): boolean =>
  /^(?:cat|tee|echo|printf|mkdir|touch|cd|ls|head|wc)$/.test(words[0]?.text ?? "") &&
  ![...words, ...redirects.map(({ target }) => target)].some(({ text }) => autoRun.test(text));

/** `"$(cat <<'END' … )"`, the usual way to write a text of several lines. */
const document = /^"\$\(cat <<-?[ \t]*(['"]?)(\w+)\1\n(.*\n)?[ \t]*\2\n?[ \t]*\)"$/s;

/** A substitution in the word runs commands, unless it only holds a document. */
function runsNothing({ text }: ShellWord, source: string): boolean {
  if (process.platform === "win32" && quotedForPosixOnly.test(source)) return false;
  if (!text.includes("$()")) return true;
  const [, quote = "", delimiter = "", content = ""] = document.exec(source) ?? [];
  const endsEarlier = content.split("\n").some((line) => line.trim() === delimiter);
  return delimiter !== "" && !endsEarlier && (quote !== "" || !/[$`\\]/.test(content));
}
