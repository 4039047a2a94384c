import { readlink } from "node:fs/promises";
import { dirname, join } from "node:path";

const processLink = /^\/proc\/[^/]+(?:\/task\/[^/]+)?\/(?:cwd|root|fd|map_files)$/;

/** As many as the system follows. */
const maxLinks = 40;

/**
 * Returns the per-process link through which the path leads, such as "/proc/self/cwd". It resolves
 * differently in each process, so its target here says nothing about the agent's command.
 */
export async function findProcessLink(path: string): Promise<string | undefined> {
  if (process.platform !== "linux") return undefined;
  const names = path.split("/");
  let links = 0;
  let at = "/";
  for (let name = names.shift(); name !== undefined; name = names.shift()) {
    if (name === "..") at = dirname(at);
    if (name === "" || name === "." || name === "..") continue;
    const next = join(at, name);
    if (processLink.test(next)) return next;
    // "/proc/self" leads to a number that is another one for each process.
    const target = at === "/proc" ? undefined : await readlink(next).catch(() => undefined);
    if (target === undefined || ++links > maxLinks) {
      at = next;
    } else {
      if (target.startsWith("/")) at = "/";
      names.unshift(...target.split("/"));
    }
  }
  return undefined;
}

/** A process's open files and environment can contain anything, including keys. */
export const isInProcess = (path: string): boolean =>
  /^\/proc\/(?!(?:thread-)?self\/fd(?:\/|$))[^/]+(?:\/task\/[^/]+)?\/(?:cwd|root|fd|map_files|environ|mem)(?:\/|$)/.test(
    path,
  );
