import { CommandLostError } from "../../../agent/tools/command-output.ts";
import type { ToolExecutors } from "../../../agent/tools/tool-executors.ts";
import { errorMessage } from "../../../shared/errors.ts";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { commandTools, editTools, readTools, searchTools } from "../../../shared/threads/tool-names.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import type { Surroundings } from "../../workspace/guard/permission.ts";
import type { Attachment } from "../../workspace/ssh/add-attachment.ts";
import { SshConnectionError } from "../../workspace/ssh/ssh-failure.ts";
import type { SshRemote } from "../../workspace/ssh/ssh-remote.ts";
import type { LiveThread } from "../live-thread.ts";
import type { ThreadRecords } from "../threads/thread-records.ts";

export interface RemoteThreadsOptions {
  readonly settings: Pick<SettingsStore, "sshConnection" | "prefs">;
  readonly threads: ThreadRecords;
  readonly ssh: Pick<SshRemote, "executors" | "test" | "addAttachment" | "surroundings">;
}

/** A thread's server can't be looked at, so that no call that works there can be judged or made. */
export class ServerOutOfSight extends Error {}

/** Threads whose project is a folder on a server. */
export class RemoteThreads {
  private readonly options: RemoteThreadsOptions;

  constructor(options: RemoteThreadsOptions) {
    this.options = options;
  }

  /** The executors for a thread's remote project; undefined for a local one. */
  executorsFor(thread: LiveThread): ToolExecutors | undefined {
    const { remote } = thread.summary;
    if (!remote) return undefined;
    // The connection can be changed or removed at any time.
    const executors = () => this.options.ssh.executors(this.connectionOf(thread), remote.path);
    executors();
    const watched = <Args extends readonly unknown[]>(
      choose: (from: ToolExecutors) => (...args: Args) => Promise<string>,
    ) => {
      return async (...args: Args) => this.watch(thread, () => choose(executors())(...args));
    };
    return {
      bash: watched((from) => from.bash),
      readFile: watched((from) => from.readFile),
      search: watched((from) => from.search),
      editor: watched((from) => from.editor),
      applyPatch: watched((from) => from.applyPatch),
    };
  }

  /** Where a call of the thread's agent works, if that is a server. */
  async surroundingsOf(thread: LiveThread, toolName: string): Promise<Surroundings> {
    if (!thread.summary.remote || !projectTools.some((names) => names.has(toolName))) return {};
    const look = async <Result>(work: () => Promise<Result>) => {
      try {
        return await work();
      } catch (error) {
        throw new ServerOutOfSight(errorMessage(error), { cause: error });
      }
    };
    // These may be known from before, which doesn't show that the server can be reached now.
    const { home, readDisk } = await look(() =>
      noticingLoss(thread, () => this.options.ssh.surroundings(this.connectionOf(thread))),
    );
    return { home, readDisk: (questions) => look(() => this.watch(thread, () => readDisk(questions))) };
  }

  /** Uploads a local file to the thread's server. Returns its path as the agent sees it. */
  addAttachment(thread: LiveThread, file: Attachment): Promise<string> {
    const connection = this.connectionOf(thread);
    const { cwd } = thread.summary;
    return this.watch(thread, () =>
      this.options.ssh.addAttachment(connection, cwd, file, thread.run?.signal),
    );
  }

  /** Checks a lost connection again. Rejects with the reason if it is still lost. */
  async reconnect(threadId: string): Promise<void> {
    const { threads, settings, ssh } = this.options;
    const thread = await threads.load(threadId, settings.prefs().mode);
    const result = await ssh.test(this.connectionOf(thread));
    if (!result.ok) throw new Error(result.message);
    if (recordConnectionRestored(thread)) await threads.saveNow(thread);
    await threads.pushList();
  }

  private connectionOf({ summary }: LiveThread): SshConnection {
    if (!summary.remote) throw new Error(translate("core.ssh.errors.notRemote"));
    const connection = this.options.settings.sshConnection(summary.remote.connectionId);
    if (!connection) throw new Error(translate("core.ssh.errors.connectionGone"));
    return connection;
  }

  /** The outcome of the agent's tools shows whether the server can be reached. */
  private async watch<Result>(thread: LiveThread, work: () => Promise<Result>): Promise<Result> {
    const answer = await noticingLoss(thread, work);
    recordConnectionRestored(thread);
    return answer;
  }
}

async function noticingLoss<Result>(thread: LiveThread, work: () => Promise<Result>): Promise<Result> {
  try {
    return await work();
  } catch (error) {
    const reason = error instanceof CommandLostError ? error.cause : error;
    if (reason instanceof SshConnectionError) recordConnectionLost(thread, reason.message);
    throw error;
  }
}

/** The tools that work on the server. All others work here. */
const projectTools = [commandTools, readTools, searchTools, editTools];

function recordConnectionLost(thread: LiveThread, reason: string): void {
  const { remote } = thread.summary;
  if (!remote || remote.lostAt !== undefined) return;
  thread.change({ summary: { remote: { ...remote, lostAt: Date.now() } } });
  thread.addNotice(reason, "warn");
}

/** Returns whether the connection counted as lost. */
function recordConnectionRestored(thread: LiveThread): boolean {
  const { remote } = thread.summary;
  if (remote?.lostAt === undefined) return false;
  const { lostAt, ...place } = remote;
  thread.change({ summary: { remote: place } });
  return true;
}
