import { chmod, lstat, mkdir } from "node:fs/promises";
import { foldersAbove, toInput, toNames, toPath, toText } from "../../workspace/git/file-names.ts";
import { findObstacle, makePlace, moveAway, removeEmptyFolders } from "../../workspace/git/make-place.ts";
import { withExecutable } from "../../workspace/git/preserve-permissions.ts";
import { runGit } from "../../workspace/git/run-git.ts";
import { findFormerlyIgnored, isIgnoreFile } from "./formerly-ignored.ts";
import { readPermissions } from "./permissions.ts";
import { readNote } from "./snapshot-note.ts";
import type { SnapshotStore } from "./snapshot-store.ts";
import { takeSnapshot } from "./take-snapshot.ts";

/** From one snapshot to another: back to the state before a run, or forward again. */
export interface Step {
  readonly from: string;
  readonly to: string;
  /** Whether somebody else may have made the change of this file. It then counts as a conflict. */
  readonly isUncertain?: (path: string) => boolean;
  /**
   * Marks a run that is itself not to be taken back. It only tells what the files of the other steps, which come
   * first, go back to: not to what an undone run has made, unless that was kept by one after it.
   */
  readonly kind?: "undone" | "kept";
}

export interface RestoreOptions {
  /** Also files that somebody has changed since. Those go to the trash first. */
  readonly force: boolean;
  /** It can't be redone. Everything that it replaces goes to the trash then, unless a commit holds it. */
  readonly isFinal?: boolean;
  readonly trash: (path: string) => Promise<void>;
}

/** A file's mode and object id, as git names them. Empty for a missing file. */
type FileState = string;

interface PlannedFile {
  readonly name: string;
  /** The state that the steps expect to find. */
  readonly expected: FileState;
  readonly target: FileState;
  readonly isUncertain: boolean;
  /** A run that stays has made the target. */
  readonly isSettled?: boolean;
}

/** A folder's files, by name. */
type Files<T> = ReadonlyMap<string, T>;

/**
 * Gives the files that these steps change their final state, and leaves all others alone. Returns the files
 * that were changed by someone else since; unless forced, nothing happens if there are any.
 */
export async function restoreFiles(
  store: SnapshotStore,
  steps: readonly Step[],
  { force, isFinal = false, trash }: RestoreOptions,
): Promise<readonly string[]> {
  const planned = await planFiles(store, steps);
  const folders = await planFolders(store, steps);
  // The present state is snapshotted first, so that it can be recovered.
  await takeSnapshot(store, "before restore");
  const present = await listPresent(store);
  const conflicts = await findConflicts(store.folder, planned, present);
  if (conflicts.size > 0 && !force) return [...conflicts].map(toText);

  const changing = [...planned.values()].filter(({ name, target }) => (present.get(name) ?? "") !== target);
  const writing = changing.filter(({ target }) => target);
  const leaving = changing.filter(({ target }) => !target).map(({ name }) => name);
  const permissions = await permissionsOf(store, writing, present);
  const committed = isFinal && writing.length > 0 ? await listCommitted(store.folder) : undefined;
  const isLost = (name: string) => committed !== undefined && committed.get(name) !== present.get(name);
  const replaced = writing.map(({ name }) => name).filter((name) => conflicts.has(name) || isLost(name));
  for (const name of [...leaving, ...replaced]) {
    if (present.has(name)) await moveAway(store.folder, name, trash);
  }
  const needed = new Set(writing.flatMap(({ name }) => foldersAbove(name)));
  const emptied = [...leaving.flatMap(foldersAbove), ...folders.keys()];
  await removeEmptyFolders(
    store.folder,
    emptied.filter((name) => !folders.get(name) && !needed.has(name)),
  );
  for (const { name } of writing) await makePlace(store.folder, name, present, trash);
  await write(store, writing);
  for (const [name, isThere] of folders) if (isThere) await makeFolder(toPath(store.folder, name));
  for (const [name, mode] of permissions) await chmod(toPath(store.folder, name), mode);
  await takeSnapshot(store, "after restore");
  return [...conflicts].map(toText);
}

async function planFiles(store: SnapshotStore, steps: readonly Step[]): Promise<Files<PlannedFile>> {
  const files = new Map<string, PlannedFile>();
  for (const step of steps) {
    const { from, to } = step;
    const fields = toNames(await store.git(["diff-tree", "-r", "-z", "--raw", "--no-renames", from, to]));
    const spared = fields.some(isIgnoreFile) ? await findSpared(store, step) : undefined;
    for (let at = 0; at < fields.length; at += 2) {
      const [fromMode = "", toMode = "", fromId = "", toId = ""] = fields[at]?.slice(1).split(" ") ?? [];
      const name = fields[at + 1] ?? "";
      if (spared?.has(name)) continue;
      const [state, target] = [toState(fromMode, fromId), toState(toMode, toId)];
      const known = files.get(name);
      if (step.kind) {
        if (!known || known.isSettled) continue;
        if (step.kind === "kept") files.set(name, { ...known, isSettled: true });
        else if (known.target === state) files.set(name, { ...known, target });
        continue;
      }
      // Between two runs, somebody else may have changed it.
      const isUncertain =
        known !== undefined && (known.isUncertain || known.target !== state)
          ? true
          : Boolean(step.isUncertain?.(toText(name)));
      files.set(name, { name, expected: known?.expected ?? state, target, isUncertain });
    }
  }
  return files;
}

