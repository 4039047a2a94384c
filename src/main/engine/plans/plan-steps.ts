/*
 * Brings plans from two sources into one form: edited data of unknown shape, and the text of an
 * answer. Both cut titles to the same length and pass what belongs to a step through withDetail.
 */
import { isRecord } from "../../../shared/is-record.ts";
import type { PlanStep } from "../../../shared/threads/plan-steps.ts";

const editedStepLimit = 24;
const answeredStepLimit = 12;
const titleLimit = 240;
const detailLimit = 4_000;

/** A plan as the person has edited it. */
export function normalizePlanSteps(steps: unknown): readonly PlanStep[] {
  // Anything but an array gives an empty plan. Steps without a title go before the cut to 24, so
  // they take up no places.
  return (Array.isArray(steps) ? steps : [])
    .filter(isRecord)
    .map((step) => ({
      title:
        typeof step.title === "string" ? step.title.trim().replace(/\s+/g, " ").slice(0, titleLimit) : "",
      status: readStatus(step.status),
      ...withDetail(step.detail),
    }))
    .filter(({ title }) => title !== "")
    .slice(0, editedStepLimit);
}

const readStatus = (status: unknown): PlanStep["status"] =>
  status === "done" || status === "in_progress" ? status : "pending";

/** The checklist or numbered list of an answer. One with fewer than two steps is no plan. */
export function planFromAnswer(answer: string): readonly PlanStep[] {
  const steps: { title: string; status: PlanStep["status"]; lines: string[] }[] = [];
  let isInCode = false;
  for (const line of answer.replace(/\r\n?/g, "\n").split("\n")) {
    const isFence = line.trim().startsWith("```");
    if (isFence) isInCode = !isInCode;
    // Code is kept as it stands, so a line such as "1. run" inside a fence opens no step.
    if (isFence || isInCode) {
      steps.at(-1)?.lines.push(line);
      continue;
    }
    const box = /^[-*]\s+\[([ xX])\]\s+(\S.*)$/.exec(line);
    const number = /^\d+[.)]\s+(\S.*)$/.exec(line);
    if (box || number) {
      const title = withoutMarks(box?.[2] ?? number?.[1] ?? "");
      if (title.length < (box ? 1 : 4)) continue;
      // "- [x] Ship" is done; a numbered step has no box and is pending.
      const status = box && box[1] !== " " ? "done" : "pending";
      steps.push({ title: title.slice(0, titleLimit), status, lines: [] });
      if (steps.length === answeredStepLimit) break;
    } else if (/^\s+\S/.test(line) || /^[-*]\s/.test(line)) {
      // Takes off at most two blanks, so a line indented by four keeps two and nesting stays
      // visible.
      steps.at(-1)?.lines.push(line.replace(/^\s{1,2}/, ""));
    }
  }
  if (steps.length < 2) return [];
  return steps.map(({ lines, ...step }) => ({ ...step, ...withDetail(lines.join("\n")) }));
}

const withoutMarks = (text: string) =>
  text
    .replace(/\*\*(.+?)\*\*/g, "$1")
    .replace(/`([^`]+)`/g, "$1")
    .trim();

/**
 * Gives an object to spread, so a step without detail has no such key at all.
 */
function withDetail(detail: unknown): { detail?: string } {
  if (typeof detail !== "string") return {};
  const text = detail
    .replace(/\r\n?/g, "\n")
    .trimEnd()
    .replace(/^(\s*\n)+/, "");
  return text === "" ? {} : { detail: text.slice(0, detailLimit) };
}
