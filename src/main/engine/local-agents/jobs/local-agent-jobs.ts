/*
 * Carries out sign-ins and installs and reports their course as records. A job is registered
 * before its work begins, and `finish` turns its result, error or abort into one final record.
 * Sign-ins and install scripts run in a terminal, whose output supplies the address and the code
 * prompt; Codex is downloaded instead. Cancel and a command's time limit both abort the job's
 * controller, and `isCancelled` tells them apart. What a command claims is not enough: the agent's
 * status is read again before a job counts as succeeded.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { untilAborted } from "../../../../agent/until-aborted.ts";
import { agentInstallCommand, localAgentCatalog } from "../../../../shared/system/local-agent-catalog.ts";
import type { LocalAgentId, LocalAgentJob } from "../../../../shared/system/local-agents.ts";
import type { AgentPrograms } from "../discovery/agent-programs.ts";
import type { AgentStatuses } from "../discovery/agent-statuses.ts";
import { runInTerminal, type TerminalCommand } from "./run-in-terminal.ts";
import { codePromptShown, findSignInUrl, outputTail } from "./terminal-output.ts";

export interface LocalAgentJobsOptions {
  readonly programs: AgentPrograms;
  readonly statuses: Pick<AgentStatuses, "refresh">;
  readonly home: string;
  readonly emit: (job: LocalAgentJob) => void;
  readonly timeoutsMs?: Readonly<Record<LocalAgentJob["kind"], number>>;
}

interface RunningJob {
  record: LocalAgentJob;
  readonly controller: AbortController;
  /** The end of what the command has written. */
  output: string;
  /** The same, but only since the last code was typed: the prompt before it has been answered. */
  unanswered: string;
  /**
   * Set only while the command's terminal runs; without it no code is accepted.
   */
  type?: (text: string) => void;
  isCancelled: boolean;
}

const defaultTimeoutsMs = { login: 5 * 60_000, install: 10 * 60_000 };
const keptOutputLength = 16_000;
const longestCode = 4_096;

/** Signs agents in and installs them, one job for each agent at a time. */
export class LocalAgentJobs {
  private readonly options: LocalAgentJobsOptions;
  private readonly running = new Map<LocalAgentId, RunningJob>();
  /**
   * Kept apart from `running`, because a job leaves that map before its promise settles, and
   * dispose has to wait for the promise.
   */
  private readonly endings = new Set<Promise<LocalAgentJob>>();

  constructor(options: LocalAgentJobsOptions) {
    this.options = options;
  }

  current(): readonly LocalAgentJob[] {
    return [...this.running.values()].map(({ record }) => record);
  }

  /** Returns the job as it ended; while the agent has a job already, that one's record at once. */
  login(agent: LocalAgentId): Promise<LocalAgentJob> {
    const { programs, statuses, home } = this.options;
    return this.start(agent, "login", async (job) => {
      const args = localAgentCatalog[agent].loginArgs;
      // The search is a fresh one, since a cached answer may predate an install. It gets no
      // signal, so untilAborted ties the wait to the job's.
      const program = args && (await untilAborted(job.controller.signal, programs.find(agent, true)));
      if (!args || !program) return false;
      const hasSucceeded = await this.runCommand(job, { file: program.path, args, cwd: home });
      // Without this, an aborted job would go on to the status check and could still end as
      // succeeded.
      job.controller.signal.throwIfAborted();
      // The refresh comes first, so the status is renewed even after a failed command. Both must
      // hold: exit code 0 with an agent that is still signed out is a failure.
      return (await statuses.refresh(agent)).state === "ready" && hasSucceeded;
    });
  }

  install(agent: LocalAgentId): Promise<LocalAgentJob> {
    return this.start(agent, "install", async (job) => {
      const hasSucceeded = await (agent === "codex" ? this.download(job) : this.runInstaller(job));
      job.controller.signal.throwIfAborted();
      // Being there is enough here, because a newly installed agent is usually still signed out.
      return (await this.options.statuses.refresh(agent)).state !== "missing" && hasSucceeded;
    });
  }

  /** Returns whether the code was typed into a running sign-in. */
  sendCode(agent: LocalAgentId, code: string): boolean {
    const job = this.running.get(agent);
    const line = code.replace(/[\r\n]/g, "").trim();
    if (job?.record.kind !== "login" || !job.type || !line || line.length > longestCode) return false;
    // A carriage return is what the Enter key sends. Line breaks within the code were removed
    // above, as they would submit its first part alone.
    job.type(`${line}\r`);
    // Otherwise the next output would find the old prompt again and ask for another code.
    job.unanswered = "";
    this.update(job, { needsCode: false });
    return true;
  }

  cancel(agent: LocalAgentId): boolean {
    const job = this.running.get(agent);
    if (!job) return false;
    // Tells `finish` that a person caused the abort and not the time limit. The job stays
    // registered until its work has really stopped.
    job.isCancelled = true;
    job.controller.abort();
    return true;
  }

