import type { Point, RawPicture } from "../../../desktop/computer-facilities.ts";
import type { Area } from "../../../desktop/desktop.ts";
import type { ComputerPermissionKind, ComputerPermissionStatus } from "../../../shared/system/computer.ts";

/** Screen, mouse and keyboard of one operating system. Coordinates are that system's screen points. */
export interface ComputerSystem {
  captureScreen(): Promise<ScreenCapture>;
  /** `whileSelecting` wraps the time in which the person selects, if it comes to that. */
  captureRegion(whileSelecting: SelectionWrapper): Promise<RegionCapture>;

  /** Starts what input needs ahead of its first use. */
  prepareInput?(): void;
  /** Rejects with what is missing when no input can be sent. */
  requireControl(): Promise<void>;
  sendPointer(action: PointerAction, signal: AbortSignal): Promise<void>;
  /** Returns how the text got there. The clipboard is what it was afterwards. */
  typeText(text: string, signal: AbortSignal): Promise<"keys" | "paste">;
  /** Returns the function that presses the chord. Throws at once when it names an unknown key. */
  prepareChord(chord: string): (signal: AbortSignal) => Promise<void>;

  /** An address, a path or an application, or one of the first two in an application. */
  open(what: OpenRequest): Promise<void>;

  readPermissions(): Promise<ComputerPermissionStatus>;
  /** Returns false where the system has no such settings. */
  openPermissionSettings(kind: ComputerPermissionKind): Promise<boolean>;
}

/** Pixels, or the bytes of a PNG or JPEG file. */
export type Picture = RawPicture | Uint8Array;

interface ScreenCapture {
  readonly picture: Picture;
  /** The main display. */
  readonly area: Area;
}

type SelectionWrapper = <Result>(select: () => Promise<Result>) => Promise<Result>;

type RegionCapture =
  { readonly picture: Picture } | { readonly cancelled: true } | { readonly permissionNeeded: true };

type ScrollDirection = "up" | "down" | "left" | "right";

export type PointerAction =
  | { readonly kind: "move"; readonly to: Point }
  | { readonly kind: "click"; readonly at: Point; readonly button: "left" | "right"; readonly count: number }
  /** The last of the points is the end. */
  | { readonly kind: "drag"; readonly from: Point; readonly through: readonly Point[] }
  | {
      readonly kind: "scroll";
      readonly at?: Point;
      readonly direction: ScrollDirection;
      readonly lines: number;
    };

export type OpenRequest =
  { readonly app: string; readonly target?: string } | { readonly app?: undefined; readonly target: string };

export const regionTimeoutMs = 120_000;
