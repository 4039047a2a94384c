/*
 * Runs command lines one after another in shells of their own and answers with their output. For
 * each line a ShellProcess is started and followed until it exits, reaches its time limit or, for
 * a server, has started up. What still runs after that is handed to the tool's BackgroundCommands,
 * and its later output is added to the results of later calls. The first exit code other than 0
 * ends the call with an error that holds the outputs so far.
 */
import { setImmediate, setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import { isRecord } from "../../shared/is-record.ts";
import { requireAnswer } from "../../shared/node/ask-folder.ts";
import { shellCommandSpec } from "../../shared/system/shell-commands.ts";
import { commandsOfInput } from "../../shared/threads/command-lines.ts";
import { toolNames } from "../../shared/threads/tool-names.ts";
import type { AgentTool } from "../tool.ts";
import { BackgroundCommands, type SessionLife } from "./background-commands.ts";
import { CommandExitError, joinCommandOutputs } from "./command-output.ts";
import { defineTool } from "./define-tool.ts";
import { type ShellOptions, ShellProcess } from "./shell-process.ts";

const defaultTimeoutSeconds = 120;
/** The exit code that the program "timeout" uses. */
const timeoutExitCode = 124;
/** After its first output a server counts as started once it is quiet for this long. */
const quietMs = 1_000;
/**
 * Counts from the start of the wait and covers both the first output and the quiet time after it.
 */
const maxStartMs = 5_000;
/** How long output may still arrive after the shell has ended. */
const drainMs = 200;

const input = z.object({
  commands: z.array(z.string()).min(1).describe("Command lines, run one after another."),
  timeout_seconds: z
    .number()
    .min(1)
    .max(7_200)
    .default(defaultTimeoutSeconds)
    .describe("How long each command may take. Raise it for long builds and tests."),
  background: z
    .boolean()
    .default(false)
    .describe("For servers and watchers: answer once they have started, and leave them running."),
});

export function runCommandsTool(options: ShellOptions, session?: SessionLife): AgentTool {
  const { cwd, platform, env } = options;
  // Made once for the tool and not for each call, so that a later call can report on a server that
  // an earlier one started.
  const background = new BackgroundCommands(session);
  const shell = shellCommandSpec("", platform, env).bin;
  return defineTool({
    name: toolNames.runCommands,
    description:
      `Runs command lines in ${cwd} on ${systemNames[platform] ?? platform} with ${shell}, one after another; ` +
      "the first that fails ends the call. Each has a shell of its own, so a changed folder or variable does not " +
      "last. Nobody can answer questions: pass options such as --yes. Of a long output you get the beginning and " +
      "the end. The other tools are better for reading, searching and editing files.",
    input,
    normalize: (given) => ({ ...(isRecord(given) ? given : {}), commands: commandsOfInput(given) }),
    async execute({ commands, timeout_seconds: seconds, background: isServer }, { signal }) {
      const answers: string[] = [];
      for (const commandLine of commands) {
        await requireAnswer(cwd);
        // The run may have been stopped during the wait above; without this check a new process
        // would still be started.
        signal.throwIfAborted();
        const command = new ShellProcess(commandLine, options);
        const { code, output } = await run(command, seconds * 1_000, isServer, signal, background);
        answers.push(commands.length > 1 ? `$ ${commandLine}\n${output}`.trimEnd() : output);
        // A time limit comes back as code 124 and so fails here too, while a server that has
        // started counts as 0 and lets the next command run.
        if (code !== 0) throw new CommandExitError(code, await withNews(answers, background));
      }
      return (await withNews(answers, background)) || "(no output)";
    },
  });
}

const systemNames: Readonly<Record<string, string>> = { linux: "Linux", darwin: "macOS", win32: "Windows" };

/**
 * News from the background goes last, after the outputs of the call's own commands, whether the
 * call succeeds or fails.
 */
const withNews = async (answers: readonly string[], background: BackgroundCommands) =>
  joinCommandOutputs([...answers, await background.news()]);

interface CommandEnd {
  readonly code: number;
  readonly output: string;
}

/**
 * Follows one command to its end or into the background. Exit codes are returned and not thrown,
 * so that execute can put the output together with that of earlier commands.
 */
async function run(
  command: ShellProcess,
  timeoutMs: number,
  isServer: boolean,
  signal: AbortSignal,
  background: BackgroundCommands,
): Promise<CommandEnd> {
  try {
    const outcome = await firstOutcome(command, timeoutMs, isServer, signal);
    if (outcome === "timeout") {
      // The output is taken only after the ending has been awaited, so that it includes what was
      // written up to then.
      await command.end();
      const note =
        `[Ended after ${timeoutMs / 1_000} seconds, its time limit. Raise timeout_seconds for a long command, ` +
        "or set background for one that never ends.]";
      return { code: timeoutExitCode, output: withNote(command.output.take(), note) };
    }
    if (outcome !== "started") {
      // The shell's exit can be noticed before its last output has been read. The wait ends when
      // the command closes or when no output has come for 200 ms.
      await Promise.race([command.closed, quietFor(command, drainMs, signal)]);
      if (!command.isWriting) {
        // A process may live on without writing here, such as a daemon with its output sent
        // elsewhere. It is kept, so that it can be ended later, but not followed, and the answer
        // has no note about it.
        if (await command.isAlive()) background.keep(command, signal);
        return { code: outcome, output: command.output.take() };
      }
      // The command line itself has left something running, which may only now be starting.
      await startOf(command, signal);
    }
    // Reached by a server that has started and by a command line such as "node server.cjs &",
    // whose shell has exited while something still writes.
    background.keep(command, signal);
    background.follow(command);
    const note =
      "[Running in the background. What it writes from now on comes with the results of later commands, " +
      `even of "sleep 1". To end it: kill -- -${command.id}]`;
    return { code: outcome === "started" ? 0 : outcome, output: withNote(command.output.take(), note) };
  } catch (error) {
    // Whatever went wrong, the process must not outlive the call unnoticed, so it is ended before
    // any error is thrown.
    await command.end();
    // An interrupted timer rejects with an error of its own; this throws the reason given for the
    // stop instead.
    signal.throwIfAborted();
    throw error;
  }
}

const withNote = (output: string, note: string) => (output ? `${output}\n\n${note}` : note);

async function firstOutcome(
  command: ShellProcess,
  timeoutMs: number,
  isServer: boolean,
  signal: AbortSignal,
): Promise<number | "timeout" | "started"> {
  // Cancels the waits that lost the race. Otherwise the timer of a command that ended at once
  // would stay pending for its whole time limit, up to two hours.
  const decided = new AbortController();
  const waiting = { signal: AbortSignal.any([signal, decided.signal]) };
  try {
    return await Promise.race([
      command.exitCode,
      wait(timeoutMs, "timeout" as const, waiting),
      ...(isServer ? [startOf(command, waiting.signal).then(() => "started" as const)] : []),
    ]);
  } finally {
    decided.abort();
  }
}

/** Waits for a server's start-up output; a silent server gets a few seconds. */
async function startOf(command: ShellProcess, signal: AbortSignal): Promise<void> {
  // With a limit of 5 seconds, a server that first writes after 3 and then falls silent counts as
  // started after about 4. One that first writes after 4.5 counts as started at 5, as does a
  // silent one.
  const limit = performance.now() + maxStartMs;
  while (command.output.isEmpty && performance.now() < limit) await wait(50, undefined, { signal });
  await quietFor(command, quietMs, signal, limit);
}

/**
 * Resolves once no output has come for ms, counted from the call at the earliest. With 200 ms and
 * output 150 ms after the call, the wait lasts until 350 ms. A limit ends it even while output
 * goes on.
 */
async function quietFor(
  command: ShellProcess,
  ms: number,
  signal: AbortSignal,
  limit = Number.POSITIVE_INFINITY,
): Promise<void> {
  const since = performance.now();
  for (;;) {
    const last = Math.max(since, command.lastOutputAt);
    const rest = Math.min(last + ms, limit) - performance.now();
    if (rest > 0) await wait(rest, undefined, { signal });
    else {
      // The time may have passed while the event loop was busy, so first read what arrived meanwhile.
      await setImmediate();
      // Output that came in meanwhile has moved lastOutputAt past last, so the loop starts a new
      // wait from there.
      if (command.lastOutputAt <= last || performance.now() >= limit) return;
    }
  }
}
