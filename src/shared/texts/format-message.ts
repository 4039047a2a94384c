/*
 * Formats message templates in two stages. Parsing turns a text into a tree of parts, where each
 * branch of a plural or select is parsed by the same routine as the whole text, so choices can be
 * nested. Rendering walks that tree with a locale and parameters and descends only into the chosen
 * branch. The tree holds nothing that depends on locale or parameters, which is why one parsed
 * result can serve every call with the same text.
 */
import { memoize } from "../memoize.ts";
import type { LocaleCode } from "./locales.ts";

export type MessageParameters = Readonly<Record<string, unknown>>;

/** A text in its parts: plain text, the number of the surrounding plural choice ("#"), and arguments. */
export type MessagePart = string | { readonly kind: "count" } | MessageArgument;

type MessageArgument =
  | { readonly kind: "text" | "number"; readonly name: string }
  | {
      readonly kind: "plural" | "select";
      readonly name: string;
      /**
       * Keyed by the selector as written, such as "=0", "one" or "other".
       */
      readonly branches: ReadonlyMap<string, readonly MessagePart[]>;
    };

/**
 * Fills the arguments of a text: `{name}`, `{count, number}`, `{count, plural, =0 {none} one {# file}
 * other {# files}}` and `{kind, select, a {…} other {…}}`. An apostrophe quotes a brace that follows
 * it and is an ordinary character everywhere else. Nothing is an error: what can't be read is shown.
 */
export function formatMessage(text: string, locale: LocaleCode, parameters: MessageParameters): string {
  return render(parseMessage(text), locale, parameters);
}

// Memoized: texts are formatted in every render, and their number is bounded by the catalogues.
export const parseMessage = memoize((text: string) => parseParts(text, false));

/**
 * The flag is true only for the direct content of a plural branch. A select nested in a plural is
 * parsed without it, so "#" is an ordinary character there.
 */
function parseParts(text: string, isInPlural: boolean): readonly MessagePart[] {
  const parts: MessagePart[] = [];
  let plain = "";
  // Pending plain text has to be stored before the new part, or the parts would lose their order.
  const add = (part: MessagePart) => {
    if (plain !== "") parts.push(plain);
    plain = "";
    parts.push(part);
  };
  for (let at = 0; at < text.length; at++) {
    const character = text.charAt(at);
    // A brace that is never closed gives -1 and ends up as plain text, as the last one in "a { b }
    // c } d {" does.
    const end = character === "{" ? findClosingBrace(text, at) : -1;
    if (character === "'" && opensQuote(text, at, isInPlural)) {
      const quote = readQuote(text, at);
      plain += quote.text;
      at = quote.end;
    } else if (character === "#" && isInPlural) {
      add({ kind: "count" });
    } else if (end > 0) {
      add(parseArgument(text.slice(at + 1, end)));
      at = end;
    } else {
      plain += character;
    }
  }
  if (plain !== "") parts.push(plain);
  return parts;
}

/**
 * The apostrophe in "dall'elenco" is followed by a letter and stays as it is. Before "#" it quotes
 * only where "#" would stand for the number.
 */
const opensQuote = (text: string, at: number, isInPlural: boolean): boolean => {
  const next = text.charAt(at + 1);
  return next === "'" || next === "{" || next === "}" || (next === "#" && isInPlural);
};

/** Reads from an apostrophe that opens a quote to the one that closes it; "''" is one apostrophe. */
function readQuote(text: string, start: number): { readonly text: string; readonly end: number } {
  if (text.charAt(start + 1) === "'") return { text: "'", end: start + 1 };
  let quoted = "";
  for (let at = start + 1; at < text.length; at++) {
    if (text.charAt(at) !== "'") quoted += text.charAt(at);
    else if (text.charAt(at + 1) !== "'") return { text: quoted, end: at };
    else {
      quoted += "'";
      at++;
    }
  }
  // A quote that is never closed takes the rest of the text, and this end index also stops the
  // caller's loop.
  return { text: quoted, end: text.length };
}

