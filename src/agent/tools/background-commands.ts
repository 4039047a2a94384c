import type { ShellProcess } from "./shell-process.ts";

/** The lifetime of a session, for processes that its commands leave running. */
export interface SessionLife {
  /** Aborted when the session is closed. */
  readonly end: AbortSignal;
  /** Reports processes that are being ended, so that closing the session can wait for them. */
  reportEnding(ending: Promise<void>): void;
  /** Reports a process that goes on, with its end as far as that can be noticed. */
  reportRunning?(end: Promise<void> | undefined): void;
}

/**
 * Processes that outlive their call: servers, watchers, daemons. They end when the run that started them is
 * stopped, or else with the session.
 */
export class BackgroundCommands {
  private readonly followed = new Set<ShellProcess>();
  private readonly session: SessionLife | undefined;

  constructor(session: SessionLife | undefined) {
    this.session = session;
  }

  keep(command: ShellProcess, runSignal: AbortSignal): void {
    this.session?.reportRunning?.(command.isWriting ? command.closed : undefined);
    const end = () => {
      this.followed.delete(command);
      const ending = command.end();
      this.session?.reportEnding(ending);
    };
    for (const signal of [runSignal, this.session?.end]) {
      signal?.addEventListener("abort", end, { once: true });
      if (signal?.aborted) end();
    }
  }

  follow(command: ShellProcess): void {
    this.followed.add(command);
  }

  /** Returns what the background commands wrote since the last call, and which of them have ended. */
  async news(): Promise<string> {
    const news: string[] = [];
    for (const command of this.followed) {
      const isAlive = command.isWriting || (await command.isAlive());
      if (!isAlive) this.followed.delete(command);
      if (isAlive && command.output.isEmpty) continue;
      const output = command.output.take();
      const state = isAlive ? "has written:" : output ? "has ended, after it wrote:" : "has ended.";
      news.push(`[In the background, ${command.commandLine} ${state}]\n${output}`.trimEnd());
    }
    return news.join("\n\n");
  }
}
