import type { Desktop, DesktopFolders, MenuRole } from "./desktop.ts";
import type { WindowSystem } from "./window-system.ts";

/** Everything about the desktop that differs by system. `linux`, `macos` and `windows` each implement it. */
export interface OperatingSystem {
  folders(name: string, env: NodeJS.ProcessEnv): DesktopFolders;
  /** The person's language, as a tag such as "pt-BR". */
  locale(env: NodeJS.ProcessEnv): Promise<string>;
  /** Returns undefined when another instance owns the folder, after notifying it. */
  claimSingleInstance(claim: InstanceClaim): Promise<SingleInstance | undefined>;
  openServices(options: ServiceOptions): Promise<SystemServices>;
  /** For a start from a menu, where nobody reads standard error. */
  showFailedStart?(name: string, reason: string, env: NodeJS.ProcessEnv): Promise<void>;
}

export interface InstanceClaim {
  readonly name: string;
  /** The folder that only one running application may use. It need not exist yet, and nothing is written there. */
  readonly userData: string;
  readonly env: NodeJS.ProcessEnv;
  /**
   * A second instance was started and is about to exit. Returns false when this one is quitting: the new one
   * then waits for it to end and takes over.
   */
  onSecondStart(): boolean;
}

export interface SingleInstance {
  /** Releases the lock. Process exit does the same. */
  dispose(): void;
}

export interface ServiceOptions {
  readonly name: string;
  readonly folders: DesktopFolders;
  readonly env: NodeJS.ProcessEnv;
  /** The command that starts the application; undefined where there is none. */
  readonly startCommand: readonly string[] | undefined;
  /** Whether there is anything to decrypt with the keychain's key. Without this, there may be. */
  readonly hasSecrets?: ((folders: DesktopFolders) => Promise<boolean>) | undefined;
  /** Called when a built-in entry, such as "quit", is chosen in a menu that the system draws. */
  runRole(role: MenuRole): void;
}

export interface SystemServices {
  readonly desktop: Pick<
    Desktop,
    | "openAddress"
    | "openPath"
    | "openLink"
    | "openApplication"
    | "openScreenReader"
    | "openScreenControl"
    | "revealPath"
    | "trash"
    | "clipboard"
    | "secrets"
    | "notifications"
    | "globalShortcuts"
    | "screen"
    | "colourScheme"
    | "loginItem"
    | "keepAwake"
    | "createTray"
    | "canKeepAwake"
    | "canShowTray"
  >;
  readonly windowSystem: WindowSystem | undefined;
  /** Only macOS has a menu entry for it. */
  hideOtherApplications?(ownProcessIds: readonly number[]): Promise<void>;
  dispose(): void;
}
