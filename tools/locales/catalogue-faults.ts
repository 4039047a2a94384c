/*
 * Compares one language's catalogue with the English one and returns the faults as lines, along
 * with the needed keys that have no text. A text first goes through the checks that hold for any
 * language; outside English it is then measured against its original in arguments, plural, layout
 * and wording. The helpers parse the message again for their own view of it: its literal pieces,
 * its choices, or the text as a reader would see it. Faults are gathered, not thrown, so one text
 * can bring several.
 */
import { memoize } from "../../src/shared/memoize.ts";
import { baseKeyOf, type Catalogue } from "../../src/shared/texts/catalogue.ts";
import { type MessagePart, parseMessage } from "../../src/shared/texts/format-message.ts";
import type { LocaleCode } from "../../src/shared/texts/locales.ts";
import { type LanguageRules, originalText } from "./language-files.ts";
import { messageArguments } from "./message-arguments.ts";

export interface CatalogueReport {
  /**
   * A line reads `<locale> <key>: <fault>`. Missing keys are kept apart from these, so a
   * half-finished translation can still be without faults.
   */
  readonly faults: readonly string[];
  /** Keys without a text. A window shows the English one in its place. */
  readonly missing: readonly string[];
}

/** Names that are written alike in every language. */
const fixedNames = [
  "Tavrino",
  ".tavrinoignore",
  "MCP",
  "SSH",
  "GitHub",
  "Markdown",
  "Codex",
  "Gemini",
  "JSON",
  "CSV",
  "PDF",
  "HTTP",
  "Windows",
];

/** Texts that are the same in every language: names, examples, and patterns without words. */
export const fixedTexts: ReadonlySet<string> = new Set([
  "app.name",
  "settings.about.infoTitle",
  "settings.about.shellLabel",
  "settings.about.browserLabel",
  "settings.about.runtimeLabel",
  "settings.connection.apiKey.placeholderEmpty",
  "settings.connection.gateway.placeholder",
  "settings.mcp.urlPlaceholder",
  "settings.hooks.commandPlaceholder",
  "settings.hooks.timeoutPlaceholder",
  "settings.mcp.timeoutPlaceholder",
  "settings.mcp.commandPlaceholder",
  "settings.mcp.secretKeyPlaceholderEnv",
  "settings.mcp.secretKeyPlaceholderHeader",
  "settings.mcp.serverNamePlaceholder",
  "settings.rules.globsPlaceholder",
  "settings.schedules.cronPlaceholder",
  "settings.security.blocked.placeholder",
  "settings.security.extraSafe.placeholder",
  "settings.security.orvaneIgnore.placeholder",
  "settings.mcp.tagStdio",
  "settings.sections.ssh",
  "settings.units.usd",
  "settings.localAgents.probe.features.mcp",
  "wb.attachments.kind.pdf",
  "panel.right.tabGit",
  "panel.stats.csv.fileLabel",
  "panel.thread.tool.applescriptVerb",
  "panel.subagent.itemMeta",
  "panel.thread.tool.mcpVerb",
]);

export function checkCatalogue(
  locale: LocaleCode,
  catalogue: Catalogue,
  english: Catalogue,
  rules: LanguageRules,
): CatalogueReport {
  const faults = [...catalogue].flatMap(([key, text]) => {
    // A variant such as `linux.core.a` is accepted when English only has `core.a`, because the
    // lookup falls back to the base key.
    const original = originalText(english, key);
    // A key unknown to English gets this one fault; its text isn't examined further, as there is
    // nothing to compare it with.
    const found =
      original === undefined
        ? ["is no key of the English catalogue"]
        : [
            ...textFaults(text, locale),
            ...(locale === "en" ? [] : translationFaults(key, text, original, rules)),
          ];
    return found.map((fault) => `${locale} ${key}: ${fault}`);
  });
  // If English has only `win.core.b`, both that key and `core.b` are needed here. A variant
  // doesn't stand in for its base: with `linux.core.a` alone, `core.a` still counts as missing.
  return { faults, missing: [...neededKeys(english)].filter((key) => !catalogue.has(key)) };
}

