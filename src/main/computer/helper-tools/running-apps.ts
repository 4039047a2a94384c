import { setTimeout as wait } from "node:timers/promises";
import { errorCode } from "../../../shared/errors.ts";
import { isProcessAlive } from "../../../shared/node/is-process-alive.ts";
import type { ComputerHelper } from "../helper/computer-helper.ts";
import { ComputerHelperError } from "../helper/json-rpc.ts";
import {
  appList,
  type HelperAppSummary,
  type HelperWindowSummary,
  type WindowTarget,
} from "./helper-records.ts";

/** The helper, and the signal that ends one tool call's use of it. */
export interface HelperUse {
  readonly helper: Pick<ComputerHelper, "call" | "isOwnProcess">;
  readonly signal?: AbortSignal;
}

export interface NewWindow {
  readonly app: HelperAppSummary;
  readonly window: HelperWindowSummary;
}

const pollMs = 400;

/** Front-most first, without the application itself. */
export async function listComputerApps({ helper, signal }: HelperUse): Promise<readonly HelperAppSummary[]> {
  const apps = appList.parse(await helper.call("list_apps", {}, { signal }));
  return apps.filter(({ pid }) => !helper.isOwnProcess(pid));
}

export async function launchApp({ helper, signal }: HelperUse, app: string): Promise<void> {
  await helper.call("launch_app", { app }, { timeoutMs: 30_000, signal });
}

/** By name, id or the unique beginning of a name. Waits for an app that is still starting. */
export async function findRunningApp(
  use: HelperUse,
  name: string,
  waitMs = 6_000,
): Promise<HelperAppSummary> {
  const key = name.trim().toLowerCase();
  let deadline: number | undefined;
  for (;;) {
    const apps = await listComputerApps(use);
    // The first list may have had to wait for the helper's start.
    deadline ??= Date.now() + waitMs;
    const begun = apps.filter((app) => app.name.toLowerCase().startsWith(key));
    const match = apps.find((app) => isCalled(app, [key])) ?? (begun.length === 1 ? begun[0] : undefined);
    const isOver = Date.now() >= deadline;
    if (match && (match.windows.length > 0 || isOver)) return match;
    if (isOver) {
      throw new ComputerHelperError(
        `${name} is not running. Open it first with computer_apps (open: "${name}").`,
      );
    }
    await wait(pollMs, undefined, { signal: use.signal });
  }
}

/** An app that was started twice is listed once, with the process that is in front. */
export const isSameApp = (one: HelperAppSummary, other: HelperAppSummary): boolean =>
  one.pid === other.pid || (one.name === other.name && one.bundleId === other.bundleId);

const isCalled = ({ name, bundleId }: HelperAppSummary, keys: readonly string[]): boolean =>
  keys.includes(name.toLowerCase()) || keys.includes(bundleId.toLowerCase());

/**
 * Window 0 is whichever is in front at each step, such as a dialog that the last step opened. Any other is
 * named by its id, because acting on it changes its place.
 */
export function targetIn({ name, pid, windows }: HelperAppSummary, window: number): WindowTarget {
  const listed = windows.find((each) => each.window === window);
  if (!listed && window !== 0) {
    const numbers = windows.map((each) => `${each.window} "${each.title}"`).join(", ");
    throw new ComputerHelperError(`${name} has no window ${window}; its windows: ${numbers || "none"}`);
  }
  const id = window === 0 ? undefined : listed?.id;
  return { pid, window, ...(id !== undefined && { window_id: id }) };
}

/** Keeps looking only while an app has appeared that shows no window yet. */
export async function detectNewWindow(
  use: HelperUse,
  before: readonly HelperAppSummary[],
): Promise<NewWindow | undefined> {
  for (let poll = 0; poll < 8; poll++) {
    if (poll > 0) await wait(pollMs, undefined, { signal: use.signal });
    const apps = await listComputerApps(use).catch(unlessStopped(use, []));
    const earlier = (app: HelperAppSummary) => before.find((other) => isSameApp(other, app));
    for (const app of apps) {
      const window = findNewWindow(app, earlier(app));
      if (window) return { app, window };
    }
    if (apps.every(earlier)) break;
  }
  return undefined;
}

function findNewWindow({ windows }: HelperAppSummary, earlier: HelperAppSummary | undefined) {
  const shown = windows.filter(({ minimized }) => !minimized);
  if (!earlier) return shown[0];
  if (windows.length <= earlier.windows.length) return undefined;
  const wasThere = ({ id, title }: HelperWindowSummary) =>
    earlier.windows.some((old) => (id === undefined ? old.title === title : old.id === id));
  return shown.find((window) => window.title !== "" && !wasThere(window));
}

/** For a read that the call can do without: its failure gives the fallback. */
export const unlessStopped =
  <Fallback>({ signal }: HelperUse, fallback: Fallback) =>
  (): Fallback => {
    signal?.throwIfAborted();
    return fallback;
  };

/** Ends the apps with these names or ids, and waits until they have gone. */
export async function quitMatchingApps(
  use: HelperUse,
  names: readonly string[],
  waitMs = 6_000,
): Promise<void> {
  const keys = names.map((name) => name.trim().toLowerCase()).filter(Boolean);
  if (keys.length === 0) return;
  // A signal to "process" 0 would go to our own group.
  const matching = async () =>
    (await listComputerApps(use)).filter((app) => app.pid > 0 && isCalled(app, keys)).map(({ pid }) => pid);
  const pids = new Set<number>();
  const deadline = Date.now() + waitMs;
  for (;;) {
    // An app that was started twice is listed with one process at a time.
    const listed = await matching();
    for (const pid of listed) if (!pids.has(pid)) terminate(pid);
    for (const pid of listed) pids.add(pid);
    if (pids.size === 0) return;
    if (Date.now() >= deadline || (listed.length === 0 && ![...pids].some(isProcessAlive))) break;
    await wait(300);
  }
  await wait(1_000);
}

function terminate(pid: number): void {
  try {
    process.kill(pid, "SIGTERM");
  } catch (error) {
    // It has ended by itself, or is not ours to end.
    if (errorCode(error) === undefined) throw error;
  }
}

export const formatAppList = (apps: readonly HelperAppSummary[]): string =>
  apps
    .flatMap(({ name, active, bundleId, windows }) => [
      `${name}${active ? " (front)" : ""} [${bundleId}]`,
      ...(windows.length > 0 ? windows.map(formatWindow) : ["    (no open windows)"]),
    ])
    .join("\n");

const formatWindow = ({ window, title, size, minimized }: HelperWindowSummary): string =>
  `    window ${window}: "${title}"${size ? ` ${size.join("×")}` : ""}${minimized ? " (minimized)" : ""}`;
