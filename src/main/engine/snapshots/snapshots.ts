/*
 * Keeps each folder's states as commits in a git repository of its own under the snapshots
 * directory. Each operation first gets the folder's store from `open`; those that write then work
 * inside that store's `inTurn`, while comparisons call git directly. The commit ids that
 * `snapshot` returns are what callers later hand back to compare, restore or copy. Two maps keyed
 * by the folder's path are shared by the methods: the open stores, and the nested repositories
 * that the latest snapshot found.
 */
import { createHash } from "node:crypto";
import { rename, rm } from "node:fs/promises";
import { join } from "node:path";
import type { FileChange } from "../../../shared/projects/changes.ts";
import type { SettingsStore } from "../../core/store/settings-store.ts";
import { toName } from "../../workspace/git/file-names.ts";
import { readChanges } from "../../workspace/git/repository-status.ts";
import { runGit } from "../../workspace/git/run-git.ts";
import type { FolderSnapshots } from "../engine-parts.ts";
import type { Work } from "../runs/work-log.ts";
import { findChangedRepositories } from "./changed-repositories.ts";
import { copySnapshot } from "./copy-snapshot.ts";
import { findFormerlyIgnored, isIgnoreFile } from "./formerly-ignored.ts";
import { joinHistory } from "./join-history.ts";
import { findOwnChanges, type OwnChanges } from "./own-changes.ts";
import { type RestoreOptions, restoreFiles, type Step } from "./restore-files.ts";
import { SnapshotStore } from "./snapshot-store.ts";
import { takeSnapshot } from "./take-snapshot.ts";

export interface SnapshotsOptions {
  readonly settings: Pick<SettingsStore, "snapshotsDir">;
  readonly trash: (path: string) => Promise<void>;
  /** Aborts running operations. */
  readonly signal: AbortSignal;
}

const longestTidyingMs = 10 * 60_000;

/** Keeps the states of the folders in which agents work, so that what a run has changed can be taken back. */
export class Snapshots implements FolderSnapshots {
  private readonly options: SnapshotsOptions;
  /**
   * Calls for the same folder must share one store, because `inTurn` is called on the store
   * object. The key is the path exactly as given, so two spellings of one path get separate
   * entries.
   */
  private readonly stores = new Map<string, SnapshotStore>();
  /** By folder, as the latest snapshot has found them. */
  private readonly repositories = new Map<string, readonly string[]>();

  constructor(options: SnapshotsOptions) {
    this.options = options;
  }

  async snapshot(folder: string, message: string): Promise<string> {
    const store = await this.open(folder);
    const { id, repositories, hasGrown } = await store.inTurn(() => takeSnapshot(store, message));
    this.repositories.set(folder, repositories);
    // Not awaited, so the caller has its id without waiting for the packing. `tidy` catches git's
    // errors itself, so a failure doesn't end up as an unhandled rejection.
    if (hasGrown) void this.tidy(store);
    return id;
  }

  async changes(folder: string, from: string, to: string): Promise<readonly FileChange[]> {
    const store = await this.open(folder);
    // `-r` descends into subfolders, `-z` leaves unusual file names unquoted, and the two formats
    // together give both the status and the line counts of each file.
    const output = await store.git(["diff-tree", "-r", "-z", "--raw", "--numstat", ...plainDiff, from, to]);
    const changes = readChanges(output.toString());
    // Files that were ignored at one end can look added or deleted if the ignore rules changed in
    // between. The search for them runs only if an ignore file is among the changes.
    const hasOtherRules = changes.some(({ path }) => isIgnoreFile(path));
    const spared = hasOtherRules ? await findFormerlyIgnored(store, from, to) : undefined;
    // Statuses without an A or D are reduced to M: a T, for a file that became a link, is reported
    // as M.
    return changes
      .filter(({ path }) => !spared?.has(toName(path)))
      .map((change) => ({
        ...change,
        status: /[AD]/.test(change.status) ? change.status : "M",
      }));
  }

  async ownChanges(folder: string, before: string, after: string, work: Work): Promise<OwnChanges> {
    return findOwnChanges(await this.open(folder), before, after, work);
  }

