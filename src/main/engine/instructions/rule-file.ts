/** The format of rule files: front matter that is read line by line, not as YAML, and a Markdown body. */
import { type RuleMode, ruleModeList } from "../../../shared/settings/rules.ts";
import { splitGlobs } from "../../../shared/settings/split-globs.ts";
import { currentLocale, translate } from "../../../shared/texts/translate.ts";

const maxNameLength = 64;
const maxDescriptionLength = 300;
const maxGlobs = 32;
/** A text that only looks like front matter has a warning for each of its lines. */
const maxInvalidLines = 5;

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

export function parseRuleFile(
  source: string,
  fallbackName: string,
  format: "own" | "cursor" = "own",
): ParsedRule {
  const text = source.replace(/^\ufeff/, "").replace(/\r\n?/g, "\n");
  const plain = { name: ruleSlug(fallbackName), description: "", globs: [], disabledInFile: false };
  if (!text.startsWith("---\n") && text.trim() !== "---")
    return { ...plain, mode: "always", body: text.trim() };
  const rest = text.trimStart().slice(3);
  const end = rest.indexOf("\n---");
  if (end < 0) {
    const warning = translate("core.rules.warnings.unclosedFrontmatter");
    return { ...plain, mode: "manual", body: rest.trim(), warning };
  }

  const { fields, warnings } = parseHeader(rest.slice(0, end));
  const field = (key: string) => {
    const value = fields.get(key);
    return typeof value === "string" ? value : undefined;
  };
  const description = field("description")?.slice(0, maxDescriptionLength) ?? "";
  const globs = parseGlobList(fields.get("globs") ?? fields.get("glob"));
  const givenMode = field("mode");
  let mode = ruleModeList.find((known) => known === givenMode?.toLowerCase());
  if (!mode && givenMode) {
    warnings.push(translate("core.rules.warnings.unknownMode", { mode: givenMode }));
    mode = "manual";
  }
  if (!mode && (format === "cursor" || fields.has("alwaysapply"))) {
    mode = field("alwaysapply") === "true" ? "always" : cursorMode(globs, description);
  }
  mode ??= globs.length > 0 ? "glob" : "always";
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

function parseHeader(header: string) {
  const fields = new Map<string, string | string[]>();
  const warnings: string[] = [];
  let openList: string[] | undefined;
  for (const line of header.split("\n").map((each) => each.trim())) {
    if (line === "" || line.startsWith("#")) continue;
    if (openList && line.startsWith("- ")) {
      openList.push(unquote(line.slice(2)));
      continue;
    }
    openList = undefined;
    const colon = line.indexOf(":");
    if (colon >= 1) {
      const value = line.slice(colon + 1).trim();
      if (value === "") openList = [];
      fields.set(line.slice(0, colon).trim().toLowerCase(), openList ?? unquote(value));
    } else if (warnings.length < maxInvalidLines) {
      warnings.push(translate("core.rules.warnings.invalidHeaderLine", { line: line.slice(0, 40) }));
    }
  }
  return { fields, warnings };
}

function parseGlobList(value: string | readonly string[] = []): readonly string[] {
  const globs =
    typeof value === "string" ? splitGlobs(value.replace(/^\[(.*)\]$/, "$1")).map(unquote) : value;
  return globs.filter((glob) => glob !== "").slice(0, maxGlobs);
}

function unquote(given: string): string {
  const value = given.trim();
  const [, quote = "", inner] = /^(["'])(.*)\1$/.exec(value) ?? [];
  if (inner === undefined) return value;
  try {
    // As `serializeRuleFile` writes it, with escapes.
    return String(JSON.parse(value)).trim();
  } catch {
    // `"a", "b"` is a list of quoted values, not one.
    return new RegExp(`${quote}, ?${quote}`).test(inner) ? value : inner.trim();
  }
}

export function serializeRuleFile(rule: RuleContent): string {
  const description = rule.description.trim().slice(0, maxDescriptionLength);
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

/** The name by which a rule is mentioned, and that of a new rule's file. */
export function ruleSlug(name: string): string {
  const slug = name
    .trim()
    .toLowerCase()
    .replace(/\.mdc?$/, "")
    .replace(/[^a-z0-9_-]+/g, "-")
    .replace(/^-+|(?<!-)-+$/g, "")
    .slice(0, maxNameLength);
  return slug || (currentLocale() === "tr" ? "kural" : "rule");
}
