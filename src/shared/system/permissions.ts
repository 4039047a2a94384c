/** In the order in which the person is asked for them. */
export const permissionKinds = ["files", "microphone", "accessibility", "screen"] as const;
export type PermissionKind = (typeof permissionKinds)[number];

export type PermissionState = "granted" | "denied" | "unknown";

/** What the operating system lets the application do. */
export interface OsPermissionStatus extends Readonly<Record<PermissionKind, PermissionState>> {
  /** False where the system asks for none of these permissions; all count as granted there. */
  readonly supported: boolean;
  /** The computer helper answered. */
  readonly helper?: boolean;
}

export const nothingToGrant: OsPermissionStatus = {
  supported: false,
  files: "granted",
  microphone: "granted",
  accessibility: "granted",
  screen: "granted",
};

export const missingPermissions = (status: OsPermissionStatus): readonly PermissionKind[] =>
  permissionKinds.filter((kind) => status[kind] !== "granted");
