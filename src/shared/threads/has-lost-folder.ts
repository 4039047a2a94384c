import type { ThreadSummary } from "./thread.ts";

/** The thread's copy of the project was removed while it worked there. One that had moved back before goes on. */
export const hasLostFolder = ({
  worktree,
  cwd,
  projectPath,
}: Pick<ThreadSummary, "worktree" | "cwd" | "projectPath">): boolean =>
  worktree?.removed === true && cwd !== projectPath;
