/*
 * Turns a model's free text into sorted review findings, or into the reason why it can't be used.
 * A fence and any words before the JSON are cut off, the rest is parsed, the list is taken out of
 * it, and each entry is then read by itself. Entries without the essentials are dropped silently,
 * so a result that is `ok` but empty can also mean that no entry was usable.
 */
import { isRecord } from "../../../shared/is-record.ts";
import type { ReviewFinding } from "../../../shared/projects/code-review.ts";

export type ParsedReview =
  | { readonly ok: true; readonly findings: readonly ReviewFinding[] }
  | { readonly ok: false; readonly reason: "truncated" | "empty" | "unparseable" };

const maxFindings = 30;
const titleLength = 180;
const bodyLength = 1_200;

/** Distinguishes an empty list of findings from an unreadable answer. */
export function parseReviewAnswer(text: string, finishReason: string): ParsedReview {
  // A truncated list would look complete.
  if (finishReason === "length") return { ok: false, reason: "truncated" };
  if (text.trim() === "") return { ok: false, reason: "empty" };
  const json = jsonPart(text);
  if (json === undefined) return { ok: false, reason: "unparseable" };
  const value = readTolerantly(json);
  // There was an opening bracket but nothing could be parsed, which is taken for an answer that
  // broke off.
  if (value === undefined) return { ok: false, reason: "truncated" };
  const entries = entriesOf(value);
  return entries ? { ok: true, findings: readFindings(entries) } : { ok: false, reason: "unparseable" };
}

function jsonPart(text: string): string | undefined {
  const bare = text
    .trim()
    .replace(/^```(?:json)?\s*/i, "")
    .replace(/\s*```$/, "");
  const start = bare.search(/[[{]/);
  return start < 0 ? undefined : bare.slice(start);
}

/** Models like to add a word after the list. */
function readTolerantly(json: string): unknown {
  // For `{"findings":[]} Done.` the whole text fails, and the part up to the last closing bracket
  // parses. Without a closing bracket `end` is 0, and the empty second candidate fails too.
  const end = Math.max(json.lastIndexOf("}"), json.lastIndexOf("]")) + 1;
  for (const text of [json, json.slice(0, end)]) {
    try {
      return JSON.parse(text);
    } catch {
      // Try the next candidate.
    }
  }
  return undefined;
}

function entriesOf(value: unknown): readonly unknown[] | undefined {
  if (Array.isArray(value)) return value;
  return isRecord(value) && Array.isArray(value.findings) ? value.findings : undefined;
}

function readFindings(entries: readonly unknown[]): readonly ReviewFinding[] {
  // The position counts dropped entries as well. It keeps ids distinct when two findings share a
  // file and line.
  const findings = entries.flatMap((entry, index) => readFinding(entry, index + 1) ?? []);
  const order = ["high", "medium", "low"];
  return findings
    .slice(0, maxFindings)
    .sort((one, other) => order.indexOf(one.severity) - order.indexOf(other.severity));
}

function readFinding(entry: unknown, position: number): ReviewFinding | undefined {
  if (!isRecord(entry)) return undefined;
  const textOf = (value: unknown) => (typeof value === "string" ? value.trim() : "");
  const file = textOf(entry.file).replace(/^\.\//, "");
  const title = textOf(entry.title).slice(0, titleLength);
  const body = (textOf(entry.body) || textOf(entry.message)).slice(0, bodyLength);
  if (file === "" || (title === "" && body === "")) return undefined;
  // A line given as a string counts too, so "12" becomes 12. A range such as "12-15" gives NaN,
  // which becomes null, as do zero, negative numbers and fractions.
  const number = Number(entry.line ?? 0);
  const line = Number.isInteger(number) && number > 0 ? number : null;
  return {
    id: `finding-${position}-${file}-${line ?? 0}`,
    file,
    line,
    severity: severityOf(textOf(entry.severity).toLowerCase()),
    title: title || (body.split("\n")[0] ?? "").slice(0, 120),
    body: body || title,
  };
}

function severityOf(word: string): ReviewFinding["severity"] {
  // Unknown or missing words end up as "medium", so an odd severity never costs a finding its
  // place.
  if (["high", "critical", "error"].includes(word)) return "high";
  return ["low", "info", "nit"].includes(word) ? "low" : "medium";
}
