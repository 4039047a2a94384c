/** What only Cocoa offers, reached through JavaScript for Automation. None of it needs a privacy permission. */
import type { Point } from "../computer-facilities.ts";
import type { Area, Notifications, Screen } from "../desktop.ts";
import { nearestArea } from "../nearest-area.ts";
import { existingPath } from "../open-targets.ts";
import { runProgram } from "./run-program.ts";

/**
 * Runs the body of a function that finds its argument as `input`. The script goes to the program's input,
 * so that paths and the texts of notifications don't show in the list of processes.
 */
async function runScript<Output>(body: string, input: unknown, env: NodeJS.ProcessEnv): Promise<Output> {
  const literal = JSON.stringify(input).replace(
    /[^ -~]/g,
    (sign) => `\\u${sign.charCodeAt(0).toString(16).padStart(4, "0")}`,
  );
  const script = `ObjC.import("AppKit"); JSON.stringify([((input) => {${body}})(${literal})]);`;
  return JSON.parse(await runProgram("osascript", ["-l", "JavaScript", "-"], { env, input: script }))[0];
}

/** Fails on a volume without a trash, where the file then stays. */
export async function trash(path: string, env: NodeJS.ProcessEnv): Promise<void> {
  const failure = await runScript<string | null>(
    `const error = $();
    const url = $.NSURL.fileURLWithPath(input);
    if ($.NSFileManager.defaultManager.trashItemAtURLResultingItemURLError(url, null, error)) return null;
    return ObjC.unwrap(error.localizedDescription) || "It could not be moved to the Trash";`,
    await existingPath(path),
    env,
  );
  if (failure !== null) throw new Error(failure);
}

/** macOS shows them as coming from Script Editor, and reports no click. */
export function openNotifications(env: NodeJS.ProcessEnv): Notifications {
  return {
    isAvailable: true,
    show({ title, body, isSilent }) {
      runScript(
        `const application = Application.currentApplication();
        application.includeStandardAdditions = true;
        application.displayNotification(input.body, input.options);`,
        { body, options: { withTitle: title, ...(!isSilent && { soundName: "default" }) } },
        env,
      ).catch((error: unknown) => console.error("A notification could not be shown.", error));
    },
  };
}

export async function hideOtherApplications(
  ownProcessIds: readonly number[],
  env: NodeJS.ProcessEnv,
): Promise<void> {
  // A method without arguments is called by naming it. Applications with the policy 0 are those in the Dock.
  await runScript(
    `for (const other of ObjC.unwrap($.NSWorkspace.sharedWorkspace.runningApplications)) {
      if (Number(other.activationPolicy) === 0 && !input.includes(Number(other.processIdentifier))) other.hide;
    }`,
    ownProcessIds,
    env,
  );
}

interface Displays {
  readonly pointer: Point;
  readonly displays: readonly (Area & { readonly workArea: Area })[];
}

export function openScreen(env: NodeJS.ProcessEnv): Screen {
  // Cocoa's y axis runs up from the bottom of the first display; ours runs down from its top.
  const read = () =>
    runScript<Displays>(
      `const screens = ObjC.unwrap($.NSScreen.screens);
      const top = screens[0].frame.size.height;
      const flip = ({ origin: { x, y }, size: { width, height } }) => ({ x, y: top - y - height, width, height });
      const { x, y } = $.NSEvent.mouseLocation;
      return {
        pointer: { x: Math.round(x), y: Math.round(top - y) },
        displays: screens.map((screen) => Object.assign(flip(screen.frame), { workArea: flip(screen.visibleFrame) })),
      };`,
      null,
      env,
    ).catch((error: unknown) => {
      console.error("The displays could not be read.", error);
      return undefined;
    });
  return {
    pointer: async () => (await read())?.pointer,
    workAreaNear: async (x, y) => nearestArea((await read())?.displays ?? [], { x, y })?.workArea,
  };
}
