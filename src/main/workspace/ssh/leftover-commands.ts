import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { sideBySide } from "../../../shared/side-by-side.ts";
import type { SshClient } from "./ssh-client.ts";
import { SshConnectionError } from "./ssh-failure.ts";

/** Two parts, which stand together only in what belongs to the command. */
export type CommandMark = readonly [string, string];

const timeoutMs = 10_000;

/**
 * Ends all processes with a mark in their command line, as the shell has it, or in their environment, as what it
 * starts inherits it. The shell goes first, or it would go on with its next command. The mark comes in two parts,
 * so that this script doesn't have it. On systems without /proc, commands only lose their connection.
 */
const script = `[ -e /proc/1 ] || exit 1
for signal in TERM KILL; do
  for file in $(grep -ls "$1$2" /proc/[0-9]*/cmdline /proc/[0-9]*/environ); do
    process=\${file#/proc/}
    kill -s $signal "\${process%/*}"
  done 2>/dev/null
  [ $signal = KILL ] || sleep 1
done`;

/** Ends commands on servers, which go on when their connection closes. */
export class LeftoverCommands {
  private readonly client: SshClient;
  /** By the connection's id: those whose server could not be reached. */
  private readonly marks = new Map<string, Set<CommandMark>>();

  constructor(client: SshClient) {
    this.client = client;
  }

  /**
   * Returns whether nothing of the command is left. If its server can't be reached, it is ended by the next
   * `endAll`.
   */
  async end(connection: SshConnection, mark: CommandMark): Promise<"ended" | "later" | "unknown"> {
    const { id } = connection;
    const marks = this.marks.get(id) ?? new Set();
    this.marks.set(id, marks.add(mark));
    try {
      const { code } = await this.client.runScript(connection, script, mark, { timeoutMs });
      marks.delete(mark);
      return code === 0 ? "ended" : "unknown";
    } catch (error) {
      if (error instanceof SshConnectionError) return "later";
      throw error;
    }
  }

  async endAll(connection: SshConnection): Promise<void> {
    await sideBySide([...(this.marks.get(connection.id) ?? [])], (mark) => this.end(connection, mark));
  }
}
