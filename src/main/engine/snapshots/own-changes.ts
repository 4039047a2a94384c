import { createHash, randomUUID } from "node:crypto";
import type { Stats } from "node:fs";
import { chmod, lstat, rm, stat } from "node:fs/promises";
import { join } from "node:path";
import { createYielder } from "../../../shared/node/pause.ts";
import { foldersAbove, toInput, toNames, toPath, toText } from "../../workspace/git/file-names.ts";
import { findMovedFiles, type MovedFile } from "../../workspace/git/moved-files.ts";
import { type GitOptions, runGitChecked } from "../../workspace/git/run-git.ts";
import { callsThatChange, isEdit, type LoggedCall, type Span, type Work } from "../runs/work-log.ts";
import { findFormerlyIgnored, isIgnoreFile } from "./formerly-ignored.ts";
import { messageWith, readNote } from "./snapshot-note.ts";
import type { SnapshotStore } from "./snapshot-store.ts";

/*
 * A run owns the files that were changed last while one of its tool calls was at work; what changed at another
 * time, or only because git checked out another commit, is somebody else's and stays as it is. What both the run
 * and somebody else have changed is in doubt, and a step back asks before it touches that. Whatever a step back
 * replaces or removes goes to the trash, unless a commit holds it or "Redo" brings it back.
 */

export interface OwnChanges {
  /** The snapshot to which undoing the run leads: the state after it, without its changes. */
  readonly base: string;
  readonly inDoubt: readonly string[];
}

/** A file's mode and object id, as git names them. Empty for a missing file. */
type FileState = string;

interface Change {
  readonly name: string;
  readonly from: FileState;
  readonly to: FileState;
}

/** The clock of a file's times ticks more slowly than ours. */
const tickMs = 20;
const filesAtOnce = 256;

export async function findOwnChanges(
  store: SnapshotStore,
  before: string,
  after: string,
  work: Work,
): Promise<OwnChanges> {
  const [changes, { takenAt }] = await Promise.all([
    listChanges(store, before, after),
    readNote(store, before),
  ]);
  if (changes.length === 0) return { base: before, inDoubt: [] };
  const hasOtherRules = changes.some(({ name }) => isIgnoreFile(name));
  const [moved, calls, formerlyIgnored] = await Promise.all([
    findMovedFiles(store.folder, takenAt),
    callsThatChange(work.calls, store.folder),
    hasOtherRules ? findFormerlyIgnored(store, before, after) : undefined,
  ]);
  const inDoubt: string[] = [];
  /** What undoing the run leaves or makes of these files, instead of their state before the run. */
  const kept = new Map<string, FileState>();

  const rest: Change[] = [];
  const idOf = await readGitIds(store, changes, moved);
  for (const change of changes) {
    const { name, from, to } = change;
    const file = moved.get(name);
    if (formerlyIgnored?.has(name)) kept.set(name, to);
    // It was checked out before the run began.
    else if (!file || idOf(from) === file.to) rest.push(change);
    else if (file.isMixed || idOf(from) !== file.from) inDoubt.push(name);
    else if (idOf(to) === file.to) kept.set(name, to);
    else {
      // Somebody has gone on with it since.
      const checkedOut = await readCheckedOut(store, change, file);
      kept.set(name, checkedOut);
      rest.push({ name, from: checkedOut, to });
    }
  }

  const isOthers = await findOthers(store.folder, rest, takenAt, { ...work, calls });
  for (const { name, to } of rest) {
    const whose = isOthers(name);
    if (whose === "others") kept.set(name, to);
    else if (whose === "both") inDoubt.push(name);
  }
  const base = kept.size === 0 ? before : await commitBase(store, before, kept);
  return { base, inDoubt: inDoubt.map(toText) };
}

