import { createHash } from "node:crypto";
import type { SshConnection } from "../../../shared/projects/ssh.ts";

export interface SshPaths {
  /** Connections are shared through sockets in this folder. */
  readonly controlFolder: string;
  /** The keys of servers that the person has confirmed in the application. */
  readonly knownHosts: string;
}

/** The ssh options for a connection: never prompt, and never accept an unknown host key. */
export function sshOptions(
  { port, identityFile }: Pick<SshConnection, "port" | "identityFile">,
  { controlFolder, knownHosts }: SshPaths,
): readonly string[] {
  const identity = identityFile?.trim();
  // "%C" stands for the user and the server only, and another key may have other rights there.
  const socket = identity ? `%C-${createHash("sha256").update(identity).digest("hex").slice(0, 8)}` : "%C";
  const settings = [
    "BatchMode=yes",
    "ConnectTimeout=10",
    "ServerAliveInterval=15",
    "ServerAliveCountMax=3",
    "ControlMaster=auto",
    `ControlPath=${literal(controlFolder)}/${socket}`,
    "ControlPersist=600",
    `UserKnownHostsFile="${literal(knownHosts)}" ~/.ssh/known_hosts`,
    "StrictHostKeyChecking=yes",
    "LogLevel=ERROR",
  ];
  return [
    ...settings.flatMap((setting) => ["-o", setting]),
    ...(port === undefined ? [] : ["-p", String(port)]),
    ...(identity ? ["-i", identity, "-o", "IdentitiesOnly=yes"] : []),
  ];
}

/** Ssh reads "%" as the beginning of a token. */
const literal = (path: string) => path.replaceAll("%", "%%");

export function sshTarget({ user, host }: Pick<SshConnection, "user" | "host">): string {
  const name = user?.trim();
  return name ? `${name}@${host.trim()}` : host.trim();
}

export function isInvalidRemotePath(path: string): boolean {
  const text = path.trim();
  return text.length > 4096 || /[\0\r\n]/.test(text) || !/^(?:\/|~$|~\/)/.test(text);
}
