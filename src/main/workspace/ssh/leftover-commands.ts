import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";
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

/**
 * Ends commands on servers, which go on when their connection closes. Those whose server can't be reached are kept as
 * the names of files, because the application may be restarted before the command is through.
 */
export class LeftoverCommands {
  private readonly client: SshClient;
  private readonly folder: () => Promise<string>;

  /** `folder` is the application's own for SSH. */
  constructor(client: SshClient, folder: () => Promise<string>) {
    this.client = client;
    this.folder = folder;
  }

  /**
   * Returns whether nothing of the command is left. If its server can't be reached, it is ended by the next
   * `endAll`.
   */
  async end(connection: SshConnection, mark: CommandMark): Promise<"ended" | "later" | "unknown"> {
    const file = join(await this.folderOf(connection), mark.join("_"));
    await writeFile(file, "");
    try {
      const { code } = await this.client.runScript(connection, script, mark, { timeoutMs });
      await rm(file, { force: true });
      return code === 0 ? "ended" : "unknown";
    } catch (error) {
      if (error instanceof SshConnectionError) return "later";
      throw error;
    }
  }

  async endAll(connection: SshConnection): Promise<void> {
    const marks = (await readdir(await this.folderOf(connection))).flatMap(markIn);
    await sideBySide(marks, (mark) => this.end(connection, mark));
  }

  private async folderOf({ id }: SshConnection): Promise<string> {
    const folder = join(await this.folder(), "leftovers", id);
    await mkdir(folder, { recursive: true });
    return folder;
  }
}

/** Anything shorter, such as a file manager's own file, could stand for other processes too. */
function markIn(fileName: string): readonly CommandMark[] {
  const [, first, second] = /^([\da-f-]{36})_([\da-f-]{36})$/.exec(fileName) ?? [];
  return first && second ? [[first, second]] : [];
}
