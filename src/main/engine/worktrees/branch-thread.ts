/*
 * Starts a new thread from a point in an existing one. findBranchPoint cuts the history and finds
 * the snapshot that fits it, a repository gets a worktree into which copyFiles puts that snapshot,
 * and the new thread is then added, saved and listed. If the project isn't a local repository with
 * commits, the branch works in the same files as its source, and a notice warns of that. The
 * source thread itself isn't changed.
 */
import { randomUUID } from "node:crypto";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { SeedMessage } from "../../../shared/threads/thread.ts";
import type { ThreadItem, UserItem } from "../../../shared/threads/thread-items.ts";
import { emptyThreadStats } from "../../../shared/threads/thread-statistics.ts";
import { hasCommits, isWorkTree } from "../../workspace/git/run-git.ts";
import type { EngineContext } from "../engine-context.ts";
import type { NewWorktree, Worktrees } from "../engine-parts.ts";
import { digestHistory } from "../history/digest-history.ts";
import type { Snapshots } from "../snapshots/snapshots.ts";

export interface Branch {
  readonly threadId: string;
  /** For the composer: the message at which the thread branches. */
  readonly prompt: string;
}

interface BranchPoint {
  readonly items: readonly ThreadItem[];
  readonly prompt: string;
  /** The files as they were then. */
  readonly snapshot?: string;
  /** The history for the new thread's agent. */
  readonly seedMessages: readonly SeedMessage[];
}

type Notice = NonNullable<NewWorktree["notice"]>;

/** Makes a thread of its own from what was said up to an answer, or before a message. */
export async function branchThread(
  { threads, settings }: EngineContext,
  { worktrees, snapshots }: { readonly worktrees: Worktrees; readonly snapshots: Snapshots },
  threadId: string,
  itemId: string,
): Promise<Branch> {
  const source = await threads.load(threadId, settings.prefs().mode);
  const { projectPath, remote, noFolder, title, modelId, effort, budgetUsd, cwd } = source.summary;
  // Comes before the worktree is made, so that a wrong item id fails without leaving a copy
  // behind.
  const point = findBranchPoint(source.state.items, itemId);
  // The remote check comes first, so git is never asked about a remote project's path on this
  // computer. Commits are needed because a worktree has to start from one.
  const isRepository = !remote && (await isWorkTree(projectPath)) && (await hasCommits(projectPath));
  const copy = isRepository ? await worktrees.make(projectPath, `dal-${title}`) : undefined;
  const branch = copy?.worktree.branch;
  // The notices end up after the copied items in this order. An undefined one means that there is
  // nothing to report, and it is dropped when the items are put together.
  const notices: (Notice | undefined)[] = [
    {
      text: branch
        ? translate("core.engine.notices.branchedWorktree", { title, branch })
        : translate("core.engine.notices.branched", { title }),
      tone: "info",
    },
    copy
      ? await copyFiles(snapshots, cwd, point.snapshot, copy.cwd)
      : { text: translate("core.fixes.branch.sharedFiles"), tone: "warn" },
    copy?.notice,
  ];

  const now = Date.now();
  // The branch takes over the model, effort and budget, but begins with no usage and empty
  // statistics. What the source has spent thus stays with the source and doesn't count twice
  // towards the spending limits.
  const thread = threads.add(
    {
      summary: {
        id: randomUUID(),
        title: translate("core.engine.branchTitle", { title: firstPart(title, 48) }),
        projectPath,
        remote,
        noFolder,
        cwd: copy?.cwd ?? remote?.path ?? projectPath,
        worktree: copy?.worktree,
        modelId,
        effort,
        budgetUsd,
        updatedAt: now,
        stats: emptyThreadStats(now),
        branchedFrom: { threadId, title, itemId },
      },
      items: [...point.items, ...notices.flatMap((notice) => (notice ? [toItem(notice)] : []))],
      usage: { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, estimatedCost: 0 },
      plan: [],
      running: false,
      seedMessages: point.seedMessages.length > 0 ? point.seedMessages : undefined,
    },
    source.mode,
  );
  // Saved before the list goes out and the id is returned, so that nobody is pointed to a thread
  // that isn't on disk yet.
  await threads.saveNow(thread);
  await threads.pushList();
  return { threadId: thread.id, prompt: point.prompt };
}

/**
 * Take a message A, its answer B and a message C. Branching at B keeps A and B and leaves the
 * composer empty. Branching at C keeps A and B too, but offers C's text for the composer. Both use
 * the snapshot from before C's run, which shows the files as they were after B.
 */
function findBranchPoint(items: readonly ThreadItem[], itemId: string): BranchPoint {
  const index = items.findIndex(({ id }) => id === itemId);
  const item = items[index];
  const isAnswer = item?.kind === "assistant";
  // An unknown id gives the index -1 and so no item, which ends here before the slices below could
  // count from the end.
  if (!isAnswer && item?.kind !== "user") throw new Error(translate("core.chatQueue.branchTargetNotFound"));
  const kept = items.slice(0, isAnswer ? index + 1 : index);
  // The search begins at the item itself, so a message finds its own run. After the last answer
  // there is no later message, and the snapshot stays undefined.
  const next = items.slice(index).find((later): later is UserItem => later.kind === "user");
  return {
    items: kept.map(toOwnItem),
    prompt: isAnswer ? "" : item.text,
    snapshot: next?.run?.before,
    seedMessages: digestHistory(kept),
  };
}

/** What the first thread did can be undone only there. */
function toOwnItem(item: ThreadItem): ThreadItem {
  if (item.kind === "user") return { ...item, run: undefined, checkpoint: undefined };
  // The copy gets no further text from the source's run, so it must not look as if it were still
  // being written.
  return item.kind === "assistant" ? { ...item, streaming: false } : item;
}

async function copyFiles(
  snapshots: Snapshots,
  folder: string,
  snapshot: string | undefined,
  destination: string,
): Promise<Notice | undefined> {
  // Without a snapshot the worktree stays as it was made, and there is nothing to tell.
  if (!snapshot) return undefined;
  try {
    await snapshots.copyTo(folder, snapshot, destination);
    return undefined;
  } catch (error) {
    // A failed copy becomes a warning in the new thread and doesn't prevent the branch, whose
    // history is of use without the files.
    const reason = errorMessage(error);
    return { text: translate("core.fixes.branch.materializeFailed", { reason }), tone: "warn" };
  }
}

const toItem = ({ text, tone }: Notice): ThreadItem => ({ kind: "notice", id: randomUUID(), text, tone });
