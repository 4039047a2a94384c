/*
 * Picks the rules that apply to a message and its touched files, and turns them into prompt text.
 * Mentions and paths are first brought into the same form as rule names and globs, then one filter
 * decides on each rule by its mode. The chosen rules are written out in full or, for optional
 * ones, as a pointer to their file. The told keys are only read here; the keys of the chosen rules
 * are returned so that a caller can remember them.
 */
import { shorten } from "../../../agent/tools/cut-text.ts";
import { memoizeLatest } from "../../../shared/memoize.ts";
import { compileGlob } from "../../../shared/projects/glob.ts";
import type { RuleInfo } from "../../../shared/settings/rules.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ApplicableRules, RuleOccasion } from "../engine-parts.ts";
import { foldRuleName } from "./rule-file.ts";

const maxDescriptionLength = 300;

/**
 * The rules that apply on this occasion, as text for the model. A mentioned rule is sent even if already told. A
 * model that can't read files of this computer gets the text of an optional rule instead of its path.
 */
export function rulesPromptBlock(
  rules: readonly RuleInfo[],
  { message = "", touchedFiles, readsFiles = true }: RuleOccasion & { readonly readsFiles?: boolean },
  toldKeys: ReadonlySet<string> = new Set(),
): ApplicableRules {
  const mentions = mentionedRuleNames(message);
  // A path such as "./" becomes empty and can't match anything useful.
  const files = touchedFiles.map(normalize).filter((file) => file !== "");
  const applied = rules.filter(({ key, name, mode, globs, body, filePath, enabled }) => {
    if (!enabled) return false;
    // This comes before the check for an empty body, so an optional rule is offered for its file
    // whatever its body holds. Without a file there is nothing to point to.
    if (mode === "agent_requested") return filePath !== undefined && !toldKeys.has(key);
    if (body.trim() === "") return false;
    // Only this mode looks at mentions, and it skips the told keys, so a repeated mention sends
    // the rule again. `name` must already be folded as `ruleSlug` leaves it.
    if (mode === "manual") return mentions.has(name);
    // What remains is "always" or "glob", and both are sent once per set of told keys.
    return !toldKeys.has(key) && (mode === "always" || anyFileMatches(globs, files));
  });

  const isPointer = ({ mode }: RuleInfo) => mode === "agent_requested" && readsFiles;
  const blocks = applied.filter((rule) => !isPointer(rule)).map(ruleBlock);
  const pointers = applied.filter(isPointer).map(rulePointer);
  const parts = [
    blocks.length > 0 && [translate("core.rules.prompt.appliedHeading"), ...blocks].join("\n\n"),
    pointers.length > 0 && [translate("core.rules.prompt.optionalHeading"), ...pointers].join("\n"),
  ];
  return {
    text: parts.filter(Boolean).join("\n\n"),
    rules: applied.map(({ name, mode }) => ({ name, mode })),
    keys: applied.map(({ key }) => key),
  };
}

/**
 * An optional rule gets here only if the model can't read files; it then shares the header of
 * manual rules.
 */
function ruleBlock({ name, mode, globs, description, body }: RuleInfo): string {
  const header =
    mode === "glob"
      ? translate("core.rules.prompt.globHeader", { name, globs: globs.join(", ") })
      : translate(`core.rules.prompt.${mode === "always" ? "always" : "manual"}Header`, { name });
  // The description says when an optional rule is relevant.
  const purpose = mode === "agent_requested" && description ? `${cut(description)}\n\n` : "";
  return `${header}\n${purpose}${body.trim()}`;
}

const rulePointer = ({ name, description, filePath = "" }: RuleInfo): string =>
  translate("core.rules.prompt.agentRequestedItem", {
    name,
    description: cut(description) || name,
    filePath,
  });

const cut = (description: string): string => shorten(description, maxDescriptionLength);

function mentionedRuleNames(message: string): ReadonlySet<string> {
  const mentions = message
    .normalize()
    .matchAll(/(?<=^|\s)@(?:rule:)?([\p{L}\p{M}\p{N}_-]{1,64})(?=[\s.,;:!?。，、；：！？،؛؟।]|$)/giu);
  return new Set([...mentions].map(([, name = ""]) => foldRuleName(name)));
}

/**
 * Globs and files both pass through here, so "./src/a.ts", "/src/a.ts" and "src\a.ts" all compare
 * as "src/a.ts".
 */
const normalize = (path: string): string => path.replaceAll("\\", "/").replace(/^(?:\.\/)?\/*/, "");

const matcherOf = memoizeLatest((given: string) => {
  const glob = normalize(given.trim());
  // A glob without a folder matches at any depth.
  return compileGlob(glob.includes("/") ? glob : `**/${glob}`, { hasChoices: true });
}, 1_000);

const anyFileMatches = (globs: readonly string[], files: readonly string[]): boolean =>
  files.length > 0 && globs.some((glob) => files.some(matcherOf(glob)));
