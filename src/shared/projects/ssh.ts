export interface SshConnection {
  readonly id: string;
  readonly name: string;
  /** A name, an address, or a Host alias of the person's SSH configuration. */
  readonly host: string;
  readonly user?: string;
  readonly port?: number;
  readonly identityFile?: string;
}

/** What the settings dialog sends; without an id it is a new connection. */
export interface SshConnectionInput {
  readonly id?: string;
  readonly name: string;
  readonly host: string;
  readonly user?: string;
  /** As typed; empty means none. */
  readonly port?: number | string | null;
  readonly identityFile?: string;
}

export type SshFailure =
  "host-key-changed" | "host-key-unknown" | "auth" | "unreachable" | "disconnected" | "other";

export type SshTestResult =
  | { readonly ok: true; readonly home: string }
  | {
      readonly ok: false;
      readonly failure: SshFailure;
      readonly message: string;
      /** Only with "host-key-unknown": what the person compares before trusting the key. */
      readonly fingerprints?: readonly string[];
    };

const sshConnectionFields = ["name", "host", "user", "port", "identityFile"] as const;
export type SshConnectionField = (typeof sshConnectionFields)[number];

const isFilled = (value: unknown): boolean => typeof value === "string" && value.trim() !== "";

/** The text goes on ssh's command line: it must not look like an option, nor mean anything to a shell. */
const isArgument = (value: unknown, maxLength: number, unsafe?: RegExp): boolean => {
  const text = typeof value === "string" ? value.trim() : "-";
  return text.length <= maxLength && !text.startsWith("-") && !text.includes("\0") && !unsafe?.test(text);
};

const isPort = (value: unknown): boolean =>
  Number.isInteger(value) && Number(value) > 0 && Number(value) < 65_536;

const fieldChecks: Readonly<Record<SshConnectionField, (value: unknown) => boolean>> = {
  name: (value) => isFilled(value) && String(value).trim().length <= 60,
  host: (value) => isFilled(value) && isArgument(value, 255, /[\s"'`$;&|<>\\]/),
  user: (value) => isArgument(value ?? "", 64, /[\s"'`$;&|<>\\@]/),
  port: (value) => value === undefined || value === null || isPort(value),
  identityFile: (value) => isArgument(value ?? "", 1024),
};

/** The first field that can't be used, or null. */
export const validateSshConnection = (
  connection: Readonly<Partial<Record<SshConnectionField, unknown>>>,
): SshConnectionField | null =>
  sshConnectionFields.find((field) => !fieldChecks[field](connection[field])) ?? null;

export const sshAddress = ({ user, host, port }: SshConnection): string =>
  `${user ? `${user}@` : ""}${host}${port ? `:${port}` : ""}`;

/** How a project on a server is listed among the others. */
export const remoteProjectPath = (connectionId: string, folder: string): string =>
  `ssh://${connectionId}${folder.startsWith("/") ? "" : "/"}${folder}`;

export const isRemoteProjectPath = (path: string): boolean => path.startsWith("ssh://");
