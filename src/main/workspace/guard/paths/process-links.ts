import { readlink } from "node:fs/promises";
import { dirname, join } from "node:path";

const processLink = /^\/proc\/[^/]+(?:\/task\/[^/]+)?\/(?:cwd|root|fd|map_files)$/;

/** As many as the system follows. */
const maxLinks = 40;

/**
 * The link of a process through which the path leads, such as "/proc/self/cwd". It leads every process
 * somewhere else, so what this one finds there tells nothing about another.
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

/** What a process has open, and its variables: there can be anything in them, also keys. */
export const isInProcess = (path: string): boolean =>
  /^\/proc\/(?!(?:thread-)?self\/fd(?:\/|$))[^/]+(?:\/task\/[^/]+)?\/(?:cwd|root|fd|map_files|environ|mem)(?:\/|$)/.test(
    path,
  );
