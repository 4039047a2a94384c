/** What the operating system allows an agent that uses the computer. */
export interface ComputerPermissionStatus {
  readonly accessibility: boolean;
  readonly screen: "granted" | "denied" | "restricted" | "not-determined" | "unknown";
  /** The computer helper answered. */
  readonly helper?: true;
}

export type ComputerPermissionKind = "accessibility" | "screen";

/** A part of the screen that the person selected, as a PNG data URL, or why there is none. */
export type RegionCaptureResult =
  | { readonly dataUrl: string; readonly bytes: number; readonly name: string }
  | { readonly cancelled: true }
  | { readonly permissionNeeded: true };
