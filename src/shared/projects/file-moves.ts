/** The outcome of undoing an agent's file moves. */
export interface UndoMovesResult {
  readonly restored: number;
  readonly problems: readonly { readonly path: string; readonly reason: string }[];
}
