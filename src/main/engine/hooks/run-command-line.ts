import { ShellProcess } from "../../../agent/tools/shell-process.ts";
import { requireAnswer } from "../../../shared/node/ask-folder.ts";

export interface CommandLineOptions {
  readonly cwd: string;
  readonly timeoutSec: number;
  /** Ends the command and everything that it has started. */
  readonly signal: AbortSignal;
  /** Besides the application's own. */
  readonly env?: Readonly<Record<string, string>>;
  /** How many characters of the output are kept, at its beginning and at its end. */
  readonly keep: { readonly head: number; readonly tail: number };
}

export interface CommandLineRun {
  /** It ended by itself, with exit code 0. */
  readonly ok: boolean;
  readonly timedOut: boolean;
  /** Null when it could not start or was ended. */
  readonly exitCode: number | null;
  /** Standard output and standard error. */
  readonly output: string;
  readonly durationMs: number;
}

/** Runs one of the person's commands in their shell. Never rejects: failures are returned. */
export async function runCommandLine(
  commandLine: string,
  { cwd, timeoutSec, signal, env, keep }: CommandLineOptions,
): Promise<CommandLineRun> {
  const startedAt = performance.now();
  const output = new KeptText(keep);
  const outcome = (fields: Pick<CommandLineRun, "timedOut" | "exitCode">, note = ""): CommandLineRun => ({
    ...fields,
    ok: fields.exitCode === 0 && !fields.timedOut,
    output: withoutTerminalCodes([output.text(), note].filter(Boolean).join("\n")).trim(),
    durationMs: Math.round(performance.now() - startedAt),
  });
  const limit = AbortSignal.timeout(timeoutSec * 1000);
  const end = AbortSignal.any([signal, limit]);
  try {
    await requireAnswer(cwd);
    if (end.aborted) return outcome({ timedOut: !signal.aborted, exitCode: null });
    const shell = new ShellProcess(commandLine, {
      cwd,
      platform: process.platform,
      env: { ...process.env, ...env },
      onOutput: (chunk) => output.add(chunk),
    });
    const ended = new Promise<void>((resolve) => {
      end.addEventListener("abort", () => resolve(shell.end()), { once: true });
    });
    const exitCode = await shell.exitCode;
    // What the command left running may still write.
    await Promise.race([shell.closed, ended]);
    return outcome({ timedOut: limit.aborted && !signal.aborted, exitCode: end.aborted ? null : exitCode });
  } catch (error) {
    return outcome({ timedOut: false, exitCode: null }, (error as Error).message);
  }
}

/** Some programs write colours and links for a terminal even where there is none. */
const withoutTerminalCodes = (text: string): string =>
  // biome-ignore lint/suspicious/noControlCharactersInRegex: terminal codes consist of them
  text.replace(/\x1b(?:\][^\x07\x1b]*(?:\x07|\x1b\\)|\[[\x30-\x3f]*[\x20-\x2f]*[\x40-\x7e])/g, "");

/** Keeps the beginning and the end of a text of any length. */
class KeptText {
  private readonly keep: CommandLineOptions["keep"];
  private readonly decoder = new TextDecoder();
  private head = "";
  private tail = "";

  constructor(keep: CommandLineOptions["keep"]) {
    this.keep = keep;
  }

  add(chunk: Buffer): void {
    const text = this.decoder.decode(chunk, { stream: true });
    const free = this.keep.head - this.head.length;
    this.head += text.slice(0, free);
    this.tail += text.slice(free);
    if (this.tail.length > 2 * this.keep.tail) this.tail = this.lastOfTail();
  }

  text(): string {
    const tail = this.lastOfTail();
    return tail === "" ? this.head : `${this.head}\n${tail}`;
  }

  private lastOfTail(): string {
    return this.tail.slice(this.tail.length - Math.min(this.tail.length, this.keep.tail));
  }
}
