/** What became of files that an agent had moved when the person put them back. */
export interface UndoMovesResult {
  readonly restored: number;
  readonly problems: readonly { readonly path: string; readonly reason: string }[];
}
