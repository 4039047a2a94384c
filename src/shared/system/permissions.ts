export type PermissionKind = "files" | "microphone" | "accessibility" | "screen";

export type PermissionState = "granted" | "denied" | "unknown";

/** What the operating system lets the application do. */
export interface OsPermissionStatus extends Readonly<Record<PermissionKind, PermissionState>> {
  /** False where the system asks for none of these permissions; all count as granted there. */
  readonly supported: boolean;
  /** The computer helper answered. */
  readonly helper?: boolean;
}
