import { commandsOfInput } from "../../../shared/threads/command-lines.ts";
import {
  browserActionTools,
  commandTools,
  computerTools,
  editTools,
  fetchTools,
  freeTools,
  readTools,
  searchTools,
  toolNames,
} from "../../../shared/threads/tool-names.ts";
import { isReadOnlyCommand } from "../../workspace/guard/commands/read-only.ts";
import { withDisk } from "../../workspace/guard/paths/disk.ts";
import { placeOf } from "../../workspace/guard/place.ts";

export interface Span {
  readonly from: number;
  readonly to: number;
}

/** A tool call that may have changed files. */
export interface LoggedCall extends Span {
  readonly toolName: string;
  readonly input: unknown;
}

const harmlessTools = new Set([
  ...[readTools, searchTools, fetchTools, freeTools, browserActionTools].flatMap((names) => [...names]),
  ...[toolNames.browserEvaluate, toolNames.proposePlan, toolNames.requestUserTakeover],
]);

/** What is known of a run's work. */
export interface Work {
  readonly calls: readonly LoggedCall[];
  /** When the application changed the folder for somebody else. Absent when the times of the calls are not known. */
  readonly others?: readonly Span[];
  /** When servers and watchers were at work that the agent had started. */
  readonly background?: readonly Span[] | undefined;
}

/** When the agent of a run could change files, and when the application did so for somebody else. */
export class WorkLog {
  private readonly calls: (LoggedCall & { to: number })[] = [];
  private readonly others: Span[] = [];
  private listReported?: () => readonly LoggedCall[];

  /** Returns the function to call when the call has ended. */
  begin(toolName: string, input: unknown): () => void {
    const call = { toolName, input, from: Date.now(), to: Number.POSITIVE_INFINITY };
    // The calls of a sub-agent are logged one by one.
    if (!harmlessTools.has(toolName) && toolName !== toolNames.spawnAgent) this.calls.push(call);
    return () => {
      // The programs that the agent has used may save only later.
      if (!computerTools.has(toolName)) call.to = Date.now();
    };
  }

  /** For a local agent, whose reports don't tell exactly when it works. */
  followReports(list: () => readonly LoggedCall[]): void {
    this.listReported = list;
  }

  addOthers(span: Span): void {
    this.others.push(span);
  }

  /** Call this when the agent has stopped. */
  close(): Work {
    const reported = this.listReported?.();
    if (reported) return { calls: [...reported, ...this.calls] };
    const now = Date.now();
    return {
      calls: this.calls.map((call) => ({ ...call, to: Math.min(call.to, now) })),
      others: this.others,
    };
  }
}

export const isEdit = ({ toolName }: LoggedCall): boolean => editTools.has(toolName);

/** Leaves out those that can only have read files, as far as their commands tell. */
export const callsThatChange = (calls: readonly LoggedCall[], cwd: string): Promise<readonly LoggedCall[]> =>
  withDisk(
    () => false,
    (disk) => {
      const place = placeOf(cwd, disk);
      return calls.filter(({ toolName, input }) => {
        if (!commandTools.has(toolName)) return !harmlessTools.has(toolName);
        return !commandsOfInput(input).every((command) => isReadOnlyCommand(command, place));
      });
    },
  );
