import type { AgentMode } from "../../../shared/settings/preferences.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { syncThreadStats } from "../../../shared/threads/thread-statistics.ts";
import type { Broadcast } from "../../core/broadcast.ts";
import { describeDiskError } from "../../core/describe-disk-error.ts";
import type { ThreadFiles } from "../../core/store/thread-files.ts";
import { LiveThread } from "../live-thread.ts";
import { closeRun } from "./close-run.ts";

const pushAfterMs = 50;
const saveAfterMs = 1_000;

/**
 * All threads. The ones in use are kept in memory, where they are changed; from there the changes go to
 * the windows and to the disk.
 */
export class ThreadRecords {
  private readonly threads = new Map<string, LiveThread>();
  private readonly loading = new Map<string, Promise<LiveThread | undefined>>();
  private readonly leaving = new Set<string>();
  private readonly sessions = new Map<string, LiveThread>();
  private readonly unpushed = new Set<LiveThread>();
  private readonly unsaved = new Set<LiveThread>();
  private readonly saving = new Set<Promise<void>>();
  /** Threads that have a file, perhaps with an earlier state. */
  private readonly stored = new WeakSet<LiveThread>();
  /** Threads whose latest write failed, and which show a notice about it. */
  private readonly failing = new WeakSet<LiveThread>();
  private pushTimer?: NodeJS.Timeout;
  private saveTimer?: NodeJS.Timeout;

  private readonly files: ThreadFiles;
  private readonly emit: Broadcast;

  constructor(files: ThreadFiles, emit: Broadcast) {
    this.files = files;
    this.emit = emit;
  }

  /** The threads in memory. */
  get live(): Iterable<LiveThread> {
    return this.threads.values();
  }

  running(): readonly ThreadSummary[] {
    return [...this.live].filter(({ run }) => run).map(({ summary }) => summary);
  }

  find(id: string): LiveThread | undefined {
    return this.threads.get(id);
  }

  /** Loads a thread into memory. `mode` applies only if it isn't loaded yet. */
  async load(id: string, mode: AgentMode): Promise<LiveThread> {
    const thread = await this.loadIfThere(id, mode);
    if (!thread) throw new Error(translate("core.engine.errors.threadNotFound"));
    return thread;
  }

  /** Two callers at once get the same thread. */
  loadIfThere(id: string, mode: AgentMode): Promise<LiveThread | undefined> {
    if (this.leaving.has(id)) return Promise.resolve(undefined);
    const known = this.threads.get(id);
    if (known) return Promise.resolve(known);
    const loading = this.loading.get(id) ?? this.read(id, mode).finally(() => this.loading.delete(id));
    this.loading.set(id, loading);
    return loading;
  }

  private async read(id: string, mode: AgentMode): Promise<LiveThread | undefined> {
    const stored = await this.readStored(id);
    if (!stored) return undefined;
    const thread = this.add(stored, mode);
    this.stored.add(thread);
    return thread;
  }

  /** A new thread goes to the disk with its first change. */
  add(state: ThreadState, mode: AgentMode): LiveThread {
    const thread = new LiveThread(state, mode, (changed) => this.recordChange(changed));
    this.threads.set(thread.id, thread);
    return thread;
  }

  /** Meanwhile the thread can't be loaded, so that a message which is sent just now starts no agent in it. */
  async whileDeleting(id: string, work: () => Promise<void>): Promise<void> {
    this.leaving.add(id);
    await work().finally(() => this.leaving.delete(id));
  }

  /**
   * Completes the thread's file before that goes to the trash. A thread that was deleted before its first write
   * gets none.
   */
  async finishFile(thread: LiveThread): Promise<void> {
    const isChanged = this.unpushed.has(thread) || this.unsaved.has(thread);
    // With a full disk a thread can still be deleted.
    if (isChanged && this.stored.has(thread)) await this.save(thread).catch(() => {});
    await Promise.allSettled(this.saving);
  }

  /** Forgets a thread, including its pending pushes and writes. */
  remove(thread: LiveThread): void {
    this.threads.delete(thread.id);
    this.unpushed.delete(thread);
    this.unsaved.delete(thread);
    for (const [sessionId, owner] of this.sessions) if (owner === thread) this.sessions.delete(sessionId);
  }

  async get(id: string): Promise<ThreadState | undefined> {
    return this.threads.get(id)?.state ?? (await this.readStored(id));
  }

  private async readStored(id: string): Promise<ThreadState | undefined> {
    const stored = await this.files.loadThread(id);
    return stored && afterRestart(stored);
  }

  /** The latest first. */
  async list(): Promise<readonly ThreadSummary[]> {
    const summaries = new Map((await this.files.listThreads()).map((summary) => [summary.id, summary]));
    for (const thread of this.live) summaries.set(thread.id, thread.summary);
    return [...summaries.values()].sort((one, other) => other.updatedAt - one.updatedAt);
  }

