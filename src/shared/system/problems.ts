/** Something that went wrong outside any task, and that windows show until the person dismisses it. */
export type Problem =
  | { readonly kind: "unreadable-task"; readonly path: string }
  /** `path` is where the file was kept. */
  | { readonly kind: "unreadable-settings"; readonly path: string }
  /** They are in force all the same, and are written as soon as that is possible. */
  | { readonly kind: "unsaved-settings"; readonly at: number; readonly error: string }
  | { readonly kind: "window-crashed"; readonly at: number }
  /** Before the last end of the application; its tabs are not opened again. */
  | { readonly kind: "window-hung"; readonly at: number };

export const problemKey = (problem: Problem): string =>
  `${problem.kind} ${"at" in problem ? problem.at : problem.path}`;
