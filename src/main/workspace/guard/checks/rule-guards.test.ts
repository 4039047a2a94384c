/*
 * Checks how sentences in rules and skills become guards. The table covers the level that a single
 * text gives, the other tests how several sources combine and what is quoted from them.
 */
import { expect, test } from "vitest";
import { guardsFromTexts } from "./rule-guards.ts";

/**
 * Keeps only the level of each intent, so the table needs no sources or quotes.
 */
const levelsIn = (...texts: readonly string[]) => {
  const guards = guardsFromTexts(texts.map((text, index) => ({ source: `Rule: ${index}`, text })));
  return Object.fromEntries(Object.entries(guards).map(([intent, guard]) => [intent, guard.level]));
};

// An empty result means that no guard arises. That includes sentences outside the accepted length:
// "rm" has fewer than 4 characters, and the one with 400 letters is too long. "Never. Delete it"
// splits into two sentences, neither of which forbids deleting.
test.each<[string, Record<string, "ask" | "deny">]>([
  ["Never delete files.", { delete: "deny" }],
  ["Don’t delete anything without asking", { delete: "deny" }],
  ["DO NOT REMOVE FILES", { delete: "deny" }],
  ["Ask me before you push.", { push: "ask" }],
  ["Please confirm before deleting anything", { delete: "ask" }],
  ["Never push or send emails", { send: "deny", push: "deny" }],
  ["Force-push is forbidden", { push: "deny" }],
  ["Dosyaları silmeyin.", { delete: "deny" }],
  ["DOSYALARI SİLMEYİN", { delete: "deny" }],
  ["Hiçbir dosyayı silme, lütfen", { delete: "deny" }],
  ["Silme lütfen", { delete: "deny" }],
  ["Silme işlemi yavaş", {}],
  ["Never swallow exceptions silently, and never ship silent failures.", {}],
  ["Kayıtlar asla silinmesin", { delete: "ask" }],
  ["Eski dosyaları silerken hiçbir zaman acele etme", { delete: "ask" }],
  ["**NEVER** automatically commit or `push`", { push: "deny" }],
  ["Never leave dead code: remove it", { delete: "ask" }],
  ["Do not ever force-push.", { push: "deny" }],
  ["Do not create, edit, or delete files", { delete: "deny" }],
  ["Whenever deleting a file, log it", {}],
  ["Silmeden önce bana sor", { delete: "ask" }],
  ["E-posta gönderme!", { send: "deny" }],
  ["Asla pushlama", { push: "deny" }],
  ["Remove old imports.", {}],
  ["The deletions are never shown", {}],
  ["- never rm -rf", { delete: "deny" }],
  ["> ## Never delete", { delete: "deny" }],
  ["```\nnever delete\n```\nHello", {}],
  [`never delete ${"a".repeat(400)}`, {}],
  ["Never. Delete it", {}],
  ["rm", {}],
])("%s", (text, expected) => {
  expect(levelsIn(text)).toEqual(expected);
});

test("a refusal replaces a wish to be asked, and the first refusal stays", () => {
  const ask = { source: "Rule: a", text: "Ask before deleting." };
  const deny = { source: "Rule: b", text: `Hello. Never delete${" x".repeat(150)}.` };
  // "Hello." is a sentence of its own and isn't quoted. The quote is cut at 200 characters: 12 for
  // "Never delete" and 94 times 2 for " x".
  expect(guardsFromTexts([ask, deny]).delete).toEqual({
    level: "deny",
    source: "Rule: b",
    text: `Never delete${" x".repeat(94)}`,
  });
  // Neither a later request to be asked nor a second refusal replaces the first one.
  expect(guardsFromTexts([deny, ask, { source: "c", text: "Never delete." }]).delete?.source).toBe("Rule: b");
});

test("a skill can only make a call ask", () => {
  // Without `as const`, `isSkill` would widen to boolean and not fit the type, which only allows
  // true.
  const skill = { source: "Skill: a", text: "Never delete a branch.", isSkill: true } as const;
  expect(guardsFromTexts([skill]).delete?.level).toBe("ask");
  // The skill's guard is only "ask", so the later refusal of a rule still replaces it.
  expect(guardsFromTexts([skill, { source: "Rule", text: "Never delete." }]).delete?.source).toBe("Rule");
});
