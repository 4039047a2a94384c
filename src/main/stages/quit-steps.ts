/**
 * Quitting goes through these phases in order; the steps of one phase run side by side.
 * - "inputs": whatever could start or feed work, such as timers, terminals and the browser.
 * - "tasks": the running tasks and what they use.
 * - "system": the tray, keep-awake and helper processes, which are needed until the tasks have ended.
 * - "files": the last writes.
 */
const quitPhases = ["inputs", "tasks", "system", "files"] as const;

export type QuitPhase = (typeof quitPhases)[number];

export interface Stage {
  /** Starts the stage's steps for one phase. */
  dispose(phase: QuitPhase): readonly Promise<unknown>[];
}

/** How the services of one stage end. A step is added where its service is created. */
export class QuitSteps implements Stage {
  private readonly steps: { readonly phase: QuitPhase; readonly run: () => unknown }[] = [];

  add(phase: QuitPhase, run: () => unknown): void {
    this.steps.push({ phase, run });
  }

  readonly dispose = (phase: QuitPhase): readonly Promise<unknown>[] =>
    this.steps.filter((step) => step.phase === phase).map(async (step) => step.run());
}

/** A step that fails is reported and does not keep the others from running. */
export async function disposeStages(
  stages: readonly Stage[],
  report: (error: unknown) => void,
): Promise<void> {
  for (const phase of quitPhases) {
    const results = await Promise.allSettled(stages.flatMap((stage) => stage.dispose(phase)));
    for (const result of results) if (result.status === "rejected") report(result.reason);
  }
}