async function listChanges(store: SnapshotStore, from: string, to: string): Promise<readonly Change[]> {
  const fields = toNames(await store.git(["diff-tree", "-r", "-z", "--raw", "--no-renames", from, to]));
  const changes: Change[] = [];
  for (let at = 0; at < fields.length; at += 2) {
    const [fromMode = "", toMode = "", fromId = "", toId = ""] = fields[at]?.slice(1).split(" ") ?? [];
    const stateOf = (mode: string, id: string) => (mode === "000000" ? "" : `${mode} ${id}`);
    changes.push({ name: fields[at + 1] ?? "", from: stateOf(fromMode, fromId), to: stateOf(toMode, toId) });
  }
  return changes;
}

/** Whether a file's time lies in one of them. It has fractions of a millisecond, which the spans lack. */
const isWithin = (spans: readonly Span[], time: number): boolean =>
  spans.some(({ from, to }) => time >= from - tickMs && Math.floor(time) <= to);

type Owner = "run" | "others" | "both";

/** Tells whose the changes are, by when they were made. */
async function findOthers(
  folder: string,
  changes: readonly Change[],
  since: number,
  { calls, others, background = [] }: Work,
): Promise<(name: string) => Owner> {
  const isNamed = namesIn(calls);
  const mayBeOwn = (name: string) => calls.some((call) => !isEdit(call)) || isNamed(name);
  const withoutTimes = (name: string): Owner => (mayBeOwn(name) ? "run" : "others");
  if (!others) return withoutTimes;
  const isOwnTime = (time: number) => isWithin(calls, time) && !isWithin(others, time);

  const owners = new Map<string, Owner>();
  const witnessOf = findWitnesses(folder, since - tickMs);
  const pause = createYielder();
  for (let start = 0; start < changes.length; start += filesAtOnce) {
    await pause();
    const portion = changes.slice(start, start + filesAtOnce);
    const found = await Promise.all(portion.map(({ name }) => witnessOf(name)));
    for (const [index, { name, from }] of portion.entries()) {
      const { status, name: witness = name } = found[index] ?? {};
      // Nothing tells when a file was deleted. Bringing it back loses nothing.
      const isOwn = status ? isOwnTime(status.mtimeMs) || isOwnTime(status.ctimeMs) : mayBeOwn(name);
      if (isOwn) continue;
      const isMadeByRun = status !== undefined && !from && isOwnTime(status.birthtimeMs);
      const isInBackground = status !== undefined && isWithin(background, status.mtimeMs);
      const isInDoubt = isMadeByRun || isInBackground || isNamed(name) || isNamed(witness);
      owners.set(name, isInDoubt ? "both" : "others");
    }
  }
  if (owners.size > 0 && !(await hasOurClock(folder))) return withoutTimes;
  return (name) => owners.get(name) ?? "run";
}

interface Witness {
  readonly name: string;
  readonly status: Stats | undefined;
}

/**
 * Returns what tells when a file has changed. Moving a folder changes the folder's times, and none of the files in
 * it.
 */
function findWitnesses(folder: string, since: number): (name: string) => Promise<Witness> {
  const folders = new Map<string, Promise<Stats | undefined>>();
  const look = (name: string) => lstat(toPath(folder, name)).catch(() => undefined);
  const lookAtFolder = (name: string) => {
    const status = folders.get(name) ?? look(name);
    folders.set(name, status);
    return status;
  };
  return async (name) => {
    const file = { name, status: await look(name) };
    if (!file.status || file.status.ctimeMs >= since) return file;
    for (const above of foldersAbove(name).toReversed()) {
      const status = await lookAtFolder(above);
      if (status && status.ctimeMs >= since) return { name: above, status };
    }
    return file;
  };
}

