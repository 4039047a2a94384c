/** Something that went wrong outside any task, and that windows show until the person dismisses it. */
export type Problem =
  | { readonly kind: "unreadable-task"; readonly path: string }
  /** `path` is where the file was kept. */
  | { readonly kind: "unreadable-settings"; readonly path: string }
  | { readonly kind: "window-crashed"; readonly at: number };

export const problemKey = (problem: Problem): string =>
  `${problem.kind} ${problem.kind === "window-crashed" ? problem.at : problem.path}`;
