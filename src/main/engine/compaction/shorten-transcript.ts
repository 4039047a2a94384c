import { lastPart, shorten } from "../../../agent/tools/cut-text.ts";
import { translate } from "../../../shared/texts/translate.ts";

export const longestTranscript = 120_000;
const longestDigest = 4_000;
const longestParagraph = 160;
/** What the digest takes of each paragraph at most, with its end of line. */
const digestCharacters = 170;
export const mostDigested = Math.floor(longestDigest / digestCharacters);
/** How far the kept part may begin later, so that it begins with a line. */
const lineSearch = 2_000;

/** Keeps the end of the text, and before it the beginnings of the last paragraphs. */
export function shortenTranscript(text: string, longest: number): string {
  if (text.length <= longest) return text;
  const digestLength = Math.min(longestDigest, Math.floor(longest / 10));
  const earliest = text.length - (longest - digestLength);
  const lineEnd = text.indexOf("\n", earliest);
  const start = lineEnd >= 0 && lineEnd - earliest < lineSearch ? lineEnd + 1 : earliest;

  const paragraphs = text
    .slice(0, start)
    .split(/\n\s*\n/)
    .map((paragraph) => paragraph.trim())
    .filter(Boolean)
    .map((paragraph) => shorten(paragraph, longestParagraph));
  const count = Math.max(1, Math.floor(digestLength / digestCharacters));
  const digest = lastPart(paragraphs.slice(-count).join("\n"), digestLength);
  const end = lastPart(text, text.length - start);
  return `${translate("core.compaction.olderOmitted")}\n${digest}\n\n${end}`;
}
