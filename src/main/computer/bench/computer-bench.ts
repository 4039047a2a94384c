/*
 * Runs one bench at a time and keeps its progress and summary for whoever asks. `current` is set
 * exactly while a run is under way: it turns a second `run` away, holds the controller that `stop`
 * aborts, and is cleared however the run ends. `rows` lives on after it, so the summary can still
 * be read.
 */
import { join } from "node:path";
import type {
  BenchSummary,
  ComputerBenchStatus,
  ComputerBenchSuite,
} from "../../../shared/system/computer-bench.ts";
import type { PreferenceStore } from "../../core/store/preferences.ts";
import { summarizeBench } from "./measure.ts";
import { type BenchHooks, runComputerBench } from "./run-bench.ts";
import { loadBenchSuite } from "./suite.ts";

export interface ComputerBenchOptions extends Pick<PreferenceStore, "prefs"> {
  readonly hooks: BenchHooks;
  readonly userData: string;
  readonly home: string;
}

/** Compares models on computer tasks, one bench at a time. The last results stay until the next has some. */
export class ComputerBench {
  private readonly options: ComputerBenchOptions;
  private current: { readonly stop: AbortController; done: number; total: number } | undefined;
  private rows: readonly BenchSummary[] = [];

  constructor(options: ComputerBenchOptions) {
    this.options = options;
  }

  async describeSuite(): Promise<ComputerBenchSuite> {
    const { suite, path } = await loadBenchSuite(this.options.userData);
    const models = suite.models.map(({ model, effort }) => (effort ? `${model} (${effort})` : model));
    return { path, tasks: suite.tasks.map(({ name }) => name), models, repeats: suite.repeats };
  }

  async run(): Promise<readonly BenchSummary[]> {
    if (this.current) throw new Error("busy");
    const { hooks, userData, home, prefs } = this.options;
    const current = { stop: new AbortController(), done: 0, total: 0 };
    // Set before the first `await`, so that a second call can't slip in while the suite is
    // loading.
    this.current = current;
    try {
      const { suite } = await loadBenchSuite(userData);
      // 2 models, 3 tasks, 2 repeats and 4 reviews make 2 * 3 * 2 + 4 = 16. Until the suite is
      // loaded, `status` reports 0.
      current.total = suite.models.length * suite.tasks.length * suite.repeats + suite.reviews.length;
      const testRoot = join(home, "Tavrino-Test");
      const runs = await runComputerBench(hooks, suite, {
        testRoot,
        projectPath: join(testRoot, "_gorevler"),
        dataDir: userData,
        defaultEffort: prefs().effort,
        signal: current.stop.signal,
        onProgress: (soFar) => {
          current.done = soFar.length;
          this.rows = summarizeBench(soFar);
        },
      });
      this.rows = summarizeBench(runs);
      return this.rows;
    } finally {
      this.current = undefined;
    }
  }

  status(): ComputerBenchStatus {
    const { done = 0, total = 0 } = this.current ?? {};
    return { running: this.current !== undefined, done, total, rows: this.rows };
  }

  /** Returns whether a bench was running. */
  stop(): boolean {
    // This only signals. The run still has to wind down, and until then `status` says running and
    // another `stop` returns true.
    this.current?.stop.abort();
    return this.current !== undefined;
  }
}
