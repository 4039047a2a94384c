/*
 * Finds out whether this computer has what a helper needs, by looking for files and asking the
 * session bus. What is absent gives false or undefined and not an error, so callers can treat the
 * answer as plain availability.
 */
import { access, realpath } from "node:fs/promises";
import { delimiter, join } from "node:path";
import { Bus } from "../../../desktop/linux/bus.ts";
import { sessionBusAddress } from "../../../desktop/linux/bus-address.ts";
import { BusError } from "../../../desktop/linux/bus-error.ts";

const bundleName = "Tavrino Computer Helper.app";
const busTimeoutMs = 5_000;
/** Debian packages each of them apart from the compiler. */
const monoLibraries = ["WindowsBase.dll", "System.Drawing.dll", "System.Web.Extensions.dll"];

export const exists = (path: string): Promise<boolean> =>
  access(path).then(
    () => true,
    () => false,
  );

async function firstExisting(paths: readonly string[]): Promise<string | undefined> {
  // All paths are checked at once, yet the earliest in the list wins. If none exists, indexOf
  // gives -1, and the entry at -1 is undefined.
  return paths[(await Promise.all(paths.map(exists))).indexOf(true)];
}

/** Windows 10 or later. */
export const isRecentWindows = (release: string): boolean => Number.parseInt(release, 10) >= 10;

/** Returns undefined before macOS 14, whose kernel has the release 23. */
export async function findMacBundle(
  release: string,
  folders: readonly string[],
): Promise<string | undefined> {
  if (Number.parseInt(release, 10) < 23) return undefined;
  return firstExisting(folders.map((folder) => join(folder, bundleName)));
}

export async function hasMono(env: NodeJS.ProcessEnv): Promise<boolean> {
  // An empty entry is dropped, because joining it with a name would give a path relative to the
  // current folder.
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean);
  const find = (name: string) => firstExisting(folders.map((folder) => join(folder, name)));
  const [mono, compiler] = await Promise.all([find("mono"), find("mcs")]);
  if (mono === undefined || compiler === undefined) return false;
  // Links are resolved first, since the libraries lie beside the real program. From
  // /usr/bin/mono-sgen the path leads to /usr/lib/mono/4.5.
  const libraries = join(await realpath(mono), "../../lib/mono/4.5");
  return !(await Promise.all(monoLibraries.map((name) => exists(join(libraries, name))))).includes(false);
}

export async function hasAccessibilityBus(env: NodeJS.ProcessEnv): Promise<boolean> {
  const bus = await Bus.open(sessionBusAddress(env) ?? "", busTimeoutMs);
  if (!bus) return false;
  try {
    const launcher = { destination: "org.a11y.Bus", path: "/org/a11y/bus", interface: "org.a11y.Bus" };
    // The address itself isn't used: a reply is enough to show that the accessibility bus can be
    // had.
    await bus.call({ ...launcher, member: "GetAddress", answers: "s", timeoutMs: busTimeoutMs });
    return true;
  } catch (error) {
    // Only a failure on the bus means "not available". Any other error is passed on, and the
    // connection is closed in each case.
    if (error instanceof BusError) return false;
    throw error;
  } finally {
    bus.close();
  }
}
