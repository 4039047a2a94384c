import type { Catalogue } from "../../src/shared/texts/catalogue.ts";
import { type MessagePart, parseMessage } from "../../src/shared/texts/format-message.ts";
import type { LocaleCode } from "../../src/shared/texts/locales.ts";
import { messageArguments } from "./message-arguments.ts";

export interface CatalogueReport {
  readonly faults: readonly string[];
  /** Keys without a text. English stands in for them, so they are no fault. */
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
const fixedTexts: ReadonlySet<string> = new Set([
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
): CatalogueReport {
  const faults = [...catalogue].flatMap(([key, text]) => {
    const original = english.get(key);
    const found =
      original === undefined
        ? ["is no key of the English catalogue"]
        : [...textFaults(text, locale), ...translationFaults(key, text, original)];
    return found.map((fault) => `${locale} ${key}: ${fault}`);
  });
  return { faults, missing: [...neededKeys(english)].filter((key) => !catalogue.has(key)) };
}

/** Every English key, and those whose texts are only there in the wording for Windows. */
const neededKeys = (english: Catalogue): ReadonlySet<string> =>
  new Set([...english.keys()].flatMap((key) => [key, key.replace(/^win\./, "")]));

/** What is wrong with a text in any language. */
function textFaults(text: string, locale: LocaleCode): readonly string[] {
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

const textsOf = (parts: readonly MessagePart[]): readonly string[] =>
  parts.flatMap((part) => {
    if (typeof part === "string") return [part];
    return "branches" in part ? [...part.branches.values()].flatMap(textsOf) : [];
  });

function choiceFaults(parts: readonly MessagePart[], locale: LocaleCode): readonly string[] {
  return parts.flatMap((part) => {
    if (typeof part === "string" || part.kind === "count" || part.kind === "text") return [];
    if (part.kind !== "plural") return [`has the argument {${part.name}, ${part.kind}}, which no text uses`];
    const branches = [...part.branches.keys()].filter((branch) => !branch.startsWith("="));
    const needed = pluralBranches(locale);
    // One form for all numbers is a choice of words; leaving out some forms is a mistake.
    const missing = branches.length === 1 ? [] : needed.filter((branch) => !branches.includes(branch));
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
function pluralBranches(locale: LocaleCode): readonly string[] {
  const rules = new Intl.PluralRules(locale);
  const counts = [...Array(200).keys()].map((count) => rules.select(count));
  return [...new Set([...counts, "other"])];
}

/** What a translation must have in common with the English text. */
function translationFaults(key: string, text: string, original: string): readonly string[] {
  const [here, there] = [shownText(text), shownText(original)];
  const differs = (read: (text: string) => string) => read(here) !== read(there);
  const rules: readonly (readonly [boolean, string])[] = [
    [
      argumentNames(text) !== argumentNames(original),
      `takes other arguments than ${argumentNames(original) || "none"}`,
    ],
    [differs((one) => /^\s*/.exec(one)?.[0] ?? ""), "begins with other white space"],
    [differs((one) => String(one.split("\n").length)), "has another number of lines"],
    [differs((one) => String(one.includes("…"))), "differs in its ellipsis"],
    [differs((one) => (one.match(/[⌘⇧⌥⌃↵⌫]+/g) ?? []).sort().join(" ")), "names other keys"],
    ...fixedNames.map(
      (name) => [differs((one) => String(one.includes(name))), `differs in "${name}"`] as const,
    ),
    [fixedTexts.has(key) && text !== original, "must be the same in every language"],
  ];
  return rules.filter(([isBroken]) => isBroken).map(([, fault]) => fault);
}

const argumentNames = (text: string): string => [...messageArguments(text).keys()].sort().join(", ");

/** The text with the general branch of its choices, so that languages with more forms compare alike. */
const shownText = (text: string): string => parseMessage(text).map(shownPart).join("");

function shownPart(part: MessagePart): string {
  if (typeof part === "string") return part;
  if ("branches" in part) return (part.branches.get("other") ?? []).map(shownPart).join("");
  return "0";
}
