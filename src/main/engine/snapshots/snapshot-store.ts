import { mkdir, readdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import { applicationIdentity } from "../../workspace/git/first-commit.ts";
import { type GitOptions, runGit, runGitChecked } from "../../workspace/git/run-git.ts";

const longestCallMs = 60_000;
/**
 * Git returns its memory to the system after each file and fetches it again for the next, which takes most of
 * its time. This has the GNU C library keep up to 100 MB.
 */
export const keptMemory = { MALLOC_TRIM_THRESHOLD_: "100000000" };

/** Excluded from every snapshot, in addition to the folder's own ignore files. */
const exclude = [
  ...[".git/", "node_modules/", ".orvane/", ".next/", "dist/", "build/", "out/", ".venv/", "venv/"],
  ...["__pycache__/", ".cache/", "coverage/", "target/", ".DS_Store", "*.log", ".env", ".env.*", ".env*"],
];

/** Files are stored byte for byte. This overrides the folder's own attribute files. */
const attributes = "* -text -eol -filter -ident -working-tree-encoding -export-ignore -export-subst";

/**
 * The states of one working folder: a repository of our own, whose working tree the folder is. The person's
 * repository, if there is one, is neither read nor written.
 */
export class SnapshotStore {
  readonly folder: string;
  readonly gitDir: string;
  private readonly signal: AbortSignal;
  private lastTurn: Promise<unknown> = Promise.resolve();

  /** Distinguishes it from the stores of other folders. */
  get name(): string {
    return basename(this.gitDir, ".git");
  }

  constructor(folder: string, gitDir: string, signal: AbortSignal) {
    this.folder = folder;
    this.gitDir = gitDir;
    this.signal = signal;
  }

  /** Serialises operations that write. */
  inTurn<T>(work: () => Promise<T>): Promise<T> {
    return this.afterOthers(async () => {
      await this.prepare();
      return work();
    });
  }

  /** Deletes all snapshots, also when the working folder is gone. */
  remove(): Promise<void> {
    return this.afterOthers(() => rm(this.gitDir, { recursive: true, force: true }));
  }

  private afterOthers<T>(work: () => Promise<T>): Promise<T> {
    const turn = this.lastTurn.then(work);
    this.lastTurn = turn.catch(() => {});
    return turn;
  }

  /** Rejects with an `AbortError` when the application's end has interrupted git. */
  async git(args: readonly string[], options: GitOptions = {}): Promise<Buffer> {
    try {
      return await runGitChecked(this.folder, args, this.withOwn(options));
    } catch (error) {
      this.signal.throwIfAborted();
      throw error;
    }
  }

  /** The commit that a name stands for, if there is one. Also works when the working folder is gone. */
  async findCommit(name: string): Promise<string | undefined> {
    const args = ["rev-parse", "--verify", "--quiet", "--end-of-options", `${name}^{commit}`];
    const { code, stdout } = await runGit(this.gitDir, args, this.withOwn());
    return code === 0 ? stdout.toString().trim() : undefined;
  }

  /**
   * Like "git update-ref HEAD", but without the time that starting a process and flushing the file take. Git doesn't
   * flush the commit either.
   */
  async setHead(commit: string): Promise<void> {
    const branch = join(this.gitDir, "refs/heads/main");
    await writeFile(`${branch}.lock`, `${commit}\n`);
    await rename(`${branch}.lock`, branch);
  }

  /** Returns git's output line; undefined if git fails. */
  async find(args: readonly string[], options?: GitOptions): Promise<string | undefined> {
    const { code, stdout } = await runGit(this.folder, args, this.withOwn(options));
    return code === 0 ? stdout.toString().trim() : undefined;
  }

  withOwn(options: GitOptions = {}): GitOptions {
    return {
      timeoutMs: longestCallMs,
      signal: this.signal,
      ...options,
      gitDir: this.gitDir,
      settings: { ...settings, ...options.settings },
      env: { ...identity, ...keptMemory, ...options.env },
    };
  }

  private async prepare(): Promise<void> {
    const names: readonly string[] = await readdir(this.gitDir).catch(() => []);
    // Git makes this one last.
    if (!names.includes("objects")) {
      await mkdir(join(this.gitDir, "info"), { recursive: true, mode: 0o700 });
      // `setHead` writes branches as files.
      const options = { settings: { "init.defaultRefFormat": "files" } };
      await this.git(["init", "--quiet", "--template=", "--initial-branch=main"], options);
    }
    // Git was ended while it wrote.
    const locks = ["index.lock", "HEAD.lock", "refs/heads/main.lock"];
    for (const lock of locks) await rm(join(this.gitDir, lock), { force: true });
    await writeIfOther(join(this.gitDir, "info/exclude"), `${exclude.join("\n")}\n`);
    await writeIfOther(join(this.gitDir, "info/attributes"), `${attributes}\n`);
  }
}

const settings = {
  "core.autocrlf": "false",
  "core.logAllRefUpdates": "false",
  // Maintenance runs separately, when nobody is waiting.
  "maintenance.auto": "false",
};

const identity = Object.fromEntries(
  ["GIT_AUTHOR", "GIT_COMMITTER"].flatMap((role) => [
    [`${role}_NAME`, applicationIdentity["user.name"]],
    [`${role}_EMAIL`, applicationIdentity["user.email"]],
  ]),
);

async function writeIfOther(path: string, text: string): Promise<void> {
  const current = await readFile(path, "utf8").catch(() => undefined);
  if (current !== text) await writeFileAtomic(path, text);
}
