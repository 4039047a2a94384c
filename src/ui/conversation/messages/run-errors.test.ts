/*
 * Checks the path from a raw error text to what a person reads: classifyRunError picks a title,
 * firstSentence shortens it, and noticeTexts joins both into heading and details. The expected
 * titles are the translated English sentences, so a changed translation fails here as well as a
 * changed pattern.
 */
import { expect, test } from "vitest";
import { noticeTexts } from "./notice-texts.ts";
import { classifyRunError, firstSentence } from "./run-errors.ts";

// Several rows hold the order of the patterns in place. The text with "rate limit: Daily request
// limit reached" fits both the daily and the general limit, and must get the daily title with its
// number. "port 4290" must not be taken for status 429, and a blank text falls through to the
// general title.
test.each([
  [
    "Error: No data from Tavrino for 180 s while streaming; the connection was closed.",
    "The app stopped waiting for Tavrino.",
  ],
  ["model_temporarily_unavailable: provider usage limit", "This model is temporarily unavailable."],
  ["The model is temporarily unavailable", "This model is at its request limit right now."],
  ["503 no eligible connection", "No eligible connection is currently available for this model."],
  ['{"limit_scope": "minute"}', "Per-minute request limit reached."],
  ["Too many requests per minute", "Per-minute request limit reached."],
  ["Daily token limit reached (2,000,000 tokens)", "Daily token limit reached (2,000,000 tokens)."],
  ["token_limit_exceeded", "This request needs more tokens than remain today."],
  ["of today's 12.5 remain", "This request needs more tokens than remain today."],
  [
    "rate limit: Daily request limit reached (1,000 requests)",
    "Daily request limit reached (1,000 requests).",
  ],
  ["Daily plan quota exceeded", "Your daily plan quota is exhausted."],
  ["rate_limit_error", "Request limit reached."],
  ["HTTP 429", "Request limit reached."],
  ["project_budget_exceeded", "The project's monthly budget cannot cover this request."],
  ["No verified wallet price: model x, image_url.", "Images can't be sent to the model from your balance."],
  ["unpriced_content_type image", "Images can't be sent to the model from your balance."],
  [
    "unpriced_content_type audio",
    "This content type (file, audio, video, or image) is not yet supported on wallet-billed requests.",
  ],
  [
    "unpriced_request_option",
    "A request option (web search, plugin, audio, or priority processing) was rejected because it has no verified price.",
  ],
  [
    "image_pricing_unavailable",
    "Pricing for this model could not be verified right now; the request was rejected without charge.",
  ],
  ["model_not_available", "This model is not available on your account."],
  ["Status 402", "Wallet balance is insufficient for this request."],
  ["Hata: bakiye yetersiz", "Wallet balance is insufficient for this request."],
  ["401 Unauthorized", "API key was not accepted."],
  ["prompt is too long", "Conversation exceeded the model's context limit."],
  ["maximum of 200000 tokens", "Conversation exceeded the model's context limit."],
  ["connect ECONNREFUSED 127.0.0.1:80", "Could not reach the gateway."],
  ["timeout", "Could not reach the gateway."],
  ["Error: port 4290 is taken", "port 4290 is taken"],
  ["  ", "An unexpected error occurred."],
])("%j reads %j", (text, title) => {
  expect(classifyRunError(text).title).toBe(title);
});

// A full stop ends the sentence only when white space follows, so the one in "v1.2" does not. The
// line break in the first text counts as such a space.
test("a heading is one short sentence", () => {
  expect(firstSentence("It broke.\nHere is why: a.b")).toBe("It broke.");
  expect(firstSentence("v1.2 is old")).toBe("v1.2 is old");
  // The trimmed text has 199 characters. Its first 139 end with a whole word, so nothing more is
  // trimmed, and the ellipsis makes 140.
  expect(firstSentence("word ".repeat(40))).toHaveLength(140);
});

// Details appear only when they add something to the heading. In the second row the title replaced
// the raw text, so the raw text returns as details without its prefix; in the third the heading is
// only a part of the text, so the whole text follows.
test.each([
  ["one short sentence says it all", "The disk is full", "error", "The disk is full", undefined],
  ["the class hides the raw text", "Error: HTTP 429 x", "error", "Request limit reached.", "HTTP 429 x"],
  [
    "a long text stands below its first sentence",
    "It broke. See the log.",
    "warn",
    "It broke.",
    "It broke. See the log.",
  ],
  [
    "a failed tool reports in its own format",
    "2 tool call(s) failed: [a]",
    "error",
    "A step did not work.",
    "2 tool call(s) failed: [a]",
  ],
] as const)("%s", (_, text, tone, heading, details) => {
  expect(noticeTexts({ text, tone })).toMatchObject({ heading, details });
});
