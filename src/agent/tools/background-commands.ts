import type { ShellProcess } from "./shell-process.ts";

/**
 * What goes on after its call: servers, watchers, daemons. It ends with the run that started it when that is
 * stopped, and else with the session.
 */
export class BackgroundCommands {
  private readonly followed = new Set<ShellProcess>();
  private readonly sessionEnd: AbortSignal | undefined;

  constructor(sessionEnd: AbortSignal | undefined) {
    this.sessionEnd = sessionEnd;
  }

  keep(command: ShellProcess, runSignal: AbortSignal): void {
    const end = () => {
      this.followed.delete(command);
      return command.end();
    };
    for (const signal of [runSignal, this.sessionEnd]) {
      signal?.addEventListener("abort", end, { once: true });
      if (signal?.aborted) void end();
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