  async dispose(): Promise<void> {
    for (const agent of this.running.keys()) this.cancel(agent);
    // Waits for the cleanup too, such as the removal of an installer's folder. Failed work ends as
    // a record and not as a rejection, so one job can't cut the wait for the others short.
    await Promise.all(this.endings);
  }

  private async start(
    agent: LocalAgentId,
    kind: LocalAgentJob["kind"],
    work: (job: RunningJob) => Promise<boolean>,
  ): Promise<LocalAgentJob> {
    const other = this.running.get(agent);
    // Nothing is awaited between this look-up and the entry in `running`, so two calls in a row
    // can't both start a job.
    if (other) return other.record;
    const record: LocalAgentJob = { agent, kind, phase: "running" };
    const job = { record, controller: new AbortController(), output: "", unanswered: "", isCancelled: false };
    this.running.set(agent, job);
    const ending = this.finish(job, work(job));
    this.endings.add(ending);
    return ending.finally(() => this.endings.delete(ending));
  }

  private async finish(job: RunningJob, work: Promise<boolean>): Promise<LocalAgentJob> {
    const { agent, kind } = job.record;
    const { signal } = job.controller;
    const hasSucceeded = await work.catch((error: unknown) => {
      // After an abort an error is expected and not worth logging.
      if (!signal.aborted) console.error(`The ${kind} of ${agent} failed:`, error);
      return false;
    });
    const stopped = job.isCancelled ? "cancelled" : "timeout";
    // Success comes first: an abort that arrives after the last check of the signal doesn't undo
    // finished work.
    const phase = hasSucceeded ? "succeeded" : signal.aborted ? stopped : "failed";
    const detail = phase === "failed" && outputTail(job.output);
    // Built anew, so that the address, the code prompt and the progress don't outlive the job.
    const record: LocalAgentJob = { agent, kind, phase, ...(detail && { detail }) };
    // Comes before the emit, so that a listener finds the agent free for another job.
    this.running.delete(agent);
    this.options.emit(record);
    return record;
  }

  private async download(job: RunningJob): Promise<boolean> {
    this.update(job, { progress: 0 });
    await this.options.programs.downloadCodex(job.controller.signal, (fraction) => {
      const progress = Math.floor(fraction * 100);
      // Only whole percents are reported: 0.426 and 0.429 both give 42, so the second emits
      // nothing.
      if (progress !== job.record.progress) this.update(job, { progress });
    });
    // A failed download rejects, so reaching this line means success.
    return true;
  }

  private async runInstaller(job: RunningJob): Promise<boolean> {
    const { agent } = job.record;
    const { search } = this.options.programs;
    // Only Gemini's install needs npm, so the others skip the search.
    const npm =
      agent === "gemini" ? await untilAborted(job.controller.signal, search.find("npm", true)) : null;
    const command = agentInstallCommand(agent, search.platform, npm);
    if (!command) return false;
    // Nobody else can replace an install script in here between its download and its run.
    const cwd = await mkdtemp(join(tmpdir(), "tavrino-install-"));
    try {
      return await this.runCommand(job, { file: command.file, args: command.args, cwd });
    } finally {
      await rm(cwd, { recursive: true, force: true });
    }
  }

  private async runCommand(job: RunningJob, command: Pick<TerminalCommand, "file" | "args" | "cwd">) {
    const { programs, timeoutsMs = defaultTimeoutsMs } = this.options;
    // The limit covers the command alone, not the search for the program before it. The timer
    // doesn't keep the process alive.
    const timer = setTimeout(() => job.controller.abort(), timeoutsMs[job.record.kind]).unref();
    try {
      return await runInTerminal({
        ...command,
        env: programs.search.environmentFor(command.file),
        signal: job.controller.signal,
        onStart: (type) => {
          job.type = type;
          // Changes no field but still emits, which makes a job with a command known as running
          // before it prints anything.
          this.update(job, {});
        },
        onOutput: (chunk) => this.takeOutput(job, chunk),
      });
    } finally {
      clearTimeout(timer);
      // From here on sendCode refuses, although the job still has its status check ahead.
      job.type = undefined;
    }
  }

  private takeOutput(job: RunningJob, chunk: string): void {
    job.output = (job.output + chunk).slice(-keptOutputLength);
    const { record } = job;
    if (record.kind !== "login") return;
    job.unanswered = (job.unanswered + chunk).slice(-keptOutputLength);
    // The first address found stays, even once its text has dropped out of the kept output.
    const url = record.url ?? findSignInUrl(job.output);
    const needsCode = codePromptShown(job.unanswered);
    // `needsCode` is undefined at first, which has to equal false here, or the first output would
    // emit a record without news.
    if (url !== record.url || needsCode !== Boolean(record.needsCode)) this.update(job, { url, needsCode });
  }

  private update(job: RunningJob, fields: Partial<LocalAgentJob>): void {
    // Replaces the record instead of changing it, so those already handed out keep their values.
    job.record = { ...job.record, ...fields };
    this.options.emit(job.record);
  }
}
