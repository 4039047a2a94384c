/*
 * Pins down how rule files are read, written, named and chosen for the prompt. Most tests are
 * tables in which a row holds an input and the result expected for it. The later tests build rules
 * from parsed text and pass them through `rulesPromptBlock`, so glob matching and mentions are
 * checked by which rules come out, not by calling the matchers directly.
 */
import { expect, test } from "vitest";
import type { RuleInfo } from "../../../shared/settings/rules.ts";
import { parseRuleFile, ruleSlug, serializeRuleFile } from "./rule-file.ts";
import { rulesPromptBlock } from "./rules-prompt.ts";

const withHeader = (header: string) => `---\n${header}\n---\nBody\n`;

// Rows name only the fields that matter to them. An unclosed header must end as "manual" with its
// lines kept in the body, so a line such as "mode: always" there has no effect. The last row gives
// 40 globs, of which 32 survive.
test.each([
  ["Body", { name: "my-file", mode: "always", body: "Body" }],
  [
    "\ufeff---\r\nMode: MANUAL\r\nname: 'UI Rules'\r\n---\r\nBody",
    { name: "ui-rules", mode: "manual", body: "Body" },
  ],
  [
    "---\nmode: always\nBody",
    { mode: "manual", body: "mode: always\nBody", warning: expect.stringContaining("closing line") },
  ],
  [withHeader("mode: often"), { mode: "manual", warning: "Unknown apply mode \"often\"; set to 'Manual'." }],
  [
    withHeader("# note\nno colon\nmode: glob"),
    { warning: expect.stringMatching(/^Invalid.*"no colon" Specific files/) },
  ],
  [withHeader("globs: [a/*, 'b/*']"), { mode: "glob", globs: ["a/*", "b/*"] }],
  [withHeader('globs: "a/*", "b/*"'), { globs: ["a/*", "b/*"] }],
  [withHeader('glob:\n  - "*.ts"\n  - b\nenabled: false'), { globs: ["*.ts", "b"], disabledInFile: true }],
  [withHeader("globs:\n- *.ts\n- '**/*.{js,jsx}' # both"), { globs: ["*.ts", "**/*.{js,jsx}"] }],
  [withHeader('globs: [\n  "a",\n  b\n]'), { globs: ["a", "b"] }],
  [withHeader(`globs: ${"a,".repeat(40)}`), { globs: Array(32).fill("a") }],
])("the rule file %j", (text, expected) => {
  expect(parseRuleFile(text, "My File")).toMatchObject(expected);
});

test.each([
  ["description: >-\n  Use when a test\n  fails", "Use when a test fails"],
  ['description: "Looks at \\"a\\",\\\n  \\ and b" # note', 'Looks at "a", and b'],
  [String.raw`description: "\u89C4\xE9 \U0001F680 C:\dir\\new"`, "规é 🚀 C:\\dir\\new"],
  ["description: 'It''s\n\n  long'", "It's long"],
  ["description: Reads C:\\new and #12.\n  Use when: asked # note", "Reads C:\\new and #12. Use when: asked"],
  ["description:\n  Below\nmetadata:\n  description: Other", "Below"],
])("the header %j describes a rule as %j", (header, description) => {
  // Comparing with a plain "Body" shows that a description alone changes nothing else: in the own
  // format the mode stays "always". The row with "metadata" shows that a nested description
  // doesn't replace the one at the top level.
  expect(parseRuleFile(withHeader(header), "a")).toEqual({
    ...parseRuleFile("Body", "a"),
    description,
  });
});

// An empty header gives "manual" here, whereas the own format would give "always".
test.each([
  ["alwaysApply: true\nglobs: *.ts", "always"],
  ["globs: *.ts", "glob"],
  ["description: Styles\nglobs:\nalwaysApply: false", "agent_requested"],
  ["", "manual"],
])("a Cursor rule with %j is applied in mode %s", (header, mode) => {
  expect(parseRuleFile(withHeader(header), "a", "cursor").mode).toBe(mode);
});

test("what is written is read back unchanged, quotes and brace choices included", () => {
  // The "---" inside the body must survive, since only the first such line after the opening one
  // closes the header. The other fallback name proves that the name is read from the header.
  const rule = {
    name: "a",
    description: 'Say "no", "never" \\ twice',
    mode: "glob",
    globs: ["*.{ts,tsx}", "b/*"],
    body: "x\n---\ny",
  } as const;
  expect(parseRuleFile(serializeRuleFile(rule), "other")).toEqual({ ...rule, disabledInFile: false });
});

test.each([
  [" UI Standards!.MDC ", "ui-standards"],
  ["../../etc", "etc"],
  ["代码 规则.md", "代码-规则"],
  ["हिंदी", "हिंदी"],
  ["규칙".normalize("NFD"), "규칙"],
  ["İsimlendirme", "isimlendirme"],
  ["!", "rule"],
])("the slug of %j is %s", (name, slug) => {
  expect(ruleSlug(name)).toBe(slug);
});

const rule = (fields: Partial<RuleInfo>): RuleInfo => ({
  ...parseRuleFile("Body", "style"),
  key: "key",
  scope: "global",
  enabled: true,
  ...fields,
});

// In the last row twenty wildcards meet 200 letters without a final "b", which a matcher that
// backtracks naively would take extremely long to reject.
test.each([
  ["*.ts", "src/deep/a.ts", true],
  ["src/*.ts", "src/deep/a.ts", false],
  ["./src/**/*.ts", "src\\a.ts", true],
  ["*.{ts,tsx}", "./a.tsx", true],
  ["*.ts", "A.TS", false],
  [`${"*a".repeat(20)}*b`, `b/${"a".repeat(200)}`, false],
])("the glob %s applies to %s: %s", (glob, file, expected) => {
  const { rules } = rulesPromptBlock([rule({ mode: "glob", globs: [glob] })], { touchedFiles: [file] });
  expect(rules.length > 0).toBe(expected);
});

test.each([
  ["Use @Style, please", "style"],
  ["@rule:style.", "style"],
  ["先看 @代码，再改", "代码"],
  ["me@style now", undefined],
  ["@style/a.ts", undefined],
])("%j mentions the rule %s, even if it was told before", (message, expected) => {
  // Both rules share the key "key", which is passed as already told, so a match here also proves
  // that a mention overrides that.
  const rules = ["style", "代码"].map((name) => rule({ name, mode: "manual" }));
  const applied = rulesPromptBlock(rules, { message, touchedFiles: [] }, new Set(["key"])).rules;
  expect(applied.map(({ name }) => name)).toEqual([expected].filter(Boolean));
});
