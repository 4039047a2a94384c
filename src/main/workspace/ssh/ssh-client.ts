import { randomUUID } from "node:crypto";
import { appendFile } from "node:fs/promises";
import { join } from "node:path";
import { type ChildOptions, type ChildResult, runChild } from "../../../shared/node/run-child.ts";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { privateFolder, usualControlFolder } from "./private-folder.ts";
import { inAnyShell, isPosixShell } from "./shell-quote.ts";
import { type SshPaths, sshOptions, sshTarget } from "./ssh-arguments.ts";
import { classifySshFailure, SshConnectionError } from "./ssh-failure.ts";

export type RemoteOptions = Pick<ChildOptions, "input" | "signal" | "timeoutMs" | "onOutput">;

export interface RemoteResult {
  readonly code: number;
  readonly stdout: Buffer;
  readonly stderr: string;
  /** Output after "limit" is incomplete. */
  readonly ended: ChildResult["ended"];
}

/** What a server says about the person's account there. */
interface Account {
  readonly home: string;
  /** The program that reads command lines. */
  readonly shell: string;
}

/** The exit code of ssh when it has failed itself. */
const sshFailed = 255;
/** The exit code that shells report for an interrupted program. */
const endedBySignal = 130;

/** Ssh says so when many commands run at once; the command gets a connection of its own. */
const sharingNotes =
  /^(?:mux_client_request_session: .*|ControlSocket .* already exists, disabling multiplexing)\r?\n?/gm;

export const sshEnvironment = (): NodeJS.ProcessEnv => ({ ...process.env, LC_ALL: "C" });

/** Runs commands on servers, with the person's own ssh program, keys and agent. */
export class SshClient {
  private readonly folder: () => Promise<string>;
  private controlFolder: string;
  private readonly accounts = new Map<string, Promise<Account>>();

  /** `folder` is the application's own for SSH. */
  constructor(folder: () => Promise<string>, controlFolder = usualControlFolder) {
    this.folder = folder;
    this.controlFolder = controlFolder;
  }

  /** Systems clear their temporary folders, so that the one for sockets may be gone each time. */
  async paths(): Promise<SshPaths> {
    const knownHosts = join(await this.folder(), "known_hosts");
    await appendFile(knownHosts, "", { mode: 0o600 });
    this.controlFolder = await privateFolder(this.controlFolder);
    return { knownHosts, controlFolder: this.controlFolder };
  }

  /**
   * Runs a command line in the person's shell on the server, or in `sh` if that is no POSIX shell. Rejects with an
   * `SshConnectionError` when ssh itself fails.
   */
  async run(connection: SshConnection, command: string, options: RemoteOptions = {}): Promise<RemoteResult> {
    const { shell } = await this.account(connection);
    return this.start(connection, isPosixShell(shell) ? command : inAnyShell(command), options);
  }

