import { constants, lstat, type Stats } from "node:fs";
import { access } from "node:fs/promises";
import { promisify } from "node:util";
import { createYielder } from "../../../shared/node/pause.ts";
import { inWholeNames, toInput, toNames, toPath } from "../../workspace/git/file-names.ts";
import type { GitOptions } from "../../workspace/git/run-git.ts";
import { listEmptyFolders } from "./empty-folders.ts";
import { recordPermissions } from "./permissions.ts";
import { messageWith } from "./snapshot-note.ts";
import type { SnapshotStore } from "./snapshot-store.ts";

/** More than this takes longer than anybody waits, and fills the disk. */
const mostNewBytes = 4 * 1024 ** 3;
/** Asking for all files at once would block the main process for seconds. */
const filesAtOnce = 256;
const namesAtOnce = 2_000;
const batchFiles = 50_000;
const batchBytes = 512 * 1024 ** 2;

export interface Snapshot {
  readonly id: string;
  /** Folders that are repositories of their own. What lies in them is left out. */
  readonly repositories: readonly string[];
  /** It holds files that no snapshot has held before. */
  readonly hasGrown: boolean;
}

/**
 * Snapshots the folder's present state, which is cheap if nothing has changed. Call it inside the store's
 * `inTurn`.
 */
export async function takeSnapshot(store: SnapshotStore, message: string): Promise<Snapshot> {
  const look = ["status", "--porcelain", "--no-renames", "--ignore-submodules=all", "--untracked-files=all"];
  const status: Buffer[] = [];
  const takenAt = Date.now();
  const listFolders = async () => ({
    input: messageWith(message, { takenAt, emptyFolders: await listEmptyFolders(store) }),
  });
  const [, unchanged] = await Promise.all([
    // Refreshing the index makes the next status faster.
    store.git([...look, "-z"], { env: { GIT_OPTIONAL_LOCKS: "1" }, onStdout: (chunk) => status.push(chunk) }),
    // Usually nothing has changed, and then this commit is the snapshot.
    listFolders().then((note) => store.find(["commit-tree", "-p", "HEAD", "HEAD^{tree}"], note)),
  ]);
  const { count, repositories, names, gone } = await readStatus(status);
  await takeOut(store, gone);
  await takeIn(store, names);

  let id = count === repositories.length ? unchanged : undefined;
  if (id === undefined) {
    const [tree, parent, note] = await Promise.all([
      readLine(store, ["write-tree", "--missing-ok"]),
      unchanged ? "HEAD" : store.findCommit("HEAD"),
      // The folders of new files are only now told from empty ones.
      listFolders(),
    ]);
    id = await readLine(store, ["commit-tree", ...(parent ? ["-p", parent] : []), tree], note);
  }
  await store.setHead(id);
  return { id, repositories, hasGrown: names.length > 0 };
}

/**
 * Returns the number of entries, the nested repositories, the changed files and the deleted ones. There can be tens
 * of thousands, so the output is neither joined nor read in one step.
 */
async function readStatus(output: readonly Buffer[]) {
  const pause = createYielder();
  const found = { count: 0, repositories: [] as string[], names: [] as string[], gone: [] as string[] };
  const read = inWholeNames((portion) => {
    // Each is two letters of state, a blank and the name.
    for (const entry of toNames(portion)) {
      found.count++;
      if (entry.endsWith("/")) found.repositories.push(entry.slice(3, -1));
      else if (entry[1] === "D") found.gone.push(entry.slice(3));
      else if (entry[1] !== " ") found.names.push(entry.slice(3));
    }
  });
  for (const chunk of output) {
    await pause();
    read(chunk);
  }
  return found;
}

/** A link may have taken the folder's place. Git refuses to look behind it, so it must not look at all. */
async function takeOut(store: SnapshotStore, names: readonly string[]): Promise<void> {
  if (names.length === 0) return;
  const pause = createYielder();
  await pause();
  await store.git(["update-index", "--force-remove", "-z", "--stdin"], {
    input: await inputFor(names, pause),
  });
}

async function takeIn(store: SnapshotStore, names: readonly string[]): Promise<void> {
  if (names.length === 0) return;
  const files: FoundFile[] = [];
  const pause = createYielder();
  for (let start = 0; start < names.length; start += filesAtOnce) {
    await pause();
    const portion = names.slice(start, start + filesAtOnce);
    files.push(...(await Promise.all(portion.map((name) => look(store.folder, name)))));
  }
  const size = files.reduce((sum, file) => sum + file.size, 0);
  if (size > mostNewBytes)
    throw new Error(`${Math.round(size / 1024 ** 3)} GB of new files are too much to keep`);
  await pause();
  const readable = files.filter(({ isReadable }) => isReadable);
  await pause();
  for (const batch of inBatches(readable)) {
    const input = await inputFor(
      batch.map(({ name }) => name),
      pause,
    );
    await store.git(["update-index", "--add", "--remove", "-z", "--stdin"], {
      input,
      // Larger files are not held in memory.
      settings: { "core.bigFileThreshold": "16m" },
    });
  }
  await recordPermissions(store.gitDir, files);
}

async function inputFor(names: readonly string[], pause: () => Promise<void>): Promise<Buffer> {
  const portions: Buffer[] = [];
  for (let start = 0; start < names.length; start += namesAtOnce) {
    await pause();
    // The empty name ends the portion's last one.
    portions.push(toInput([...names.slice(start, start + namesAtOnce), ""]));
  }
  const input = Buffer.concat(portions);
  await pause();
  return input;
}

/** Each batch finishes within git's timeout, and stays done if a later one fails. */
function inBatches(files: readonly FoundFile[]): readonly (readonly FoundFile[])[] {
  const batches: FoundFile[][] = [];
  let bytes = 0;
  for (const file of files) {
    const last = batches.at(-1);
    bytes += file.size;
    if (last && last.length < batchFiles && bytes < batchBytes) {
      last.push(file);
    } else {
      batches.push([file]);
      bytes = file.size;
    }
  }
  return batches;
}

interface FoundFile {
  readonly name: string;
  readonly size: number;
  /** Undefined for anything but a plain file. */
  readonly mode: number | undefined;
  /** An agent can't have changed an unreadable file either. */
  readonly isReadable: boolean;
}

/** The one of "node:fs/promises" takes twice as long, which tens of thousands of files make felt. */
const readStats = promisify(lstat);

async function look(folder: string, name: string): Promise<FoundFile> {
  const path = toPath(folder, name);
  const status: Stats | undefined = await readStats(path).catch(() => undefined);
  const isReadable = status === undefined || (await canBeRead(path, status));
  return { name, size: status?.size ?? 0, mode: status?.isFile() ? status.mode : undefined, isReadable };
}

async function canBeRead(path: string | Buffer, status: Stats): Promise<boolean> {
  // Git refuses pipes and devices.
  if (!status.isFile()) return status.isSymbolicLink() || status.isDirectory();
  if ((status.mode & 0o444) === 0o444) return true;
  return access(path, constants.R_OK).then(
    () => true,
    () => false,
  );
}

const readLine = async (
  store: SnapshotStore,
  args: readonly string[],
  options?: GitOptions,
): Promise<string> => (await store.git(args, options)).toString().trim();