  async diff(folder: string, from: string, to: string): Promise<string> {
    const store = await this.open(folder);
    // No context lines are included, and the fixed colour and prefix options keep a user's git
    // configuration from altering the format.
    const format = ["--patch", "--unified=0", "--no-color", "--src-prefix=a/", "--dst-prefix=b/"];
    // Of a huge diff, the beginning is enough.
    const { stdout } = await runGit(
      folder,
      ["diff-tree", "-r", ...format, ...plainDiff, from, to],
      store.withOwn(),
    );
    return stdout.toString();
  }

  /**
   * Without an earlier `snapshot` of this folder by this object, the list is empty.
   */
  changedRepositories(folder: string, since: number): Promise<readonly string[]> {
    return findChangedRepositories(folder, this.repositories.get(folder) ?? [], since);
  }

  async has(folder: string, id: string): Promise<boolean> {
    return (await (await this.open(folder)).findCommit(id)) !== undefined;
  }

  async restore(
    folder: string,
    steps: readonly Step[],
    options: Omit<RestoreOptions, "trash">,
  ): Promise<readonly string[]> {
    const store = await this.open(folder);
    // `trash` comes after the spread, so the one given to the constructor wins.
    return store.inTurn(() => restoreFiles(store, steps, { ...options, trash: this.options.trash }));
  }

  async copyTo(folder: string, id: string, destination: string): Promise<void> {
    const [from, to] = await Promise.all([this.open(folder), this.open(destination)]);
    await to.inTurn(() => copySnapshot(from, id, to));
  }

  /** For a task that moves to another folder, so that its earlier runs can be undone there. */
  async carryOver(folder: string, destination: string): Promise<void> {
    const [from, to] = await Promise.all([this.open(folder), this.open(destination)]);
    await to.inTurn(() => joinHistory(from, to));
  }

  /** For a folder that was itself moved. */
  async move(folder: string, destination: string): Promise<void> {
    const [from, to] = await Promise.all([this.open(folder), this.open(destination)]);
    if (!(await from.findCommit("HEAD"))) return;
    // Renaming would throw away the destination's own history, so two existing histories are
    // joined instead. This returns before the source's turn is taken.
    if (await to.findCommit("HEAD")) return this.carryOver(folder, destination);
    await from.inTurn(async () => {
      // The destination has no commit at this point. Its directory must go first, since a rename
      // onto a directory with content fails; `force` accepts that it may not exist.
      await rm(to.gitDir, { recursive: true, force: true });
      await rename(from.gitDir, to.gitDir);
    });
  }

  async discard(folder: string): Promise<void> {
    // The entries are forgotten only after the removal succeeded, so after a failure the same
    // store stays in use.
    await (await this.open(folder)).remove();
    this.stores.delete(folder);
    this.repositories.delete(folder);
  }

  private async open(folder: string): Promise<SnapshotStore> {
    // The name depends on nothing but the path, so a later session finds the same repository
    // again. Sixteen hex digits keep 64 bits of the hash.
    const name = createHash("sha1").update(folder).digest("hex").slice(0, 16);
    const { settings, signal } = this.options;
    const gitDir = join(await settings.snapshotsDir(), `${name}.git`);
    // Nothing is awaited between this lookup and the `set` below. Two simultaneous calls for a new
    // folder therefore end up with the same store.
    const store = this.stores.get(folder) ?? new SnapshotStore(folder, gitDir, signal);
    this.stores.set(folder, store);
    return store;
  }

  /** Packs thousands of small files into one. Git does so only when it is worth it. */
  private async tidy(store: SnapshotStore): Promise<void> {
    // Without detaching, git packs in the foreground, so the store's turn lasts until the packing
    // is over. One thread keeps the load low.
    const settings = { "gc.autoDetach": "false", "pack.threads": "1" };
    try {
      await store.inTurn(() =>
        store.git(["gc", "--auto", "--quiet"], { settings, timeoutMs: longestTidyingMs }),
      );
    } catch (error) {
      // An abort ends the packing on purpose and is not worth a message. Other failures are only
      // logged, as no caller waits for the result.
      if (!this.options.signal.aborted)
        console.error(`The snapshots of ${store.folder} were not tidied`, error);
    }
  }
}

/**
 * Keeps configured diff programs and text converters from running. A renamed file appears as one
 * deletion and one addition.
 */
const plainDiff = ["--no-ext-diff", "--no-textconv", "--no-renames"];
