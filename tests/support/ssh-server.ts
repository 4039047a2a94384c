import { type ChildProcess, spawn } from "node:child_process";
import { once } from "node:events";
import { mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { connect, createServer } from "node:net";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { errorCode } from "../../src/shared/errors.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import { waitFor } from "./wait-for.ts";

export interface SshServerOptions {
  /**
   * The server has its home folder at this path, where this computer has another folder. Only an administrator can
   * start such a server, see `canHaveOwnFiles`.
   */
  readonly homeThere?: string;
  /** The program that reads the remote user's command lines. It needs `homeThere`. */
  readonly shell?: string;
}

/** Whether a server can see other files than this computer has. */
export const canHaveOwnFiles = async (): Promise<boolean> =>
  (await runChild("unshare", ["--mount", "true"]).catch(() => undefined))?.code === 0;

/** A real SSH server on this computer, with keys and a home folder of its own. */
export class SshServer implements AsyncDisposable {
  readonly port: number;
  /** The private key that the server accepts. */
  readonly identityFile: string;
  /** The empty home folder of the remote user. */
  readonly home: string;
  private readonly folder: string;
  private readonly options: SshServerOptions;
  private process: ChildProcess | undefined;

  static async start(options: SshServerOptions = {}): Promise<SshServer> {
    const server = new SshServer(await mkdtemp(join(tmpdir(), "ssh-server-")), await freePort(), options);
    await mkdir(server.home);
    await makeKey(server.identityFile);
    // The server requires this folder when root starts it.
    if (process.getuid?.() === 0) await mkdir("/run/sshd", { recursive: true });
    await server.renewHostKey();
    return server;
  }

  private constructor(folder: string, port: number, options: SshServerOptions) {
    this.folder = folder;
    this.options = options;
    this.port = port;
    this.identityFile = join(folder, "identity");
    this.home = join(folder, "home");
  }

  /** Simulates a reinstalled server, or an impostor at the same address. */
  async renewHostKey(): Promise<void> {
    await this.stop();
    const key = join(this.folder, "host-key");
    await rm(key, { force: true });
    await makeKey(key);
    await this.run(key);
  }

  /** Ends the server and with it every connection. */
  async stop(): Promise<void> {
    const { process: server } = this;
    this.process = undefined;
    if (!server?.pid) return;
    const children = await readFile(`/proc/${server.pid}/task/${server.pid}/children`, "latin1");
    const ended = once(server, "exit");
    for (const id of [server.pid, ...children.split(" ").filter(Boolean).map(Number)]) {
      try {
        process.kill(id);
      } catch (error) {
        // A connection's process may have ended by itself meanwhile.
        if (errorCode(error) !== "ESRCH") throw error;
      }
    }
    await ended;
  }

  async restart(): Promise<void> {
    await this.stop();
    await this.run(join(this.folder, "host-key"));
  }

  async close(): Promise<void> {
    await this.stop();
    await rm(this.folder, { recursive: true, force: true });
  }

  [Symbol.asyncDispose](): Promise<void> {
    return this.close();
  }

  /** The beginning of a command line that gives the server files of its own. */
  private async ownFiles(): Promise<readonly string[]> {
    const { homeThere, shell } = this.options;
    if (!homeThere) return [];
    const users = join(this.folder, "passwd");
    const own = new RegExp(`^(.*:x:${process.getuid?.()}:.*:).*$`, "m");
    const text = await readFile("/etc/passwd", "utf8");
    await writeFile(users, shell ? text.replace(own, `$1${shell}`) : text);
    const script = 'mount --bind "$1" "$2" && mount --bind "$3" /etc/passwd && shift 3 && exec "$@"';
    return ["unshare", "--mount", "sh", "-c", script, "sh", this.home, homeThere, users];
  }

  private async run(hostKey: string): Promise<void> {
    const configuration = join(this.folder, "configuration");
    const settings = {
      Port: this.port,
      ListenAddress: "127.0.0.1",
      HostKey: hostKey,
      AuthorizedKeysFile: `${this.identityFile}.pub`,
      PidFile: "none",
      StrictModes: "no",
      UsePAM: "no",
      PasswordAuthentication: "no",
      KbdInteractiveAuthentication: "no",
      SetEnv: `HOME=${this.options.homeThere ?? this.home}`,
    };
    const lines = Object.entries(settings).map(([name, value]) => `${name} ${value}\n`);
    await writeFile(configuration, lines.join(""));
    const command = ["/usr/sbin/sshd", "-D", "-e", "-f", configuration];
    const [program = "", ...args] = [...(await this.ownFiles()), ...command];
    this.process = spawn(program, args, { stdio: "ignore" });
    await waitFor("the SSH server", () => accepts(this.port));
  }
}

async function makeKey(path: string): Promise<void> {
  const { code, stderr } = await runChild("ssh-keygen", ["-q", "-t", "ed25519", "-N", "", "-f", path]);
  if (code !== 0) throw new Error(stderr.toString());
}

async function freePort(): Promise<number> {
  const server = createServer().listen(0, "127.0.0.1");
  await once(server, "listening");
  const address = server.address();
  server.close();
  await once(server, "close");
  return typeof address === "object" && address ? address.port : 0;
}

const accepts = (port: number): Promise<boolean> =>
  new Promise((resolve) => {
    const socket = connect(port, "127.0.0.1");
    socket.once("error", () => resolve(false));
    socket.once("connect", () => {
      socket.destroy();
      resolve(true);
    });
  });