function findClosingBrace(text: string, start: number): number {
  let depth = 0;
  for (let at = start; at < text.length; at++) {
    const character = text.charAt(at);
    // Quoted stretches are jumped over, so a quoted brace does not change the depth.
    if (character === "'" && opensQuote(text, at, true)) at = readQuote(text, at).end;
    else if (character === "{") depth++;
    else if (character === "}" && --depth === 0) return at;
  }
  return -1;
}

function parseArgument(content: string): MessageArgument {
  // The last group takes everything after the second comma, so commas inside branches survive; the
  // "s" flag lets the options span several lines.
  const [, name = "", type = "", options = ""] = /^([^,]*),?([^,]*),?(.*)$/s.exec(content) ?? [];
  const kind = type.trim().toLowerCase();
  if (kind === "plural" || kind === "select") {
    return { kind, name: name.trim(), branches: parseChoiceBranches(options, kind === "plural") };
  }
  // An unknown type such as "date" is treated as plain text, so "{name, date, short}" shows the
  // bare value.
  return { kind: kind === "number" ? "number" : "text", name: name.trim() };
}

function parseChoiceBranches(
  options: string,
  isPlural: boolean,
): ReadonlyMap<string, readonly MessagePart[]> {
  const branches = new Map<string, readonly MessagePart[]>();
  // The sticky flag makes each match begin exactly where the last branch ended. The lookahead
  // leaves the brace unread, so lastIndex then points at it.
  const selector = /\s*([^\s{]+)\s*(?=\{)/y;
  for (let match = selector.exec(options); match; match = selector.exec(options)) {
    const start = selector.lastIndex;
    const end = findClosingBrace(options, start);
    if (end < 0) break;
    // If a selector occurs twice, the later branch replaces the earlier one.
    branches.set(match[1] ?? "", parseParts(options.slice(start + 1, end), isPlural));
    selector.lastIndex = end + 1;
  }
  return branches;
}

/**
 * The count is passed on only by a plural, whose direct content is the one place where "#" parts
 * arise.
 */
function render(
  parts: readonly MessagePart[],
  locale: LocaleCode,
  parameters: MessageParameters,
  count = 0,
): string {
  let text = "";
  for (const part of parts) {
    if (typeof part === "string") text += part;
    else if (part.kind === "count") text += numberFormat(locale).format(count);
    else text += renderArgument(part, locale, parameters);
  }
  return text;
}

function renderArgument(
  argument: MessageArgument,
  locale: LocaleCode,
  parameters: MessageParameters,
): string {
  const value = parameters[argument.name];
  switch (argument.kind) {
    case "text":
      // Only undefined and null count as missing and show the name in braces; 0, false and an
      // empty string are written as values.
      return value === undefined || value === null ? `{${argument.name}}` : String(value);
    case "number": {
      const number = Number(value ?? 0);
      // A missing value is formatted as 0, while one that is no finite number, such as "big", is
      // shown unchanged.
      return Number.isFinite(number) ? numberFormat(locale).format(number) : String(value);
    }
    case "plural": {
      const number = Number(value ?? 0);
      const count = Number.isFinite(number) ? number : 0;
      const { branches } = argument;
      // An exact selector goes before the language's category: for 0 in English "=0" wins over
      // "other". With no match at all the result is empty.
      const branch =
        branches.get(`=${count}`) ?? branches.get(pluralRules(locale).select(count)) ?? branches.get("other");
      return render(branch ?? [], locale, parameters, count);
    }
    case "select": {
      const branch = argument.branches.get(String(value ?? "")) ?? argument.branches.get("other");
      return render(branch ?? [], locale, parameters);
    }
  }
}

const numberFormat = memoize((locale: LocaleCode) => new Intl.NumberFormat(locale));
const pluralRules = memoize((locale: LocaleCode) => new Intl.PluralRules(locale));
