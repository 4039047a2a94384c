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

export interface DiskEntry {
  readonly kind: "file" | "folder" | "other";
  readonly size: number;
  /** Whether any executable bit is set. */
  readonly executable: boolean;
}

/** Paths by what is asked about them. */
type DiskQuestions = { readonly [Kind in keyof Disk]: readonly string[] };
/** The answers, in the order of the questions. */
type DiskAnswers = { readonly [Kind in keyof Disk]: readonly ReturnType<Disk[Kind]>[] };
export type DiskReader = (questions: DiskQuestions) => Promise<DiskAnswers>;

/** Runs the rules until all their questions are answered, and returns their final result. */
export async function withDiskOf<Result>(
  read: DiskReader,
  judge: (disk: Disk) => Result | Promise<Result>,
): Promise<Result> {
  const realPath = answers(resolveQuickly);
  const entry = answers<DiskEntry | undefined>(() => undefined);
  const names = answers<readonly string[]>(() => []);
  const links = answers<readonly string[]>(() => []);
  const text = answers(() => "");
  const hasRiskyGitConfig = answers(() => false);
  const all = { realPath, entry, names, links, text, hasRiskyGitConfig };
  const disk: Disk = {
    realPath: realPath.to,
    entry: entry.to,
    names: names.to,
    links: links.to,
    text: text.to,
    hasRiskyGitConfig: hasRiskyGitConfig.to,
  };
  for (;;) {
    const result = await judge(disk);
    if (Object.values(all).every(({ open }) => open.size === 0)) return result;
    const found = await read({
      realPath: [...realPath.open],
      entry: [...entry.open],
      names: [...names.open],
      links: [...links.open],
      text: [...text.open],
      hasRiskyGitConfig: [...hasRiskyGitConfig.open],
    });
    realPath.learn(found.realPath);
    entry.learn(found.entry);
    names.learn(found.names);
    links.learn(found.links);
    text.learn(found.text);
    hasRiskyGitConfig.learn(found.hasRiskyGitConfig);
  }
}

/**
 * `meanwhile` is a placeholder that lets the rules continue and ask more; the result of that pass is
 * discarded.
 */
function answers<Answer>(meanwhile: (path: string) => Answer) {
  const known = new Map<string, { readonly answer: Answer }>();
  const open = new Set<string>();
  return {
    open,
    to(path: string): Answer {
      const found = known.get(path);
      if (found) return found.answer;
      open.add(path);
      return meanwhile(path);
    },
    /** Takes the answers to the open questions. */
    learn(found: readonly Answer[]): void {
      [...open].forEach((path, index) => {
        known.set(path, { answer: found[index] as Answer });
      });
      open.clear();
    },
  };
}

/** The same for the disk of this computer. */
export const withDisk = <Result>(
  hasRiskyGitConfig: (folder: string) => boolean | Promise<boolean>,
  judge: (disk: Disk) => Result | Promise<Result>,
): Promise<Result> =>
  withDiskOf(async (questions) => {
    const [realPath, entry, names, links, text, risky] = await Promise.all([
      inPortions(questions.realPath, findRealPath),
      inPortions(questions.entry, findEntry),
      inPortions(questions.names, findNames),
      inPortions(questions.links, findLinks),
      inPortions(questions.text, findText),
      inPortions(questions.hasRiskyGitConfig, async (folder) => hasRiskyGitConfig(folder)),
    ]);
    return { realPath, entry, names, links, text, hasRiskyGitConfig: risky };
  }, judge);

/** Thousands at once would block the main process. */
const lookUpsAtOnce = 64;

async function inPortions<Answer>(
  paths: readonly string[],
  lookUp: (path: string) => Promise<Answer>,
): Promise<readonly Answer[]> {
  const found: Answer[] = [];
  for (let start = 0; start < paths.length; start += lookUpsAtOnce) {
    if (start > 0) await setImmediate();
    found.push(...(await Promise.all(paths.slice(start, start + lookUpsAtOnce).map(lookUp))));
  }
  return found;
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
