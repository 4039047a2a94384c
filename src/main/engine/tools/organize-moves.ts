/*
 * Carries out a batch of moves and leaves a record from which it can be undone. Each move goes
 * through carryOut, which works out the real target, asks for a refusal and then moves; its
 * outcome is sorted into the lists of the result. An error in one move becomes its reason for
 * being skipped, and the batch goes on. The record is written once, after the loop, also when a
 * stop ended it early. If writing fails, the moves are taken back and the whole call throws.
 */
import { randomUUID } from "node:crypto";
import { lstat, mkdir } from "node:fs/promises";
import { basename, dirname, isAbsolute, join, resolve, sep } from "node:path";
import { errorMessage } from "../../../shared/errors.ts";
import { expandHome, isInside } from "../../../shared/node/paths.ts";
import { freeNameNear } from "./free-name-near.ts";
import { type MoveOptions, moveEntry } from "./move-entry.ts";
import { type MadeMove, putBack, type UndoRecord, writeUndoRecord } from "./undo-moves.ts";

export interface FileMove {
  readonly from: string;
  /** A folder when it ends with "/" or is one; else the new path. */
  readonly to: string;
}

/**
 * Moves that were there already, or that a stop kept from starting, are in neither list, so moved
 * and skipped can add up to fewer than were given.
 */
export interface MoveBatchResult {
  readonly undoId: string;
  readonly moved: readonly MadeMove[];
  readonly skipped: readonly (FileMove & { readonly reason: string })[];
  /**
   * The direct parent of a target that had to be made. Further parents made along with it are not
   * named.
   */
  readonly createdFolders: readonly string[];
}

export interface OrganizeOptions extends MoveOptions {
  readonly undoFolder: string;
  /** Why this may not be moved there, if so. */
  readonly findRefusal: (from: string, to: string) => Promise<string | undefined>;
  readonly home?: string;
}

/**
 * Moves files and folders one after another and keeps a record for undoing it all. Nothing is overwritten, and
 * what can't be moved stays. Once the signal is aborted, the rest stays too.
 */
export async function organizeMoves(
  moves: readonly FileMove[],
  options: OrganizeOptions,
): Promise<MoveBatchResult> {
  // Names the record's file, and reading it back accepts only word characters and hyphens. So
  // colons and dots are replaced: 09:30:15.250Z becomes 09-30-15-250Z.
  const undoId = `${new Date().toISOString().replace(/[:.]/g, "-")}-${randomUUID().slice(0, 8)}`;
  const moved: MadeMove[] = [];
  const skipped: (FileMove & { reason: string })[] = [];
  const createdFolders: string[] = [];
  for (const move of moves) {
    if (options.signal?.aborted) break;
    try {
      const outcome = await carryOut(move, options);
      if (outcome.kind === "skipped") skipped.push({ ...move, reason: outcome.reason });
      if (outcome.kind !== "moved") continue;
      moved.push(outcome.move);
      if (outcome.createdFolder) createdFolders.push(outcome.createdFolder);
    } catch (error) {
      skipped.push({ ...move, reason: errorMessage(error) });
    }
  }
  if (moved.length > 0) await record(undoId, { moved, createdFolders }, options);
  return { undoId, moved, skipped, createdFolders };
}

type Outcome =
  | { readonly kind: "moved"; readonly move: MadeMove; readonly createdFolder?: string }
  | { readonly kind: "skipped"; readonly reason: string }
  /** It is there already. */
  | { readonly kind: "unchanged" };

const skip = (reason: string): Outcome => ({ kind: "skipped", reason });

async function carryOut(given: FileMove, options: OrganizeOptions): Promise<Outcome> {
  const from = expandHome(given.from, options.home);
  const wanted = expandHome(given.to, options.home);
  if (!isAbsolute(from) || !isAbsolute(wanted)) return skip("give full paths (/Users/… or ~/…)");
  const source = resolve(from);
  const entry = await entryAt(source);
  const isFolderWanted = given.to.endsWith("/") || given.to.endsWith(sep);
  // A folder goes into an existing folder only if the target ends with a slash; otherwise the
  // target is its new path. A file goes in either way: /d/a.txt to /d/texts becomes /d/texts/a.txt
  // when texts is a folder.
  const isIntoFolder = isFolderWanted || (!entry?.isDirectory() && (await entryAt(wanted))?.isDirectory());
  const target = isIntoFolder ? join(wanted, basename(source)) : resolve(wanted);

  // Asked before a missing source is reported, so a refused path gets the same answer whether it
  // exists or not, and before mkdir changes anything.
  const refusal = await options.findRefusal(source, target);
  if (refusal) return skip(refusal);
  if (!entry) return skip("it is not there");
  // Without this, the entry would find its own name taken and be renamed.
  if (source === target) return { kind: "unchanged" };
  // Must come before mkdir: moving /d/a to /d/a/b/ would otherwise create b inside a first.
  if (isInside(source, target)) return skip("a folder cannot go inside itself");

  const folder = dirname(target);
  // With recursive, mkdir gives undefined when the folder was there already.
  const isCreated = (await mkdir(folder, { recursive: true })) !== undefined;
  const to = await freeNameNear(target);
  await moveEntry(source, to, options);
  return {
    kind: "moved",
    move: { from: source, to, renamed: to !== target },
    ...(isCreated && { createdFolder: folder }),
  };
}

/** Links are not followed. */
const entryAt = (path: string) => lstat(path).catch(() => undefined);

/** Moves that could not be undone later are taken back at once. */
async function record(
  undoId: string,
  { moved, createdFolders }: Pick<UndoRecord, "moved" | "createdFolders">,
  { undoFolder, trash }: OrganizeOptions,
): Promise<void> {
  try {
    await writeUndoRecord(undoFolder, undoId, { at: new Date().toISOString(), moved, createdFolders });
  } catch (error) {
    // The signal is left out on purpose of the way back: an aborted one would cut short copies
    // between disks.
    const { problems } = await putBack(moved, { trash });
    // Files that came back under another name are listed as problems too.
    const left = problems.map(({ path, reason }) => `\n- ${path}: ${reason}`).join("");
    const state = left ? `All but these files are back where they were:${left}` : "All is back where it was.";
    throw new Error(`The moves could not be recorded (${errorMessage(error)}). ${state}`);
  }
}