  async pushList(): Promise<void> {
    this.emit({ type: "threads", threads: await this.list() });
  }

  /** Binds a session to its thread, replacing the thread's former one. */
  bindSession(sessionId: string, thread: LiveThread): void {
    this.releaseSession(thread);
    this.sessions.set(sessionId, thread);
  }

  releaseSession(thread: LiveThread): void {
    for (const [sessionId, owner] of this.sessions) if (owner === thread) this.sessions.delete(sessionId);
  }

  forSession(sessionId: string): LiveThread | undefined {
    return this.sessions.get(sessionId);
  }

  /** For changes to the list, such as a new title: pushes at once, and resolves when it is on disk. */
  async saveNow(thread: LiveThread): Promise<void> {
    this.push(thread);
    await this.save(thread);
  }

  private recordChange(thread: LiveThread): void {
    // A run may still be ending in a thread that was deleted.
    if (this.threads.get(thread.id) !== thread) return;
    this.unpushed.add(thread);
    this.pushTimer ??= setTimeout(() => this.pushChanges(), pushAfterMs);
  }

  private pushChanges(): void {
    clearTimeout(this.pushTimer);
    this.pushTimer = undefined;
    for (const thread of this.unpushed) {
      this.push(thread);
      this.unsaved.add(thread);
    }
    if (this.unsaved.size > 0) this.saveLater();
  }

  private push(thread: LiveThread): void {
    this.unpushed.delete(thread);
    const { state } = thread;
    thread.replace({ ...state, summary: { ...state.summary, stats: syncThreadStats(state) } });
    this.emit({ type: "thread", state: thread.state });
  }

  private saveLater(): void {
    this.saveTimer ??= setTimeout(() => void this.saveChanges(), saveAfterMs);
    this.saveTimer.unref();
  }

  private async saveChanges(): Promise<void> {
    clearTimeout(this.saveTimer);
    this.saveTimer = undefined;
    // A failure has been reported by `save`.
    await Promise.allSettled([...this.unsaved].map((thread) => this.save(thread)));
  }

  /** What could not be written stays marked, and is tried again until it is on the disk. */
  private async save(thread: LiveThread): Promise<void> {
    this.unsaved.delete(thread);
    const saving = this.files.saveThread(thread.state);
    this.saving.add(saving);
    try {
      await saving;
      this.stored.add(thread);
      if (this.failing.delete(thread)) thread.addNotice(translate("core.engine.notices.savedAgain"), "info");
    } catch (error) {
      if (this.threads.get(thread.id) === thread) this.recordFailedSave(thread, error);
      throw error;
    } finally {
      this.saving.delete(saving);
    }
  }

  private recordFailedSave(thread: LiveThread, error: unknown): void {
    this.unsaved.add(thread);
    this.saveLater();
    if (this.failing.has(thread)) return;
    this.failing.add(thread);
    console.error(`Thread ${thread.id} could not be saved`, error);
    thread.addNotice(translate("core.engine.notices.notSaved", { error: describeDiskError(error) }), "warn");
  }

  /** Whether changes are still waiting for the disk, as after a `flush` that failed. */
  get hasUnsaved(): boolean {
    return this.unsaved.size > 0;
  }

  /** Writes all pending changes, as far as the disk allows. */
  async flush(): Promise<void> {
    this.pushChanges();
    await this.saveChanges();
    // What others are saving counts too: nobody else waits for it when the application quits.
    await Promise.allSettled(this.saving);
  }
}

/** Closes what was running at the application's last exit, even a crash: nothing resumes by itself. */
function afterRestart(stored: ThreadState): ThreadState {
  const { queue = [], items, startedAt, finishedAt, summary } = stored;
  const lastMessage = items.findLast((item) => item.kind === "user" && !item.steered);
  const wasCutOff = startedAt !== undefined && finishedAt === undefined;
  // Files of earlier versions hold open steps in tasks that have ended, or no times at all.
  const closed = closeRun(stored, wasCutOff ? lastMessage?.id : undefined, summary.updatedAt);
  const state = wasCutOff
    ? { ...stored, ...closed, items: [...closed.items, closingNotice(lastMessage?.id)] }
    : { ...stored, ...closed, finishedAt };
  return {
    ...state,
    ...(queue.length > 0 && {
      queue: queue.map((message) => ({ ...message, isBeingEdited: undefined })),
      queuePaused: true,
    }),
    ...(state.subagents && {
      subagents: state.subagents.map((agent) => ({ ...agent, currentSession: false })),
    }),
  };
}

/** Each window that reads the task before it goes on gets the same item. */
const closingNotice = (messageId = ""): ThreadItem => ({
  kind: "notice",
  id: `${messageId}-closed`,
  text: translate("core.engine.notices.appClosed"),
  tone: "info",
});
