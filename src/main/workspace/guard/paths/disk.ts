import { lstat, readdir, readFile, stat } from "node:fs/promises";
import { resolve } from "node:path";
import { setImmediate } from "node:timers/promises";
import { realPathAllowingMissing, resolveQuickly } from "../../../../shared/node/paths.ts";
import { findProcessLink } from "./process-links.ts";

/**
 * What the guard's rules may ask about the disk. They do no I/O themselves: `withDisk` records each question
 * that has no answer yet, looks up the answers, and runs the rules again.
 */
export interface Disk {
  /**
   * The path with all links resolved and ".." taken as the system takes it: `link/..` is the folder
   * above the link's target. Of a path that does not exist, the part that exists is resolved. A path that
   * leads through what another process has open ends there: "/proc/1/cwd".
   */
  realPath(path: string): string;
  /** What the path leads to, links followed; undefined when there is nothing. */
  entry(path: string): DiskEntry | undefined;
  /** The folder's entries, hidden ones included; empty if it can't be read. */
  names(folder: string): readonly string[];
  /** Those of the names that are symbolic links. */
  links(folder: string): readonly string[];
  /** The text of a small file; empty when there is none. */
  text(path: string): string;
  /** True when git, started in the folder, could run a program that the repository names. */
  hasRiskyGitConfig(folder: string): boolean;
}

interface DiskEntry {
  readonly kind: "file" | "folder" | "other";
  readonly size: number;
  /** Whether any executable bit is set. */
  readonly executable: boolean;
}

/** Runs the rules until all their questions are answered, and returns their final result. */
export async function withDisk<Result>(
  hasRiskyGitConfig: (folder: string) => boolean | Promise<boolean>,
  judge: (disk: Disk) => Result | Promise<Result>,
): Promise<Result> {
  const realPaths = answers(findRealPath, resolveQuickly);
  const entries = answers(findEntry, () => undefined);
  const names = answers(findNames, () => []);
  const links = answers(findLinks, () => []);
  const texts = answers(findText, () => "");
  const gitConfigs = answers(
    async (folder) => hasRiskyGitConfig(folder),
    () => false,
  );
  const all = [realPaths, entries, names, links, texts, gitConfigs];
  const disk: Disk = {
    realPath: realPaths.to,
    entry: entries.to,
    names: names.to,
    links: links.to,
    text: texts.to,
    hasRiskyGitConfig: gitConfigs.to,
  };
  for (;;) {
    const result = await judge(disk);
    const wereOpen = await Promise.all(all.map((each) => each.find()));
    if (!wereOpen.includes(true)) return result;
  }
}

/** Thousands at once would block the main process. */
const lookUpsAtOnce = 64;

/**
 * `meanwhile` is a placeholder that lets the rules continue and ask more; the result of that pass is
 * discarded.
 */
function answers<Answer>(lookUp: (path: string) => Promise<Answer>, meanwhile: (path: string) => Answer) {
  const known = new Map<string, { readonly answer: Answer }>();
  const open = new Set<string>();
  return {
    to(path: string): Answer {
      const found = known.get(path);
      if (found) return found.answer;
      open.add(path);
      return meanwhile(path);
    },
    /** Returns whether there were open questions. */
    async find(): Promise<boolean> {
      const paths = [...open];
      open.clear();
      for (let start = 0; start < paths.length; start += lookUpsAtOnce) {
        if (start > 0) await setImmediate();
        const portion = paths.slice(start, start + lookUpsAtOnce);
        await Promise.all(portion.map(async (path) => known.set(path, { answer: await lookUp(path) })));
      }
      return paths.length > 0;
    },
  };
}

// The agent's tools can't read an unreadable path either, so a failure here is not an error.

async function findRealPath(path: string): Promise<string> {
  const realPath = await realPathAllowingMissing(path).catch(() => resolve(path));
  return realPath === path ? path : ((await findProcessLink(path)) ?? realPath);
}

async function findEntry(path: string): Promise<DiskEntry | undefined> {
  const status = await stat(path).catch(() => undefined);
  return (
    status && {
      kind: status.isFile() ? "file" : status.isDirectory() ? "folder" : "other",
      size: status.size,
      executable: (status.mode & 0o111) !== 0,
    }
  );
}

const findNames = (folder: string): Promise<readonly string[]> => readdir(folder).catch(() => []);

async function findLinks(folder: string): Promise<readonly string[]> {
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  return entries.filter((entry) => entry.isSymbolicLink()).map((entry) => entry.name);
}

async function findText(path: string): Promise<string> {
  const status = await lstat(path).catch(() => undefined);
  return status?.isFile() && status.size <= 128_000 ? readFile(path, "utf8").catch(() => "") : "";
}
