/*
 * Hands undo requests and status questions for moved files to MoveUndo, by undo id.
 */
import type { Handlers } from "../../bridge/operations.ts";
import type { MoveUndo } from "../engine/tools/undo-moves.ts";

export const fileMoveHandlers = (moves: MoveUndo): Handlers<"fileMoves"> => ({
  undoMoves: (undoId) => moves.undo(undoId),
  undoStatus: (undoId) => moves.status(undoId),
});
