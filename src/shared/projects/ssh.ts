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
