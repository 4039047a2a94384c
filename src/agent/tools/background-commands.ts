import type { ShellProcess } from "./shell-process.ts";

/** A session, as far as what its commands leave running depends on it. */
export interface SessionLife {
  /** Aborted when the session is closed. */
  readonly end: AbortSignal;
  /** Told of processes that are being ended, for whoever waits until nothing of an agent is left. */
  noteEnding(ending: Promise<void>): void;
}

/**
 * What goes on after its call: servers, watchers, daemons. It ends with the run that started it when that is
 * stopped, and else with the session.
 */
export class BackgroundCommands {
  private readonly followed = new Set<ShellProcess>();
  private readonly session: SessionLife | undefined;

  constructor(session: SessionLife | undefined) {
    this.session = session;
  }

  keep(command: ShellProcess, runSignal: AbortSignal): void {
    const end = () => {
      this.followed.delete(command);
      const ending = command.end();
      this.session?.noteEnding(ending);
    };
    for (const signal of [runSignal, this.session?.end]) {
      signal?.addEventListener("abort", end, { once: true });
      if (signal?.aborted) end();
    }
  }

  follow(command: ShellProcess): void {
    this.followed.add(command);
  }

  /** What the followed commands wrote since the last look, and which of them have ended. */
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
