/*
 * Builds the objects that computer use works with, for the platform it runs on. The platform picks
 * one ComputerSystem, which the screenshots, pixel tools, permissions and region capture then
 * share. The guard is made before the screenshots, because they take it, and both go into the
 * pixel tools. The caller supplies the thumbnails and approvals, so its own records and these
 * services see the same state.
 */
import type { Desktop } from "../../desktop/desktop.ts";
import type { Platform } from "../../shared/system/platform.ts";
import type { HelperLink } from "./helper-link.ts";
import { Permissions } from "./permissions/permissions.ts";
import { createPixelTools } from "./pixel-tools/pixel-tools.ts";
import { OwnWindowGuard } from "./screen/own-window-guard.ts";
import { createRegionCapture } from "./screen/region-capture.ts";
import { Screenshots } from "./screen/screenshots.ts";
import type { Thumbnails } from "./screen/thumbnails.ts";
import type { WaitingApprovals } from "./screen/waiting-approvals.ts";
import { ScriptSandbox } from "./script/script-sandbox.ts";
import type { ComputerSystem } from "./systems/computer-system.ts";
import { createLinuxSystem } from "./systems/linux.ts";
import { createMacSystem } from "./systems/macos/macos.ts";
import { createMacPrivacy } from "./systems/macos/privacy.ts";
import { processRunner } from "./systems/run-process.ts";
import { createWindowsSystem } from "./systems/windows.ts";
import type { WindowsInput } from "./systems/windows-steps.ts";

export interface ServiceOptions {
  readonly platform: Platform;
  readonly env: NodeJS.ProcessEnv;
  readonly desktop: Desktop;
  /** Returns the folder for screenshots, after creating it. */
  readonly screensDir: () => Promise<string>;
  readonly helper?: HelperLink;
  readonly windowsInput: WindowsInput;
}

/**
 * Owned by the caller, which goes on changing them after the services exist. isApproved is a
 * function so that the answer is looked up at the time of the question.
 */
export interface StepRecords {
  readonly thumbnails: Thumbnails;
  readonly approvals: WaitingApprovals;
  isApproved(toolCallId: string): boolean;
}

export type ComputerServices = ReturnType<typeof createComputerServices>;

/** The part of computer use that is loaded when it is first needed. Creating it starts nothing. */
export function createComputerServices(
  options: ServiceOptions,
  { thumbnails, approvals, isApproved }: StepRecords,
) {
  const { platform, env, desktop, screensDir, helper, windowsInput } = options;
  const { home } = desktop.facts.folders;
  const run = processRunner(env);
  // Set on macOS alone, so testing it below both selects the Mac system and narrows the type.
  // Elsewhere Permissions gets undefined.
  const privacy = platform === "darwin" ? createMacPrivacy(run) : undefined;
  let system: ComputerSystem;
  if (privacy) system = createMacSystem({ run, privacy, screensDir, trash: (path) => desktop.trash(path) });
  else if (platform === "win32") system = createWindowsSystem(desktop, windowsInput, run);
  else system = createLinuxSystem(desktop, home);
  // One guard is shared by the screenshots, the pixel tools and the caller, so whoever waits for
  // its actions to end waits for those of both.
  const guard = new OwnWindowGuard(desktop, approvals);
  const screenshots = new Screenshots({ system, guard, thumbnails });

  return {
    system,
    privacy,
    guard,
    thumbnails,
    pixelTools: createPixelTools({ platform, system, screenshots, guard, isApproved, run }),
    sandbox: new ScriptSandbox(desktop),
    permissions: new Permissions({ system, privacy, helper, home }),
    captureRegion: createRegionCapture(system),
  };
}
