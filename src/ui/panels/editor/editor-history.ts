/** A place in a file; line and column are counted from 1. */
export interface EditorLocation {
  readonly root: string;
  /** Relative to the root. */
  readonly path: string;
  readonly line: number;
  readonly column: number;
}

/** The visited locations, oldest first. Operations return a new history. */
export interface EditorHistory {
  readonly entries: readonly EditorLocation[];
  /** The current entry; -1 while there is none. */
  readonly index: number;
}

/** Locations closer than this many lines are merged. */
const mergeLines = 4;
const mostEntries = 50;

export const newEditorHistory = (): EditorHistory => ({ entries: [], index: -1 });

const position = (value: number): number => (Number.isFinite(value) && value >= 1 ? Math.trunc(value) : 1);

export const normalizeEditorLocation = ({ root, path, line, column }: EditorLocation): EditorLocation => ({
  root,
  path,
  line: position(line),
  column: position(column),
});

/** Discards the forward history, as in a browser. */
export function pushEditorLocation(history: EditorHistory, place: EditorLocation): EditorHistory {
  if (!place.root || !place.path) return history;
  const location = normalizeEditorLocation(place);
  const current = history.entries[history.index];
  const isNear =
    current?.root === location.root &&
    current.path === location.path &&
    Math.abs(current.line - location.line) < mergeLines;
  const before = history.entries.slice(0, isNear ? history.index : history.index + 1);
  const entries = [...before, location].slice(-mostEntries);
  return { entries, index: entries.length - 1 };
}

export const canHistoryGoBack = ({ index }: EditorHistory): boolean => index > 0;
export const canHistoryGoForward = ({ entries, index }: EditorHistory): boolean =>
  index >= 0 && index < entries.length - 1;

/** Without a target when it can't move. */
export function stepEditorHistory(
  history: EditorHistory,
  direction: "back" | "forward",
): { readonly history: EditorHistory; readonly target?: EditorLocation } {
  const index = history.index + (direction === "back" ? -1 : 1);
  const target = history.entries[index];
  return history.index >= 0 && target ? { history: { ...history, index }, target } : { history };
}
