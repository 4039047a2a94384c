/** One line of a thread's live checklist. */
export interface PlanStep {
  readonly title: string;
  readonly status: "pending" | "in_progress" | "done";
  /** Markdown. */
  readonly detail?: string;
}
