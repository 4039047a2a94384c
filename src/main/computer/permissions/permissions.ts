/*
 * Reports which permissions macOS has granted and asks for those that are missing. A status joins
 * the computer permissions, read from the helper when it answers and from the system otherwise,
 * with the microphone state and the last known state of the files. A request first asks in the way
 * its kind needs and then returns a fresh status. Without the macOS privacy part, status and
 * request both say that there is nothing to grant.
 */
import { readdir } from "node:fs/promises";
import { join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { isRecord } from "../../../shared/is-record.ts";
import type { ComputerPermissionKind, ComputerPermissionStatus } from "../../../shared/system/computer.ts";
import {
  nothingToGrant,
  type OsPermissionStatus,
  type PermissionKind,
  type PermissionState,
} from "../../../shared/system/permissions.ts";
import type { HelperLink } from "../helper-link.ts";
import type { ComputerSystem } from "../systems/computer-system.ts";
import type { MacPrivacy, MediaAccess } from "../systems/macos/privacy.ts";

export interface PermissionParts {
  readonly system: Pick<ComputerSystem, "readPermissions" | "openPermissionSettings">;
  /** Only macOS has one. */
  readonly privacy: MacPrivacy | undefined;
  readonly helper: HelperLink | undefined;
  readonly home: string;
  readonly listFolder?: (path: string) => Promise<unknown>;
}

const helperTimeoutMs = 15_000;

/** What the operating system allows. Where the computer helper does the work, it is its permissions that count. */
export class Permissions {
  private readonly parts: PermissionParts;
  /** macOS tells only by letting us read, and reading makes it ask the person. */
  private files: PermissionState = "unknown";

  constructor(parts: PermissionParts) {
    this.parts = parts;
  }

  /**
   * Only an exact true counts as granted, so a field that is missing from the helper's reply reads
   * as not granted.
   */
  async computerStatus(): Promise<ComputerPermissionStatus> {
    const status = await this.askHelper("status", {});
    if (!status) return this.parts.system.readPermissions();
    const screen = status.screenRecording === true ? "granted" : "not-determined";
    return { accessibility: status.accessibility === true, screen, helper: true };
  }

  /**
   * The helper asks first, so that it can be known to the system by the time the settings open.
   * Its failure does not stop them from opening.
   */
  async openComputerSettings(kind: ComputerPermissionKind): Promise<boolean> {
    await this.requestForHelper(kind);
    return this.parts.system.openPermissionSettings(kind);
  }

  async status(): Promise<OsPermissionStatus> {
    const { privacy } = this.parts;
    if (!privacy) return nothingToGrant;
    // Passing false reads the microphone state without asking the person.
    const [computer, microphone] = await Promise.all([
      this.computerStatus(),
      privacy.microphoneAccess(false),
    ]);
    return {
      supported: true,
      helper: computer.helper === true,
      files: this.files,
      microphone: stateOf(microphone),
      accessibility: computer.accessibility ? "granted" : "unknown",
      screen: stateOf(computer.screen),
    };
  }

  async request(kind: PermissionKind): Promise<OsPermissionStatus> {
    const { privacy, helper } = this.parts;
    if (!privacy) return this.status();
    if (kind === "files") this.files = await this.probeFolders();
    else if (kind === "microphone") await privacy.microphoneAccess(true);
    else if (await helper?.isAvailable()) {
      await this.requestForHelper(kind);
      await privacy.openSettings(kind);
    } else if (kind === "accessibility") await privacy.isAccessibilityTrusted(true);
    else if ((await privacy.screenAccess(true)) !== "granted") await privacy.openSettings(kind);
    return this.status();
  }

  private async probeFolders(): Promise<PermissionState> {
    const { home, listFolder = readdir } = this.parts;
    const states: PermissionState[] = [];
    // One after the other: each may bring a question to the person.
    for (const folder of ["Documents", "Desktop", "Downloads"]) {
      // Only these two codes mean that access was refused. A folder that does not exist gives
      // ENOENT, which says nothing about permission.
      const isRefusal = (error: unknown) => ["EPERM", "EACCES"].includes(errorCode(error) ?? "");
      const state = await listFolder(join(home, folder)).then(
        () => "granted" as const,
        (error: unknown) => (isRefusal(error) ? "denied" : "unknown"),
      );
      states.push(state);
    }
    // The worst state wins: granted, denied, unknown gives "denied", and "granted" needs all three
    // folders to be readable.
    return states.includes("denied") ? "denied" : states.includes("unknown") ? "unknown" : "granted";
  }

  private requestForHelper(kind: ComputerPermissionKind): Promise<unknown> {
    return this.askHelper("request_permissions", {
      accessibility: kind === "accessibility",
      screen: kind === "screen",
    });
  }

  /** Returns undefined when there is no helper, or it fails. */
  private async askHelper(
    method: "status" | "request_permissions",
    params: Readonly<Record<string, unknown>>,
  ) {
    const { helper } = this.parts;
    if (!helper || !(await helper.isAvailable())) return undefined;
    try {
      const reply = await helper.call(method, params, helperTimeoutMs);
      // A reply that is not a record counts as no answer, so callers have one case to handle.
      return isRecord(reply) ? reply : undefined;
    } catch (error) {
      console.error(`The computer helper failed at "${method}".`, error);
      return undefined;
    }
  }
}

/**
 * "Restricted" counts as denied, and whatever is left, such as "not-determined", becomes
 * "unknown".
 */
const stateOf = (access: MediaAccess): PermissionState =>
  access === "granted" ? "granted" : access === "denied" || access === "restricted" ? "denied" : "unknown";