/** Every English key, and those whose texts are only there in the wording for one system. */
const neededKeys = (english: Catalogue): ReadonlySet<string> =>
  new Set([...english.keys()].flatMap((key) => [key, baseKeyOf(key)]));

/** What is wrong with a text in any language. */
function textFaults(text: string, locale: LocaleCode): readonly string[] {
  // The conditions are worked out while the array is built, so an empty text is parsed too. An
  // apostrophe before a brace turns the argument into plain text: `dell'{name}` is told for the
  // apostrophe, for the brace and, in a translation, for the lost argument.
  const rules: readonly (readonly [boolean, string])[] = [
    [text.trim() === "", "is empty"],
    [/\s$/.test(text), "ends with white space"],
    [/\t| {2}/.test(text), "holds a tab or two spaces"],
    [text.includes("..."), "has three full stops in place of an ellipsis"],
    [/''|'[{}#]/.test(text), "quotes with an apostrophe"],
    [textsOf(parseMessage(text)).some((piece) => /[{}]/.test(piece)), "has a brace without its match"],
  ];
  const broken = rules.filter(([isBroken]) => isBroken).map(([, fault]) => fault);
  return [...broken, ...choiceFaults(parseMessage(text), locale)];
}

/**
 * The literal pieces from every branch. An argument becomes "0", so its name can't pass for a word
 * of the text, and a brace that is left in a piece is one that the parser didn't take as syntax.
 */
const textsOf = (parts: readonly MessagePart[]): readonly string[] =>
  parts.flatMap((part) => {
    if (typeof part === "string") return [part];
    return "branches" in part ? [...part.branches.values()].flatMap(textsOf) : ["0"];
  });

/**
 * Calls itself for the branches of a plural, so a choice within a choice is checked as well. Kinds
 * other than plural, text and count are refused outright, and their branches aren't looked into.
 */
function choiceFaults(parts: readonly MessagePart[], locale: LocaleCode): readonly string[] {
  return parts.flatMap((part) => {
    if (typeof part === "string" || part.kind === "count" || part.kind === "text") return [];
    if (part.kind !== "plural") return [`has the argument {${part.name}, ${part.kind}}, which no text uses`];
    // Branches such as `=0` match a number, not a plural form, and are no part of the comparison
    // with the language's forms.
    const branches = [...part.branches.keys()].filter((branch) => !branch.startsWith("="));
    const needed = pluralBranches(locale);
    const isReplaced = (branch: string) => branch === "zero" && part.branches.has("=0");
    // "other" is left out because its absence has a message of its own below. Russian with only
    // `other` lacks "one", "few" and "many"; Japanese with only `other` lacks nothing.
    const missing = needed.filter(
      (branch) => branch !== "other" && !branches.includes(branch) && !isReplaced(branch),
    );
    const unknown = branches.filter((branch) => !needed.includes(branch));
    return [
      ...(branches.includes("other") ? [] : [`has no branch "other" for {${part.name}}`]),
      ...missing.map((branch) => `lacks the branch "${branch}" for {${part.name}}`),
      ...unknown.map((branch) => `has the branch "${branch}", which ${locale} does not know`),
      ...[...part.branches.values()].flatMap((branch) => choiceFaults(branch, locale)),
    ];
  });
}

/** The forms that counts up to a few hundred take; some languages have one more for whole millions. */
const pluralBranches = memoize((locale: LocaleCode): readonly string[] => {
  const rules = new Intl.PluralRules(locale);
  // The counts 0 to 199 are tried. German gives "other" for 0 and "one" for 1, and nothing new
  // after that.
  const counts = [...Array(200).keys()].map((count) => rules.select(count));
  // "other" has to be added by hand: whole numbers in Russian never select it, and without this a
  // Russian `other` branch would be reported as unknown.
  return [...new Set([...counts, "other"])];
});

/** What a translation must have in common with the English text. */
function translationFaults(
  key: string,
  text: string,
  original: string,
  language: LanguageRules,
): readonly string[] {
  const [here, there] = [shownText(text), shownText(original)];
  // The readers below return strings because the results are compared with `!==`; two arrays would
  // differ even with the same content.
  const differs = (read: (text: string) => string) => read(here) !== read(there);
  // Key symbols are compared as sorted runs, so a translation may name shortcuts in another order:
  // "(⌘F) or (⌘⇧F)" agrees with "(⌘⇧F), (⌘F)". The letters beside the symbols don't count.
  const layout: readonly (readonly [boolean, string])[] = [
    [differs((one) => /^\s*/.exec(one)?.[0] ?? ""), "begins with other white space"],
    [differs((one) => String(one.split("\n").length)), "has another number of lines"],
    [differs((one) => String(one.includes("…"))), "differs in its ellipsis"],
    [differs((one) => (one.match(/[⌘⇧⌥⌃↵⌫]+/g) ?? []).sort().join(" ")), "names other keys"],
    ...fixedNames.map(
      (name) => [differs((one) => String(one.includes(name))), `differs in "${name}"`] as const,
    ),
  ];
  // With arguments shown as "0", an original such as "{count} %" has no letter left and may be the
  // same in any language.
  const isAllowedAsEnglish =
    fixedTexts.has(key) || language.sameAsEnglish.includes(key) || !/\p{L}/u.test(there);
  // Takes in every branch, unlike `shownText`, so a forbidden word is also found when it stands
  // only in a `one` branch.
  const words = textsOf(parseMessage(text)).join("");
  // A key in `ownLayout` is excused from the whole layout list, fixed names included, but not from
  // the checks of arguments and plurals. Forbidden patterns are skipped for texts that may equal
  // the English one.
  const rules: readonly (readonly [boolean, string])[] = [
    [
      argumentNames(text) !== argumentNames(original),
      `takes other arguments than ${argumentNames(original) || "none"}`,
    ],
    [
      !language.mayOmitPlurals && hasPlural(original) && !hasPlural(text),
      "has no plural, as the English text has",
    ],
    [fixedTexts.has(key) && text !== original, "must be the same in every language"],
    [text === original && !isAllowedAsEnglish, "is the English text"],
    ...(language.ownLayout?.includes(key) ? [] : layout),
    ...language.forbidden.map(
      ({ pattern, reason, except }) =>
        [
          !isAllowedAsEnglish && !except?.includes(key) && new RegExp(pattern, "u").test(words),
          reason,
        ] as const,
    ),
  ];
  return rules.filter(([isBroken]) => isBroken).map(([, fault]) => fault);
}

/**
 * Looks at the top level of the message; a plural inside a branch of another choice isn't counted.
 */
const hasPlural = (text: string): boolean =>
  parseMessage(text).some((part) => typeof part !== "string" && part.kind === "plural");

/**
 * Sorted, so a translation may reorder its arguments. Kinds aren't compared: a plain `{count}`
 * agrees with a plural over `count`, and only the plural rule speaks up.
 */
const argumentNames = (text: string): string => [...messageArguments(text).keys()].sort().join(", ");

/** The text with the general branch of its choices, so that languages with more forms compare alike. */
const shownText = (text: string): string => parseMessage(text).map(shownPart).join("");

/**
 * "{count, plural, one {# file} other {# files}}" becomes "0 files". A choice without an `other`
 * branch becomes an empty string.
 */
function shownPart(part: MessagePart): string {
  if (typeof part === "string") return part;
  if ("branches" in part) return (part.branches.get("other") ?? []).map(shownPart).join("");
  return "0";
}
