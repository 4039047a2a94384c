/**
 * Builds the error replies that a test can queue with `gateway.answer`. Since each has a `status`,
 * the gateway sends its body as JSON instead of calling the endpoint; `invalidApiKey` is also what
 * the gateway itself sends when a key fails. Extra fields land beside the message inside `error`:
 * `minuteLimit` becomes status 429 with `{ error: { message: "Too many requests per minute.",
 * limit_scope: "minute" } }`. Status and code alone don't tell all entries apart: `modelPaused`
 * and `modelBusy` share both and differ only in their message.
 */
const refusal = (status: number, message: string, fields: object = {}) => ({
  status,
  body: { error: { message, ...fields } },
});

/** A reply for every refusal that the application has a specific message for. */
export const refusals = {
  modelPaused: refusal(503, "This model is temporarily unavailable: its provider reached a usage limit.", {
    code: "model_temporarily_unavailable",
  }),
  modelBusy: refusal(503, "This model is temporarily unavailable. Try again in a minute.", {
    code: "model_temporarily_unavailable",
  }),
  noConnection: refusal(503, "No eligible connection for this model."),
  minuteLimit: refusal(429, "Too many requests per minute.", { limit_scope: "minute" }),
  tokenLimit: refusal(429, "Daily token limit reached (2,000,000 tokens)."),
  tokenRequest: refusal(429, "This request is too large: 3,000 of today's 2,000,000 remain.", {
    code: "token_limit_exceeded",
  }),
  dailyLimit: refusal(429, "Daily request limit reached (1,000 requests)."),
  dailyQuota: refusal(429, "Daily plan quota exceeded."),
  rateLimit: refusal(429, "Too many requests."),
  projectBudget: refusal(402, "The monthly project budget is used up.", { code: "project_budget_exceeded" }),
  imageInput: refusal(400, "No verified wallet price: image input.", { code: "unpriced_content_type" }),
  unpricedContent: refusal(400, "No verified wallet price: audio input.", { code: "unpriced_content_type" }),
  unpricedOption: refusal(400, "This option has no price.", { code: "unpriced_request_option" }),
  pricingUnavailable: refusal(503, "The price could not be looked up.", { code: "pricing_unavailable" }),
  modelUnavailable: refusal(404, "Your account has no such model.", { code: "model_not_available" }),
  insufficientBalance: refusal(402, "Insufficient balance."),
  invalidApiKey: refusal(401, "Invalid API key."),
  contextExceeded: refusal(400, "The conversation is longer than the model's context."),
};
