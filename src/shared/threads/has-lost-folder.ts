import type { ThreadSummary } from "./thread.ts";

/**
 * Whether the thread's worktree was removed while it worked there. A thread that had already moved back can
 * continue.
 */
export const hasLostFolder = ({
  worktree,
  cwd,
  projectPath,
}: Pick<ThreadSummary, "worktree" | "cwd" | "projectPath">): boolean =>
  worktree?.removed === true && cwd !== projectPath;
