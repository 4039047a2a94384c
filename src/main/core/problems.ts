import { Emitter } from "../../shared/emitter.ts";
import { type Problem, problemKey } from "../../shared/system/problems.ts";

/** The problems found since the start. Windows receive them with the settings. */
export class Problems {
  private readonly found = new Map<string, Problem>();
  private readonly changes = new Emitter();

  readonly onChange = this.changes.subscribe;

  list(): readonly Problem[] {
    return [...this.found.values()];
  }

  readonly report = (problem: Problem): void => {
    const key = problemKey(problem);
    if (this.found.has(key)) return;
    this.found.set(key, problem);
    this.changes.emit();
  };

  /** For problems that can pass: the latest one of a kind replaces the one before, and none ends it. */
  readonly replace = (kind: Problem["kind"], problem?: Problem): void => {
    const before = [...this.found].filter(([, { kind: known }]) => known === kind);
    if (before.length === 0 && !problem) return;
    for (const [key] of before) this.found.delete(key);
    if (problem) this.found.set(problemKey(problem), problem);
    this.changes.emit();
  };
}
