import type { Desktop, DesktopFolders, MenuRole } from "./desktop.ts";
import type { WindowSystem } from "./window-system.ts";

/** Everything about the desktop that differs by system. `linux`, `macos` and `windows` each implement it. */
export interface OperatingSystem {
  folders(name: string, env: NodeJS.ProcessEnv): DesktopFolders;
  /** The person's language, as a tag such as "pt-BR". */
  locale(env: NodeJS.ProcessEnv): Promise<string>;
  /** Returns undefined when another running application has the folder; that one has then been told. */
  claimSingleInstance(claim: InstanceClaim): Promise<SingleInstance | undefined>;
  openServices(options: ServiceOptions): Promise<SystemServices>;
}

export interface InstanceClaim {
  readonly name: string;
  /** The folder that only one running application may use. It need not exist yet, and nothing is written there. */
  readonly userData: string;
  readonly env: NodeJS.ProcessEnv;
  /**
   * The application was started again, and that start ends now. Returns false when this one is
   * quitting: then the new one waits for its end and takes its place.
   */
  onSecondStart(): boolean;
}

export interface SingleInstance {
  /** Lets another start be the first. The end of the process does the same. */
  dispose(): void;
}

export interface ServiceOptions {
  readonly name: string;
  readonly folders: DesktopFolders;
  readonly env: NodeJS.ProcessEnv;
  /** Program and arguments that start the application; undefined while it can't be started by itself. */
  readonly startCommand: readonly string[] | undefined;
  /** An entry of the shell's own, such as "quit", was chosen in a menu that the system draws. */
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
