/*
 * Turns the JSON that `gh` prints into the application's PullRequest. The text goes through
 * parseJson into a schema where only number and url are mandatory; the other fields fall back when
 * malformed, so one odd value doesn't lose the whole answer. Check entries stay unknown until
 * summarizeChecks parses them one by one and counts what resultOf makes of them.
 */
import { z } from "zod";
import type { CheckSummary, PullRequest } from "../../../shared/projects/pull-requests.ts";

/** The JSON fields requested from `gh`. */
export const pullRequestFields =
  "number,title,url,state,isDraft,headRefName,baseRefName,mergeable,statusCheckRollup";

const filledText = z.string().min(1).optional().catch(undefined);
/**
 * Upper case, so that comparisons with the constants below don't depend on the spelling in the
 * output.
 */
const upperCase = z.string().toUpperCase().optional().catch(undefined);

const answer = z.object({
  number: z.int().positive(),
  url: z
    .string()
    .trim()
    .regex(/^https?:\/\//),
  title: z.string().trim().catch(""),
  state: upperCase,
  isDraft: z.literal(true).optional().catch(undefined),
  headRefName: filledText,
  baseRefName: filledText,
  mergeable: filledText,
  statusCheckRollup: z.array(z.unknown()).optional().catch(undefined),
});

/** Returns undefined if the output describes no pull request. */
export function readPullRequest(output: string): PullRequest | undefined {
  const { data } = answer.safeParse(parseJson(output));
  // Invalid JSON ends here too: parseJson gives undefined, which the schema rejects.
  if (!data) return undefined;
  const { number, url, title, state, isDraft, statusCheckRollup, ...others } = data;
  return {
    ...others,
    number,
    url,
    title: title || `PR #${number}`,
    state: state === "MERGED" || state === "CLOSED" ? state : "OPEN",
    isDraft: isDraft ?? false,
    ...(statusCheckRollup && { checks: summarizeChecks(statusCheckRollup) }),
    updatedAt: Date.now(),
  };
}

/** Returns undefined for invalid JSON. */
export function parseJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}

const check = z.object({
  __typename: z.string().optional().catch(undefined),
  state: upperCase,
  status: upperCase,
  conclusion: upperCase,
});

const passed = new Set(["SUCCESS", "NEUTRAL", "SKIPPED"]);
const failed = new Set([
  "FAILURE",
  "ERROR",
  "TIMED_OUT",
  "CANCELLED",
  "ACTION_REQUIRED",
  "STARTUP_FAILURE",
  "STALE",
]);

function summarizeChecks(entries: readonly unknown[]): CheckSummary {
  // An entry that doesn't parse becomes an empty array, which flatMap drops.
  const results = entries.flatMap((entry) => check.safeParse(entry).data ?? []).map(resultOf);
  const count = (result: string) => results.filter((each) => each === result).length;
  const counts = { pass: count("pass"), fail: count("fail"), pending: count("pending") };
  // Results of "none" are left out: two passed, one failed and one "none" give a total of 3.
  return { ...counts, total: counts.pass + counts.fail + counts.pending };
}

/** There are two kinds of checks: one reports a state, the other a status and a conclusion. */
function resultOf({ __typename: type, state, status, conclusion }: z.infer<typeof check>) {
  // Without a type name, a state with no conclusion marks the first kind.
  const tellsState = type === "StatusContext" || (!type && state !== undefined && conclusion === undefined);
  if (tellsState && !state) return "none";
  if (!tellsState && status && status !== "COMPLETED") return "pending";
  const result = tellsState ? state : conclusion;
  if (result && passed.has(result)) return "pass";
  if (result && failed.has(result)) return "fail";
  // An unlisted result, such as the state PENDING, counts as pending, but a completed check
  // without a conclusion as passed.
  return !tellsState && status === "COMPLETED" && !result ? "pass" : "pending";
}
