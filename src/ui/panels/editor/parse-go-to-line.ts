/*
 * Turns typed text into an editor position that is clamped to the file.
 */
import type { Position } from "./editor-place.ts";

const maxColumn = 1000;

/** Reads "line" or "line:column". */
export function parseGoToLine(text: string, lineCount: number): Position | undefined {
  // Without a match, line falls back to "0", which the next check refuses; "12" alone gets column
  // 1.
  const [, line = "0", column = "1"] = /^(\d+)(?::(\d+))?$/.exec(text.trim()) ?? [];
  if (Number(line) < 1 || Number(column) < 1) return undefined;
  return {
    line: Math.min(Number(line), Math.max(1, lineCount)),
    column: Math.min(Number(column), maxColumn),
  };
}
