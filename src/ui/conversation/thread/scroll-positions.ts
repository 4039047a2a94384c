/** Where a conversation was left. */
export interface ScrollPosition {
  readonly top: number;
  /** New content scrolls to the bottom. */
  readonly stick: boolean;
  /** The first row that was seen, and how far its start was above the edge. Heights may change meanwhile. */
  readonly row?: { readonly key: string; readonly offset: number } | undefined;
}

/** For as long as the window lives, by the task's id. */
export const scrollPositions = new Map<string, ScrollPosition>();

export const forgetScrollPosition = (key: string): void => {
  scrollPositions.delete(key);
};
