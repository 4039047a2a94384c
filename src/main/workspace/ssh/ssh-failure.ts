import type { SshFailure } from "../../../shared/projects/ssh.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** Ssh itself has failed, not a command on the server. */
export class SshConnectionError extends Error {
  override readonly name = "SshConnectionError";
  readonly failure: SshFailure;
  readonly connectionName: string;

  /** `output` is what ssh wrote about it. */
  constructor(failure: SshFailure, connectionName: string, output: string) {
    const detail = output.trim().split(/\r?\n/).slice(-2).join(" ").slice(0, 300);
    // The file that holds another key than the server has now.
    const file = /^Offending \S+ key in (.+):\d+\s*$/m.exec(output)?.[1] ?? "known_hosts";
    super(translate(`core.ssh.errors.${failure}`, { name: connectionName, detail, file }));
    this.failure = failure;
    this.connectionName = connectionName;
  }
}

/** The first matching row wins. */
const signs: readonly (readonly [SshFailure, RegExp])[] = [
  ["host-key-changed", /remote host identification has changed|host key for.*has changed/s],
  [
    "host-key-unknown",
    /host key verification failed|no ed25519 host key is known|host key is known|no matching host key/,
  ],
  ["auth", /permission denied|too many authentication failures/],
  [
    "unreachable",
    /could not resolve hostname|connection refused|connection timed out|operation timed out|no route to host|network is unreachable/,
  ],
  ["disconnected", /connection reset|broken pipe|connection closed|timeout, server|mux_client/],
];

export function classifySshFailure(output: string): SshFailure {
  const text = output.toLowerCase();
  return signs.find(([, sign]) => sign.test(text))?.[0] ?? "other";
}
