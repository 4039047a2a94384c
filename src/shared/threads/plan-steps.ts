import { isRecord } from "../is-record.ts";

/** One line of a thread's live checklist. */
export interface PlanStep {
  readonly title: string;
  readonly status: "pending" | "in_progress" | "done";
  /** Markdown. */
  readonly detail?: string;
}

export const maxPlanSteps = 24;
export const maxPlanTitleLength = 240;
const maxDetailLength = 4_000;

/** A plan as the person has edited it. */
export function normalizePlanSteps(steps: unknown): readonly PlanStep[] {
  return (Array.isArray(steps) ? steps : [])
    .filter(isRecord)
    .map(({ title, status, detail }) => ({
      title: typeof title === "string" ? title.trim().replace(/\s+/g, " ").slice(0, maxPlanTitleLength) : "",
      status: readStatus(status),
      ...withPlanDetail(detail),
    }))
    .filter(({ title }) => title !== "")
    .slice(0, maxPlanSteps);
}

const readStatus = (status: unknown): PlanStep["status"] =>
  status === "done" || status === "in_progress" ? status : "pending";

/** The field of a step, or none for a detail that says nothing. */
export function withPlanDetail(detail: unknown): { readonly detail?: string } {
  if (typeof detail !== "string") return {};
  const text = detail
    .replace(/\r\n?/g, "\n")
    .trimEnd()
    .replace(/^(\s*\n)+/, "");
  return text === "" ? {} : { detail: text.slice(0, maxDetailLength) };
}
