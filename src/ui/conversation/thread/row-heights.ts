/** Rows from `start` up to, not including, `end`. */
export interface RowRange {
  readonly start: number;
  readonly end: number;
}

interface Row {
  readonly key: string;
}

/** How high the rows of a long list are: as measured, or a guess for those that were never on the page. */
export class RowHeights<Listed extends Row> {
  private readonly measured = new Map<string, number>();
  private readonly guess: (row: Listed) => number;

  constructor(guess: (row: Listed) => number) {
    this.guess = guess;
  }

  set(key: string, height: number): void {
    this.measured.set(key, height);
  }

  sum(rows: readonly Listed[], start = 0, end = rows.length): number {
    let total = 0;
    for (let index = start; index < end; index++) total += this.at(rows, index);
    return total;
  }

  /** The rows that lie between two heights, counted from the start of the list; at least one. */
  between(rows: readonly Listed[], top: number, bottom: number): RowRange {
    let start = 0;
    let position = 0;
    while (start < rows.length - 1 && position + this.at(rows, start) <= top) {
      position += this.at(rows, start++);
    }
    let end = start;
    while (end < rows.length && (end === start || position < bottom)) position += this.at(rows, end++);
    return { start, end };
  }

  /** The last rows, as many as fill the height. */
  atEnd(rows: readonly Listed[], height: number): RowRange {
    let start = rows.length;
    for (let filled = 0; start > 0 && filled < height; start--) filled += this.at(rows, start - 1);
    return { start, end: rows.length };
  }

  private at(rows: readonly Listed[], index: number): number {
    const row = rows[index];
    return row ? (this.measured.get(row.key) ?? this.guess(row)) : 0;
  }
}
