/** The format of rule files: front matter and a Markdown body. */
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { parseFrontMatter, unquote } from "../../../agent/tools/front-matter.ts";
import { type RuleMode, ruleModeList } from "../../../shared/settings/rules.ts";
import { splitGlobs } from "../../../shared/settings/split-globs.ts";
import { currentLocale, translate } from "../../../shared/texts/translate.ts";

/**
 * The pattern for mentions in rules-prompt.ts also stops at 64 characters, so a longer name
 * couldn't be mentioned in full. Change both together.
 */
const maxNameLength = 64;
const maxGlobs = 32;
/** A text that only looks like front matter has a warning for each of its lines. */
const maxInvalidLines = 5;

/**
 * The part of a rule that `serializeRuleFile` can write back.
 */
export interface RuleContent {
  readonly name: string;
  readonly description: string;
  readonly mode: RuleMode;
  readonly globs: readonly string[];
  readonly body: string;
}

export interface ParsedRule extends RuleContent {
  readonly disabledInFile: boolean;
  readonly warning?: string;
}

/**
 * Problems in a closed header don't stop the parsing: they are gathered in `warning`, and the
 * remaining fields still count.
 */
export function parseRuleFile(
  source: string,
  fallbackName: string,
  format: "own" | "cursor" = "own",
): ParsedRule {
  // The checks below look for "---" next to a bare "\n", so the byte order mark and Windows line
  // ends have to go first.
  const text = source.replace(/^\ufeff/, "").replace(/\r\n?/g, "\n");
  const plain = { name: ruleSlug(fallbackName), description: "", globs: [], disabledInFile: false };
  // A file that holds nothing but "---" counts as an opened header, and so gets the warning about
  // the missing closing line.
  if (!text.startsWith("---\n") && text.trim() !== "---")
    return { ...plain, mode: "always", body: text.trim() };
  const rest = text.trimStart().slice(3);
  // `rest` still begins with the line break after the opening "---", so an empty header,
  // "---\n---", is found at index 0.
  const end = rest.indexOf("\n---");
  if (end < 0) {
    const warning = translate("core.rules.warnings.unclosedFrontmatter");
    return { ...plain, mode: "manual", body: rest.trim(), warning };
  }

  const header = parseFrontMatter(rest.slice(0, end));
  // Lower-case keys let "Mode" and "alwaysApply" be found; lookups below must therefore use lower
  // case too.
  const fields = new Map([...header.fields].map(([key, value]) => [key.toLowerCase(), value]));
  const warnings = header.strayLines
    .slice(0, maxInvalidLines)
    .map((line) => translate("core.rules.warnings.invalidHeaderLine", { line: line.slice(0, 40) }));
  // A list where a single text is expected counts as absent.
  const field = (key: string) => {
    const value = fields.get(key);
    return typeof value === "string" ? value : undefined;
  };
  const description = field("description") ?? "";
  const globs = parseGlobList(fields.get("globs") ?? fields.get("glob"));
  const givenMode = field("mode");
  let mode = ruleModeList.find((known) => known === givenMode?.toLowerCase());
  // An unknown mode becomes "manual", so the rule waits for a mention instead of applying
  // everywhere. An empty one gives no warning and falls through to the defaults below.
  if (!mode && givenMode) {
    warnings.push(translate("core.rules.warnings.unknownMode", { mode: givenMode }));
    mode = "manual";
  }
  // The key "alwaysApply" brings in Cursor's way of choosing a mode even for the own format, but
  // an explicit mode has precedence.
  if (!mode && (format === "cursor" || fields.has("alwaysapply"))) {
    mode = field("alwaysapply") === "true" ? "always" : cursorMode(globs, description);
  }
  mode ??= globs.length > 0 ? "glob" : "always";
  // These two warnings leave the mode as it is.
  if (mode === "glob" && globs.length === 0) warnings.push(translate("core.rules.warnings.missingGlobs"));
  if (mode === "agent_requested" && !description)
    warnings.push(translate("core.rules.warnings.missingDescription"));
  return {
    name: ruleSlug(field("name") || fallbackName),
    description,
    mode,
    globs,
    body: rest.slice(end + "\n---".length).trim(),
    disabledInFile: field("enabled") === "false" || field("disabled") === "true",
    ...(warnings.length > 0 && { warning: warnings.join(" ") }),
  };
}

function cursorMode(globs: readonly string[], description: string): RuleMode {
  if (globs.length > 0) return "glob";
  return description ? "agent_requested" : "manual";
}

function parseGlobList(value: string | readonly string[] = []): readonly string[] {
  const globs =
    typeof value === "string" ? splitGlobs(value.replace(/^\[(.*)\]$/, "$1")).map(unquote) : value;
  return globs.filter((glob) => glob !== "").slice(0, maxGlobs);
}

/**
 * JSON quoting keeps a description with quotes, backslashes or line breaks on one line that
 * `parseRuleFile` can read back. Empty descriptions and glob lists get no line at all.
 */
export function serializeRuleFile(rule: RuleContent): string {
  const description = rule.description.trim();
  const globs = rule.globs.map((glob) => glob.trim()).filter((glob) => glob !== "");
  return [
    "---",
    `name: ${ruleSlug(rule.name)}`,
    `mode: ${rule.mode}`,
    ...(description ? [`description: ${JSON.stringify(description)}`] : []),
    ...(globs.length > 0 ? [`globs: ${JSON.stringify(globs.join(", "))}`] : []),
    "---",
    "",
    rule.body.trim(),
    "",
  ].join("\n");
}

/** In lower case the Turkish "İ" gets a dot of its own, which nobody types. */
export const foldRuleName = (name: string): string =>
  name.normalize().toLowerCase().replaceAll("i\u0307", "i");

/** The name by which a rule is mentioned, and that of a new rule's file. */
export function ruleSlug(name: string): string {
  // The order matters: " UI Standards!.MDC " must be in lower case and trimmed before its
  // extension can match, then "!" becomes a hyphen that the last step removes, leaving
  // "ui-standards". The lookbehind lets a run of hyphens be tried only from its first one, which
  // keeps long runs cheap.
  const slug = foldRuleName(name)
    .trim()
    .replace(/\.mdc?$/, "")
    .replace(/[^\p{L}\p{M}\p{N}_-]+/gu, "-")
    .replace(/^-+|(?<!-)-+$/g, "");
  return firstPart(slug, maxNameLength) || (currentLocale() === "tr" ? "kural" : "rule");
}
