import { mkdir, readFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import { z } from "zod";
import { errorMessage } from "../../../shared/errors.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import type { UndoMovesResult } from "../../../shared/projects/file-moves.ts";
import { freeNameNear, isTaken } from "./free-name-near.ts";
import { type MoveOptions, moveEntry } from "./move-entry.ts";

const undoRecord = z.looseObject({
  at: z.string(),
  moved: z.array(z.object({ from: z.string(), to: z.string(), renamed: z.boolean() })),
  /** They stay when the moves are undone: something else may lie in them by then. */
  createdFolders: z.array(z.string()),
  undoneAt: z.string().optional(),
});

/** What one batch of moves did, kept so that the person can undo it. */
export type UndoRecord = z.infer<typeof undoRecord>;
export type MadeMove = UndoRecord["moved"][number];

export async function writeUndoRecord(folder: string, undoId: string, record: UndoRecord): Promise<void> {
  await mkdir(folder, { recursive: true });
  await writeFileAtomic(join(folder, `${undoId}.json`), `${JSON.stringify(record, null, 2)}\n`);
}

async function readUndoRecord(folder: string, undoId: string): Promise<UndoRecord> {
  if (!/^[\w-]+$/.test(undoId)) throw new Error("bad undo id");
  return undoRecord.parse(JSON.parse(await readFile(join(folder, `${undoId}.json`), "utf8")));
}

export interface MoveUndo {
  undo(undoId: string): Promise<UndoMovesResult>;
  /** Null when there is no such record. */
  status(undoId: string): Promise<{ readonly undone: boolean } | null>;
}

export function createMoveUndo(undoFolder: string, options: MoveOptions): MoveUndo {
  // Two windows may show the same button.
  const underWay = new Map<string, Promise<UndoMovesResult>>();

  async function undo(undoId: string): Promise<UndoMovesResult> {
    const record = await readUndoRecord(undoFolder, undoId);
    if (record.undoneAt) throw new Error("already undone");
    const result = await putBack(record.moved, options);
    const undoneAt = new Date().toISOString();
    await writeUndoRecord(undoFolder, undoId, { ...record, undoneAt, undo: result });
    return result;
  }

  return {
    undo(undoId) {
      const running = underWay.get(undoId) ?? undo(undoId).finally(() => underWay.delete(undoId));
      underWay.set(undoId, running);
      return running;
    },
    async status(undoId) {
      // If the record is broken, undoing reports it.
      const record = await readUndoRecord(undoFolder, undoId).catch(() => undefined);
      return record ? { undone: record.undoneAt !== undefined } : null;
    },
  };
}

/** The last one first, so that what was moved twice takes the same way back. */
export async function putBack(moved: readonly MadeMove[], options: MoveOptions): Promise<UndoMovesResult> {
  const problems: { path: string; reason: string }[] = [];
  let restored = 0;
  for (const { from, to } of moved.toReversed()) {
    if (!(await isTaken(to))) {
      problems.push({ path: to, reason: "it is no longer there" });
      continue;
    }
    try {
      await mkdir(dirname(from), { recursive: true });
      const place = await freeNameNear(from);
      await moveEntry(to, place, options);
      restored++;
      if (place !== from) {
        const reason = `its old name was taken, so it is back as ${basename(place)}`;
        problems.push({ path: place, reason });
      }
    } catch (error) {
      problems.push({ path: to, reason: errorMessage(error) });
    }
  }
  return { restored, problems };
}
