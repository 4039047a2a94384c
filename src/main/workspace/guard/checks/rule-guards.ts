/**
 * What people write about dangerous steps in their rules, instructions and skills: "never delete
 * files", "önce bana sor". It is recognised sentence by sentence, by fixed words of English and Turkish.
 */
import { memoizeLatest } from "../../../../shared/memoize.ts";
import type { Intent } from "./intents.ts";
import { inLowerCase, type WordFinder, type WordList, wordFinder } from "./word-finder.ts";

export interface GuardSource {
  /** Shown to the person: "Rule: tidy". */
  readonly source: string;
  readonly text: string;
  /** It tells the agent about a subject, so it can't forbid anything, only make a call ask. */
  readonly isSkill?: true;
}

export interface PermissionGuard {
  readonly level: "ask" | "deny";
  readonly source: string;
  /** The beginning of the sentence that says so. */
  readonly text: string;
}

export type Guards = { readonly [intent in Intent]?: PermissionGuard };

const blankBefore = "\\s";
const openingBefore = `[\\s"'“”‘«(]`;

const askWords = wordFinder(
  { whole: "ask, confirm, approval, permission, check with" },
  {
    whole: "sor, sorun",
    start: "sorarak, bana sor, danış, onay, izin al, izin iste",
    before: blankBefore,
  },
);
const neverWords = wordFinder(
  { whole: "never, do not, don't, dont, must not, mustn't, not allowed, forbidden" },
  {
    whole: "yapma, etme, olmaz",
    start: "asla, hiçbir zaman, hiç bir zaman, yasak, yapmayın, etmeyin, yapılmayacak",
    before: blankBefore,
  },
);

/** "Sil" and its forms, of which no English word such as "silently" is one. */
const silForms = `sil(?:in|dir)?(?:${[
  "m[ei]\\p{L}*|di\\p{L}*|s(?:e|in)\\p{L}*|e(?:r|ce|bil|me|yi|li)\\p{L}*|i(?:r|p|yo|nce)\\p{L}*",
  "en(?:ler\\p{L}*|[ie]|in|den?)?",
].join("|")})?`;

const intents = [
  intentWords("delete", {
    english: "delete, deleting, deletion, remove, removing, erase, rm, trash, unlink",
    turkish: { whole: silForms, start: "kaldır, çöpe" },
    refusal: refusalOf("silme|silmeyin|kaldırma|kaldırmayın"),
  }),
  intentWords("send", {
    english: "send, sending, post, posting, publish, submit",
    turkish: { start: "gönder, paylaş, yayınla, yolla" },
    refusal: refusalOf("gönderme|göndermeyin|paylaşma|yayınlama"),
  }),
  intentWords("push", {
    english: "push, pushing",
    turkish: { start: "pushla" },
    refusal: /(?:^|\s)(?:pushlama|pushlamayın)(?![\p{L}\p{N}_])/u,
  }),
];

interface IntentWords {
  readonly intent: Intent;
  readonly words: WordFinder;
  /** Matches in lower case where the words themselves are forbidden. */
  readonly refusals: readonly RegExp[];
}

function intentWords(
  intent: Intent,
  { english, turkish, refusal }: { english: string; turkish: WordList; refusal: RegExp },
): IntentWords {
  const verb = `(?:${english.replaceAll(", ", "|")})(?![\\p{L}\\p{N}_])`;
  const gap = "[\\s*_`\"'(]+";
  const adverb = `(?:(?:ever|just|simply|directly|automatically|manually|git|force)(?:${gap}|-))*`;
  const otherVerbs = `(?:\\p{L}+(?:[,/]|[,/]?${gap}(?:or|and|nor))${gap}){0,6}`;
  return {
    intent,
    words: wordFinder({ whole: english }, { ...turkish, before: openingBefore }),
    refusals: [
      refusal,
      // "Never delete", "do not ever commit or push".
      new RegExp(
        `(?<![\\p{L}\\p{N}_])(?:never|do not|don't|dont|must not|mustn't|not allowed to|forbidden to)${gap}${adverb}${otherVerbs}${adverb}${verb}`,
        "u",
      ),
      // "Deleting files is forbidden".
      new RegExp(
        `(?<![\\p{L}\\p{N}_])${verb}(?:\\s+\\S+){0,3}?\\s+(?:is|are)\\s+(?:strictly\\s+)?(?:forbidden|not allowed)`,
        "u",
      ),
    ],
  };
}

/** "Silme" refuses only where the clause ends: "silme işlemi" is the noun. */
function refusalOf(verbs: string): RegExp {
  return new RegExp(
    `(?:^|\\s)(?:${verbs})(?=\\s*(?:[;,.!:]|$)|\\s+(?:ve|ama|lütfen)(?![\\p{L}\\p{N}_]))`,
    "u",
  );
}

/** The first sentence about an intent wins, except that a refusal overrides a request to be asked. */
export function guardsFromTexts(sources: readonly GuardSource[]): Guards {
  const guards: { [intent in Intent]?: PermissionGuard } = {};
  for (const { source, text, isSkill } of sources) {
    for (const { intent, level: written, sentence } of guardsInText(text)) {
      const level = isSkill ? "ask" : written;
      const known = guards[intent]?.level;
      if (known === undefined || (known === "ask" && level === "deny")) {
        guards[intent] = { level, source, text: sentence.slice(0, 200) };
      }
    }
  }
  return guards;
}

/** Hundreds of unchanged rules and skills are looked at again every few seconds while an agent works. */
const guardsInText = memoizeLatest(
  (text: string) =>
    sentencesOf(text).flatMap((sentence) =>
      sentenceGuards(sentence).map(([intent, level]) => ({ intent, level, sentence })),
    ),
  1_000,
);

function sentencesOf(text: string): readonly string[] {
  return text
    .replace(/^[ \t]*```.*?```/gms, " ")
    .split(/(?<=[.!?])\s+|[\r\n]+/)
    .map((sentence) => sentence.replace(/^[\s>*#-]+/, "").trim())
    .filter((sentence) => sentence.length >= 4 && sentence.length < 400);
}

type IntentLevel = readonly [Intent, PermissionGuard["level"]];

function sentenceGuards(sentence: string): readonly IntentLevel[] {
  const text = sentence.replaceAll("’", "'");
  return intents.flatMap(({ intent, words, refusals }): readonly IntentLevel[] => {
    if (!words.isIn(text)) return [];
    if (askWords.isIn(text)) return [[intent, "ask"]];
    if (inLowerCase(text).some((form) => refusals.some((refusal) => refusal.test(form)))) {
      return [[intent, "deny"]];
    }
    // Whatever is forbidden there may be something else: "never remove a test to make the others pass".
    return neverWords.isIn(text) ? [[intent, "ask"]] : [];
  });
}
