/*
 * Reads an answer line by line and collects its steps. A checkbox or a number at the start of a
 * line opens a step, and indented lines, plain bullets and fenced code after it become its detail.
 */
import { maxPlanTitleLength, type PlanStep, withPlanDetail } from "../../../shared/threads/plan-steps.ts";

const answeredStepLimit = 12;

/** The checklist or numbered list of an answer. One with fewer than two steps is no plan. */
export function planFromAnswer(answer: string): readonly PlanStep[] {
  const steps: { title: string; status: PlanStep["status"]; lines: string[] }[] = [];
  let isInCode = false;
  for (const line of answer.replace(/\r\n?/g, "\n").split("\n")) {
    const isFence = line.trim().startsWith("```");
    if (isFence) isInCode = !isInCode;
    if (isFence || isInCode) {
      steps.at(-1)?.lines.push(line);
      continue;
    }
    const box = /^[-*]\s+\[([ xX])\]\s+(\S.*)$/.exec(line);
    const number = /^\d+[.)]\s+(\S.*)$/.exec(line);
    if (box || number) {
      const title = withoutMarks(box?.[2] ?? number?.[1] ?? "");
      // A numbered title needs four characters, a checkbox title one: "1. Yes" is passed over,
      // while "- [ ] Yes" is a step.
      if (title.length < (box ? 1 : 4)) continue;
      const status = box && box[1] !== " " ? "done" : "pending";
      steps.push({ title: title.slice(0, maxPlanTitleLength), status, lines: [] });
      if (steps.length === answeredStepLimit) break;
    } else if (/^\s+\S/.test(line) || /^[-*]\s/.test(line)) {
      steps.at(-1)?.lines.push(line.replace(/^\s{1,2}/, ""));
    }
  }
  // A single numbered line is more likely a remark than a plan.
  if (steps.length < 2) return [];
  return steps.map(({ lines, ...step }) => ({ ...step, ...withPlanDetail(lines.join("\n")) }));
}

const withoutMarks = (text: string) =>
  text
    .replace(/\*\*(.+?)\*\*/g, "$1")
    .replace(/`([^`]+)`/g, "$1")
    .trim();