async function findSpared(store: SnapshotStore, { from, to }: Step): Promise<ReadonlySet<string>> {
  const [{ takenAt }, target] = await Promise.all([readNote(store, from), readNote(store, to)]);
  return takenAt < target.takenAt
    ? findFormerlyIgnored(store, from, to)
    : findFormerlyIgnored(store, to, from);
}

/**
 * Whether a folder that holds no file exists after the steps. Those that they neither make nor remove have no
 * entry.
 */
async function planFolders(store: SnapshotStore, steps: readonly Step[]): Promise<Files<boolean>> {
  const plan = new Map<string, boolean>();
  for (const { from, to } of steps) {
    const notes = await Promise.all([readNote(store, from), readNote(store, to)]);
    const [before, after] = notes.map(({ emptyFolders }) => emptyFolders && new Set(emptyFolders));
    if (!before || !after) continue;
    for (const name of before) if (!after.has(name)) plan.set(name, false);
    for (const name of after) if (!before.has(name)) plan.set(name, true);
  }
  return plan;
}

const toState = (mode: string, id: string): FileState => (mode === "000000" ? "" : `${mode} ${id}`);

/** As the latest snapshot holds them. */
const listPresent = async (store: SnapshotStore): Promise<Files<FileState>> =>
  readList(await store.git(["ls-files", "--stage", "-z"], longList));

/** As the person's last commit holds them. */
async function listCommitted(folder: string): Promise<Files<FileState>> {
  const { code, stdout } = await runGit(folder, ["ls-tree", "-r", "-z", "HEAD"], longList);
  return readList(code === 0 ? stdout : Buffer.alloc(0));
}

const longList = { maxBytes: 1024 ** 3 };

const readList = (output: Buffer): Files<FileState> =>
  new Map(
    toNames(output).map((line) => {
      const [, mode = "", id = ""] = /^(\d+) (?:[a-z]+ )?([0-9a-f]+)/.exec(line) ?? [];
      return [line.slice(line.indexOf("\t") + 1), toState(mode, id)];
    }),
  );

async function findConflicts(
  folder: string,
  planned: Files<PlannedFile>,
  present: Files<FileState>,
): Promise<ReadonlySet<string>> {
  const conflicts = new Set<string>();
  for (const { name, expected, target, isUncertain } of planned.values()) {
    const state = present.get(name) ?? "";
    if (state === target) continue;
    if (isUncertain || state !== expected) conflicts.add(name);
    else if (target) {
      const obstacle = await findObstacle(folder, name, present);
      if (obstacle && !leaves(obstacle)) conflicts.add(name);
    }
  }
  return conflicts;

  /**
   * Whether the steps remove the obstacle. For a folder, that means everything in it that a snapshot holds.
   */
  function leaves(obstacle: string): boolean {
    if (planned.get(obstacle)?.target === "") return true;
    const inside = [...present.keys()].filter((name) => name.startsWith(`${obstacle}/`));
    return inside.length > 0 && inside.every((name) => planned.get(name)?.target === "");
  }
}

/** Git knows only whether a file can be run. */
async function permissionsOf(
  store: SnapshotStore,
  files: readonly PlannedFile[],
  present: Files<FileState>,
): Promise<Files<number>> {
  const known = await readPermissions(store.gitDir);
  const permissions = new Map<string, number>();
  for (const { name, target } of files) {
    if (!target.startsWith("100")) continue;
    // A link in the folder's place could lead to another file of that name.
    const status = present.has(name)
      ? await lstat(toPath(store.folder, name)).catch(() => undefined)
      : undefined;
    const mode = status?.isFile() ? status.mode & 0o777 : known.get(name);
    if (mode === undefined) continue;
    permissions.set(name, withExecutable(mode, target.startsWith("100755")));
  }
  return permissions;
}

/** Whatever has taken its place meanwhile is left alone. */
const makeFolder = (path: string | Buffer): Promise<unknown> =>
  mkdir(path, { recursive: true }).catch(() => {});

async function write(store: SnapshotStore, files: readonly PlannedFile[]): Promise<void> {
  if (files.length === 0) return;
  const entries = files.map(({ name, target }) => `${target}\t${name}`);
  // Each entry ends with a NUL here, the last one, too.
  await store.git(["update-index", "--replace", "-z", "--index-info"], { input: toInput([...entries, ""]) });
  const names = files.map(({ name }) => name);
  await store.git(["checkout-index", "--force", "--index", "-z", "--stdin"], { input: toInput(names) });
}
