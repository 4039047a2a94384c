import type { RuleMode } from "../../../shared/settings/rules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { filterPaths } from "./path-search.ts";

/* An "@" in a message names a file of the project, or a rule. */

/** The "@" that the caret stands behind, with what has been typed after it. */
export interface OpenMention {
  readonly start: number;
  readonly query: string;
}

/** An "@" counts at the start of the text and after white space; in an e-mail address it doesn't. */
const isMentionStart = (text: string, index: number): boolean =>
  index === 0 || /\s/.test(text[index - 1] ?? "");

export function detectMention(text: string, caret: number): OpenMention | undefined {
  const start = caret > 0 ? text.lastIndexOf("@", caret - 1) : -1;
  if (start < 0 || !isMentionStart(text, start)) return undefined;
  const query = text.slice(start + 1, caret);
  return /\s/.test(query) ? undefined : { start, query };
}

export interface MentionableRule {
  readonly name: string;
  readonly mode: RuleMode;
}

export interface MentionOption {
  readonly kind: "rule" | "file";
  readonly value: string;
  readonly label: string;
  readonly hint: string;
}

const maxOptions = 8;
const maxRules = 4;

export function mentionOptions(
  query: string,
  rules: readonly MentionableRule[],
  files: readonly string[],
): readonly MentionOption[] {
  const wanted = query.toLowerCase();
  const matching = rules.filter(({ name }) => name.toLowerCase().includes(wanted)).slice(0, maxRules);
  return [
    ...matching.map(
      ({ name, mode }): MentionOption => ({
        kind: "rule",
        value: name,
        label: `@${name}`,
        hint: translate(mode === "manual" ? "panel.composer.ruleManual" : "panel.composer.ruleDefault"),
      }),
    ),
    ...filterPaths(files, query, maxOptions).map(
      (path): MentionOption => ({
        kind: "file",
        value: path,
        label: path.slice(path.lastIndexOf("/") + 1),
        hint: path,
      }),
    ),
  ].slice(0, maxOptions);
}

export interface KnownFiles {
  readonly paths: ReadonlySet<string>;
  readonly longest: number;
}

export const knownFiles = (paths: readonly string[]): KnownFiles => ({
  paths: new Set(paths),
  longest: paths.reduce((longest, { length }) => Math.max(longest, length), 0),
});

/** The files that a text mentions, in the order of their first mention. A path may hold blanks. */
export function mentionedFiles(text: string, known: KnownFiles): readonly string[] {
  const found = new Set<string>();
  for (let at = text.indexOf("@"); at >= 0; at = text.indexOf("@", at + 1)) {
    if (!isMentionStart(text, at)) continue;
    const path = longestPathAt(text, at + 1, known);
    if (path) found.add(path);
  }
  return [...found];
}

function longestPathAt(text: string, start: number, { paths, longest }: KnownFiles): string | undefined {
  for (let end = Math.min(text.length, start + longest); end > start; end--) {
    if (end < text.length && !/\s/.test(text[end] ?? "")) continue;
    const path = text.slice(start, end);
    if (paths.has(path)) return path;
  }
  return undefined;
}