  /** What the start-up files of the person's shell print is dropped. */
  private async start(
    connection: SshConnection,
    command: string,
    options: RemoteOptions,
  ): Promise<RemoteResult> {
    const sshArgs = [...sshOptions(connection, await this.paths()), "--", sshTarget(connection)];
    const mark = `begin-${randomUUID()}\n`;
    const { onOutput } = options;
    /** What has come of the standard output until the mark; undefined from then on. */
    let early: Buffer | undefined = Buffer.alloc(0);
    const complaints: Buffer[] = [];
    const child = await runChild("ssh", ["-T", ...sshArgs, `echo ${mark}${command}`], {
      ...options,
      env: sshEnvironment(),
      ...(onOutput && {
        onOutput(chunk, stream) {
          if (stream === "stderr" && complaints.length < 10) complaints.push(chunk);
          if (stream === "stderr" || !early) return onOutput(chunk, stream);
          early = Buffer.concat([early, chunk]);
          const rest = after(mark, early);
          if (!rest) return;
          early = undefined;
          onOutput(rest, stream);
        },
      }),
    }).catch((error: Error) => {
      throw new SshConnectionError("other", connection.name, error.message);
    });
    const { ended } = child;
    const output = onOutput ? undefined : after(mark, child.stdout);
    const hasBegun = output !== undefined || early === undefined;
    const stdout = output ?? child.stdout;
    const stderr = Buffer.concat([child.stderr, ...complaints]).toString();
    // When we kill ssh, it exits with the same code as for a lost connection.
    if (ended !== "exit") return { code: endedBySignal, stdout, stderr, ended };
    // Commands can exit with that code too, and it also stands for one that was killed on the server.
    if (child.code === sshFailed && !(hasBegun && (await isShared(sshArgs)))) {
      const isSilent = hasBegun || stderr === "";
      throw new SshConnectionError(
        isSilent ? "disconnected" : classifySshFailure(stderr),
        connection.name,
        isSilent ? `Connection to ${connection.host} closed.` : stderr,
      );
    }
    // The server runs something else for this account, which may say why. Zsh also begins nothing that it can't parse.
    if (!hasBegun && early?.length) onOutput?.(early, "stdout");
    if (!hasBegun && child.code === 0) {
      throw runsNothing(connection, stderr || (onOutput ? early : stdout)?.toString());
    }
    return { code: child.code ?? endedBySignal, stdout, stderr: withoutSharingNotes(stderr), ended };
  }

  /**
   * Runs a script of our own, whatever the person's shell on the server is. "$1" is the first of the values.
   * A server that doesn't answer in time counts as unreachable.
   */
  async runScript(
    connection: SshConnection,
    script: string,
    values: readonly string[],
    options: Omit<RemoteOptions, "onOutput"> & { readonly timeoutMs: number },
  ): Promise<RemoteResult> {
    const result = await this.start(connection, inAnyShell(script, values), options);
    options.signal?.throwIfAborted();
    if (result.ended === "timeout") {
      const reason = `No answer after ${options.timeoutMs / 1_000} seconds.`;
      throw new SshConnectionError("unreachable", connection.name, reason);
    }
    return result;
  }

  /** Runs a script of our own that answers its input as it arrives. */
  talk(connection: SshConnection, script: string, options: RemoteOptions): Promise<RemoteResult> {
    return this.start(connection, inAnyShell(script), options);
  }

  /** Asks the server once for each way to sign in. */
  account(connection: SshConnection): Promise<Account> {
    const { port, identityFile } = connection;
    const key = JSON.stringify([sshTarget(connection), port, identityFile]);
    const known = this.accounts.get(key);
    if (known) return known;
    const account = this.readAccount(connection);
    this.accounts.set(key, account);
    account.catch(() => this.accounts.delete(key));
    return account;
  }

  async readAccount(connection: SshConnection): Promise<Account> {
    const script = 'printf "%s\\0" "$HOME" "$SHELL"';
    const { stdout, stderr } = await this.runScript(connection, script, [], { timeoutMs: 20_000 });
    const [home = "", shell = ""] = stdout.toString().split("\0");
    if (home.startsWith("/")) return { home, shell };
    throw runsNothing(connection, stderr || home);
  }
}

/** A server may let people in without letting them run anything. */
const runsNothing = ({ name }: SshConnection, reason = "") =>
  new SshConnectionError("other", name, reason || "The server runs no commands for this account.");

/** What follows the mark, if that has arrived. */
function after(mark: string, output: Buffer): Buffer | undefined {
  const start = output.indexOf(mark);
  return start < 0 ? undefined : output.subarray(start + mark.length);
}

/** Whether there is a working connection that commands share. */
async function isShared(sshArgs: readonly string[]): Promise<boolean> {
  const options = { env: sshEnvironment(), timeoutMs: 5_000 };
  return (await runChild("ssh", ["-O", "check", ...sshArgs], options)).code === 0;
}

export const withoutSharingNotes = (stderr: string): string => stderr.replace(sharingNotes, "");
