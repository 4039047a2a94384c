import { appendFile } from "node:fs/promises";
import type { ToolExecutors } from "../../../agent/tools/tool-executors.ts";
import type { SshConnection, SshTestResult } from "../../../shared/projects/ssh.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { Surroundings } from "../guard/permission.ts";
import { type Attachment, addAttachment } from "./add-attachment.ts";
import { type HostKeys, scanHostKeys } from "./host-keys.ts";
import { LeftoverCommands } from "./leftover-commands.ts";
import type { QuestionSession } from "./question-session.ts";
import { diskSession, remoteDisk } from "./remote-disk.ts";
import { remoteExecutors } from "./remote-executors.ts";
import { SshClient } from "./ssh-client.ts";
import { SshConnectionError } from "./ssh-failure.ts";

/** How long the person may compare fingerprints. */
const trustMs = 600_000;
const timeoutMs = 20_000;

/** The servers on which projects can lie. */
export class SshRemote {
  private readonly client: SshClient;
  private readonly leftovers: LeftoverCommands;
  private readonly disks = new Map<string, QuestionSession>();
  /** The host keys found by each connection's last test, until the person trusts them. */
  private readonly scanned = new Map<string, { readonly keys: HostKeys; readonly at: number }>();

  constructor(folder: () => Promise<string>, controlFolder?: string) {
    this.client = new SshClient(folder, controlFolder);
    this.leftovers = new LeftoverCommands(this.client, folder);
  }

  async test(connection: SshConnection): Promise<SshTestResult> {
    try {
      const { home } = await this.client.readAccount(connection);
      await this.leftovers.endAll(connection);
      return { ok: true, home };
    } catch (error) {
      const { message } = error as Error;
      if (!(error instanceof SshConnectionError)) return { ok: false, failure: "other", message };
      if (error.failure !== "host-key-unknown") return { ok: false, failure: error.failure, message };
      const keys = await scanHostKeys(connection, await this.client.paths()).catch(() => undefined);
      if (!keys?.lines.length) {
        const unread = translate("core.ssh.errors.keyscan", { name: connection.name });
        return { ok: false, failure: "unreachable", message: unread };
      }
      this.scanned.set(connection.id, { keys, at: Date.now() });
      return { ok: false, failure: error.failure, message, fingerprints: keys.fingerprints };
    }
  }

  /** Trusts the keys found by the last test. Returns false if that was too long ago. */
  async trustHostKey(connectionId: string): Promise<boolean> {
    const scan = this.scanned.get(connectionId);
    this.scanned.delete(connectionId);
    if (!scan || Date.now() - scan.at > trustMs) return false;
    const { knownHosts } = await this.client.paths();
    await appendFile(knownHosts, `${scan.keys.lines.join("\n")}\n`);
    return true;
  }

  /** The absolute path of a folder that the person has entered, without links. */
  async resolveFolder(connection: SshConnection, path: string): Promise<string> {
    const script = `case $1 in "~") set -- "$HOME";; "~/"*) set -- "$HOME/\${1#??}";; esac
cd -- "$1" 2>/dev/null && pwd -P`;
    const { code, stdout } = await this.client.runScript(connection, script, [path], { timeoutMs });
    const folder = stdout.toString().replace(/\n$/, "");
    if (code === 0 && folder.startsWith("/")) return folder;
    throw new Error(translate("core.ssh.errors.folderMissing", { path, name: connection.name }));
  }

  /**
   * Uploads a local file to where the agent of that folder finds it. Returns its path relative to the folder.
   */
  addAttachment(
    connection: SshConnection,
    folder: string,
    file: Attachment,
    signal?: AbortSignal,
  ): Promise<string> {
    return addAttachment(this.client, connection, folder, file, signal);
  }

  /** What an agent works with in a folder of the server. */
  executors(connection: SshConnection, folder: string): ToolExecutors {
    return remoteExecutors(this.client, this.leftovers, connection, folder);
  }

  /** What the guard needs to judge one call of an agent there. */
  async surroundings(connection: SshConnection): Promise<Required<Surroundings>> {
    const { home } = await this.client.account(connection);
    const key = JSON.stringify(connection);
    const session = this.disks.get(key) ?? diskSession(this.client, connection);
    this.disks.set(key, session);
    return { home, readDisk: remoteDisk(session, home) };
  }

  dispose(): void {
    for (const session of this.disks.values()) session.dispose();
  }
}
