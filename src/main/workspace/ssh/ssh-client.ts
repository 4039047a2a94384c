import { randomUUID } from "node:crypto";
import { appendFile } from "node:fs/promises";
import { join } from "node:path";
import { type ChildOptions, type ChildResult, runChild } from "../../../shared/node/run-child.ts";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { privateFolder, usualControlFolder } from "./private-folder.ts";
import { shellQuote } from "./shell-quote.ts";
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

  /** The server's shell reads the command. Rejects with an `SshConnectionError` when ssh itself fails. */
  async run(connection: SshConnection, command: string, options: RemoteOptions = {}): Promise<RemoteResult> {
    const args = [...sshOptions(connection, await this.paths()), "--", sshTarget(connection), command];
    const complaints: Buffer[] = [];
    const { onOutput } = options;
    const child = await runChild("ssh", ["-T", ...args], {
      ...options,
      env: sshEnvironment(),
      ...(onOutput && {
        onOutput(chunk, stream) {
          if (stream === "stderr" && complaints.length < 10) complaints.push(chunk);
          onOutput(chunk, stream);
        },
      }),
    }).catch((error: Error) => {
      throw new SshConnectionError("other", connection.name, error.message);
    });
    const { ended, stdout } = child;
    const stderr = Buffer.concat([child.stderr, ...complaints]).toString();
    // When we kill ssh, it exits with the same code as for a lost connection.
    if (ended !== "exit") return { code: endedBySignal, stdout, stderr, ended };
    if (child.code === sshFailed) {
      throw new SshConnectionError(classifySshFailure(stderr), connection.name, stderr);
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
    // Start-up files of shells may write something before it.
    const mark = `begin-${randomUUID()}\n`;
    const whole = `printf '%s\\n' ${mark.trimEnd()}\n${script}`;
    const command = ["sh", "-c", ...[whole, "sh", ...values].map(shellQuote)].join(" ");
    const result = await this.run(connection, command, options);
    options.signal?.throwIfAborted();
    if (result.ended === "timeout") {
      const reason = `No answer after ${options.timeoutMs / 1_000} seconds.`;
      throw new SshConnectionError("unreachable", connection.name, reason);
    }
    const start = result.stdout.indexOf(mark);
    return {
      ...result,
      stdout: result.stdout.subarray(start < 0 ? result.stdout.length : start + mark.length),
    };
  }

  /** The person's home folder on the server. */
  async home(connection: SshConnection): Promise<string> {
    const options = { timeoutMs: 20_000 };
    const { code, stdout, stderr } = await this.runScript(connection, 'printf %s "$HOME"', [], options);
    // A server may let people in without letting them run anything.
    if (code !== 0) throw new SshConnectionError("other", connection.name, stderr);
    return stdout.toString();
  }
}

export const withoutSharingNotes = (stderr: string): string => stderr.replace(sharingNotes, "");