/** Whether a call names the file, in whatever spelling the disk allows. */
function namesIn(calls: readonly LoggedCall[]): (name: string) => boolean {
  const wordsOf = (text: string) =>
    text
      .normalize()
      .toLowerCase()
      .split(/[^\p{L}\p{N}.~@#+-]+/u);
  let words: ReadonlySet<string> | undefined;
  return (name) => {
    words ??= new Set(calls.flatMap(({ input }) => textsIn(input).flatMap(wordsOf)));
    const own = wordsOf(toText(name).split("/").at(-1) ?? "");
    return own.every((word) => words?.has(word));
  };
}

const textsIn = (value: unknown): readonly string[] => {
  if (typeof value === "string") return [value];
  return typeof value === "object" && value !== null ? Object.values(value).flatMap(textsIn) : [];
};

/** A network folder's times can come from another computer. */
async function hasOurClock(folder: string): Promise<boolean> {
  try {
    const { mode } = await stat(folder);
    const from = Date.now();
    // This changes nothing but the time of the last change.
    await chmod(folder, mode & 0o7777);
    const { ctimeMs } = await stat(folder);
    return isWithin([{ from, to: Date.now() }], ctimeMs);
  } catch {
    return false;
  }
}

const blobOf = (state: FileState): string | undefined => state.split(" ")[1];

/**
 * Returns how the person's repository names the content of these states. It may store text with other line
 * ends than the folder has.
 */
async function readGitIds(
  store: SnapshotStore,
  changes: readonly Change[],
  moved: ReadonlyMap<string, MovedFile>,
): Promise<(state: FileState) => string | undefined> {
  const unclear = changes.flatMap(({ name, from, to }) => {
    const file = moved.get(name);
    const blobs = file ? [blobOf(from), blobOf(to)] : [];
    return blobs.filter((id) => id !== undefined && id !== file?.from && id !== file?.to);
  });
  const ids = new Map<string, string>();
  if (unclear.length > 0) {
    const algorithm = [...moved.values()].some(({ from, to }) => (from ?? to ?? "").length > 40)
      ? "sha256"
      : "sha1";
    const input = `${unclear.join("\n")}\n`;
    let output = await store.git(["cat-file", "--batch"], { input, maxBytes: 1024 ** 3 });
    for (const id of unclear) {
      const start = output.indexOf("\n") + 1;
      const end = start + Number(output.toString("latin1", 0, start).split(" ")[2]);
      const text = output.toString("latin1", start, end).replaceAll("\r\n", "\n");
      ids.set(id ?? "", createHash(algorithm).update(`blob ${text.length}\0${text}`, "latin1").digest("hex"));
      output = output.subarray(end + 1);
    }
  }
  return (state) => {
    const id = blobOf(state);
    return id && (ids.get(id) ?? id);
  };
}

/** The state that a file has when it is checked out from the present commit. */
async function readCheckedOut(
  store: SnapshotStore,
  { name, to }: Change,
  file: MovedFile,
): Promise<FileState> {
  if (file.to === undefined) return "";
  const content = await runGitChecked(store.folder, ["cat-file", "--filters", `HEAD:./${toText(name)}`]);
  const id = (await store.git(["hash-object", "-w", "--stdin"], { input: content })).toString().trim();
  return `${to.split(" ")[0] || "100644"} ${id}`;
}

/** Commits the snapshot with these files in another state. */
function commitBase(
  store: SnapshotStore,
  before: string,
  states: ReadonlyMap<string, FileState>,
): Promise<string> {
  return store.inTurn(async () => {
    const env = { GIT_INDEX_FILE: join(store.gitDir, `base-${randomUUID()}`) };
    const line = async (args: readonly string[], options?: GitOptions) =>
      (await store.git(args, options)).toString().trim();
    try {
      await store.git(["read-tree", before], { env });
      const gone = `0 ${"0".repeat(before.length)}`;
      const entries = [...states].map(([name, state]) => `${state || gone}\t${name}`);
      const input = toInput([...entries, ""]);
      await store.git(["update-index", "--replace", "-z", "--index-info"], { env, input });
      const message = messageWith("without a run", await readNote(store, before));
      const tree = await line(["write-tree"], { env });
      const base = await line(["commit-tree", "-p", before, tree], { input: message });
      // As part of the history it is kept, and carried along when the task moves.
      const joined = ["commit-tree", "-p", "HEAD", "-p", base, "-m", "without a run", "HEAD^{tree}"];
      await store.setHead(await line(joined));
      return base;
    } finally {
      await rm(env.GIT_INDEX_FILE, { force: true });
    }
  });
}
