import { runChild } from "../../../shared/node/run-child.ts";
import type { SshConnection } from "../../../shared/projects/ssh.ts";
import { type SshPaths, sshOptions, sshTarget } from "./ssh-arguments.ts";
import { sshEnvironment } from "./ssh-client.ts";

export interface HostKeys {
  /** As they stand in a file of known hosts. */
  readonly lines: readonly string[];
  readonly fingerprints: readonly string[];
}

interface Target {
  readonly hostname: string;
  readonly port: string;
  /** The name under which the server's key is known, if it isn't the host's. */
  readonly keyAlias?: string;
}

const timeoutMs = 20_000;

/** Where the connection leads, once the person's SSH configuration is applied. */
async function resolveTarget(connection: SshConnection, paths: SshPaths): Promise<Target> {
  const args = ["-G", ...sshOptions(connection, paths), "--", sshTarget(connection)];
  const { stdout } = await runChild("ssh", args, { env: sshEnvironment(), timeoutMs });
  const settings = new Map(
    stdout
      .toString()
      .split(/\r?\n/)
      .map((line) => [line.replace(/ .*/, ""), line.slice(line.indexOf(" ") + 1).trim()]),
  );
  return {
    hostname: settings.get("hostname") || connection.host.trim(),
    port: settings.get("port") || String(connection.port ?? 22),
    keyAlias: settings.get("hostkeyalias"),
  };
}

/** Returns the keys that the server presents now. Only the person can verify them. */
export async function scanHostKeys(connection: SshConnection, paths: SshPaths): Promise<HostKeys> {
  const { hostname, port, keyAlias } = await resolveTarget(connection, paths);
  const options = { env: sshEnvironment(), timeoutMs };
  const scan = await runChild("ssh-keyscan", ["-T", "8", "-p", port, "--", hostname], options);
  const lines = linesOf(scan.stdout)
    .filter((line) => !line.startsWith("#"))
    .map((line) => (keyAlias ? line.replace(/^\S+/, () => keyAlias) : line));
  const input = `${lines.join("\n")}\n`;
  const listing = await runChild("ssh-keygen", ["-lf", "-"], { ...options, input }).catch(() => undefined);
  return { lines, fingerprints: listing ? linesOf(listing.stdout) : [] };
}

const linesOf = (output: Buffer): readonly string[] =>
  output
    .toString()
    .split(/\r?\n/)
    .map((line) => line.trim())
    .filter(Boolean);
