/**
 * What people write about dangerous steps in their rules, instructions and skills: "never delete
 * files", "önce bana sor". It is recognised sentence by sentence, by fixed words of English and Turkish.
 */
import { memoizeLatest } from "../../../../shared/memoize.ts";
import type { Intent } from "./intents.ts";
import { type WordFinder, wordFinder } from "./word-finder.ts";

export interface GuardSource {
  /** Shown to the person: "Rule: tidy". */
  readonly source: string;
  readonly text: string;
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

const intents: readonly { readonly intent: Intent; readonly words: WordFinder; readonly refusal: RegExp }[] =
  [
    {
      intent: "delete",
      words: wordFinder(
        { whole: "delete, deleting, deletion, remove, removing, erase, rm, trash, unlink" },
        { start: "sil, kaldır, çöpe", before: openingBefore },
      ),
      refusal: refusalOf("silme|silmeyin|kaldırma|kaldırmayın"),
    },
    {
      intent: "send",
      words: wordFinder(
        { whole: "send, sending, post, posting, publish, submit" },
        { start: "gönder, paylaş, yayınla, yolla", before: openingBefore },
      ),
      refusal: refusalOf("gönderme|göndermeyin|paylaşma|yayınlama"),
    },
    {
      intent: "push",
      words: wordFinder({ whole: "push, pushing" }, { start: "pushla", before: openingBefore }),
      refusal: /(?:^|\s)(?:pushlama|pushlamayın)(?![\p{L}\p{N}_])/u,
    },
  ];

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
  for (const { source, text } of sources) {
    for (const { intent, level, sentence } of guardsInText(text)) {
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
  const lower = text.normalize("NFC").toLocaleLowerCase("tr");
  return intents.flatMap(({ intent, words, refusal }): readonly IntentLevel[] => {
    if (!words.isIn(text)) return [];
    if (askWords.isIn(text)) return [[intent, "ask"]];
    return neverWords.isIn(text) || refusal.test(lower) ? [[intent, "deny"]] : [];
  });
}
