/*
 * Offers an agent the tool that moves many files in one batch, and turns the outcome into the text
 * the agent reads. A call first gathers the guard's rules for the thread, then hands the moves to
 * organizeMoves, which asks those rules back through a callback. When something was moved, the
 * text ends with the undo id. After a stop, that text is also written into the thread's item for
 * the call.
 */
import { join } from "node:path";
import { z } from "zod";
import type { AgentTool } from "../../../agent/tool.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { findMoveRefusal } from "../../workspace/guard/guard.ts";
import { ignorePatternsFor } from "../../workspace/guard/paths/ignore-files.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { shownLength } from "../runs/tool-output-text.ts";
import { type MoveBatchResult, organizeMoves } from "./organize-moves.ts";

const maxMoves = 5_000;
const maxRenamedShown = 20;
const maxSkippedShown = 50;

/**
 * Records are written here, and an undo has to be given the same folder to find them.
 */
export const undoFolderOf = (userData: string): string => join(userData, "undo");

const input = z.object({ moves: z.array(z.object({ from: z.string(), to: z.string() })).max(maxMoves) });

/** Moves files anywhere on this computer, in one batch that the person can undo. */
export const organizeFilesTool = (
  { settings, trash }: Pick<EngineContext, "settings" | "trash">,
  thread: LiveThread,
): AgentTool =>
  defineTool({
    name: toolNames.organizeFiles,
    description:
      "Move many files and folders at once, for organizing a folder. Give full paths (/Users/… or ~/…). A target " +
      'ending in "/" or an existing folder means "into that folder"; missing folders are created. Nothing is ' +
      'deleted or overwritten: a taken name gets " (2)". The person can undo the whole batch with one click. One ' +
      "call for the whole job, after the plan was approved.",
    input,
    async execute({ moves }, { signal, toolCallId }) {
      const { cwd, projectPath } = thread.summary;
      const userData = settings.userDataDir();
      const patterns = settings.prefs().orvaneIgnorePatterns;
      // Gathered once and used for the whole batch. The undo folder lies inside userData, so it
      // falls under the protected path.
      const rules = {
        cwd,
        protectedPaths: [userData],
        orvaneIgnorePatterns: await ignorePatternsFor(patterns, projectPath, cwd),
      };
      const result = await organizeMoves(moves, {
        undoFolder: undoFolderOf(userData),
        findRefusal: (from, to) => findMoveRefusal(from, to, rules),
        trash,
        signal,
      });
      const answer = describeMoves(result);
      if (signal.aborted && result.moved.length > 0) {
        // A stopped agent's output is discarded, but what it had moved by then must remain undoable.
        const output = `Stopped before the end.\n${answer}`;
        thread.changeItem("tool", toolCallId, { status: "done", output });
      }
      return answer;
    },
  });

/** The last line lets the interface offer to undo the moves, so the text must fit into what a thread keeps. */
export function describeMoves({ undoId, moved, skipped, createdFolders }: MoveBatchResult): string {
  const created = createdFolders.length > 0 ? `, created ${createdFolders.length} folder(s)` : "";
  const renamed = moved.filter((move) => move.renamed).map(({ to }) => to);
  const head = `Moved ${moved.length} item(s)${created}. Nothing was deleted or overwritten.`;
  // Without a move no record was written, so there is no id to offer.
  const last = moved.length > 0 ? [`undo id: ${undoId}`] : [];
  // The room that new names and reasons share. The 300 characters set aside are for what isn't
  // counted below: the labels and the undo line.
  let left = shownLength - 300 - head.length;
  const fitting = (texts: readonly string[]) =>
    texts.filter((text) => {
      // A text that doesn't fit still lowers the count, so nothing after it gets in either: with
      // 50 left, texts of 30, 40 and 5 characters leave 18, -24 and -31, and only the first is
      // kept.
      left -= text.length + 2;
      return left > 0;
    });
  // Filled before the reasons, so new names take from the shared room first.
  const newNames = fitting(renamed.slice(0, maxRenamedShown));
  const reasons = fitting(
    skipped.slice(0, maxSkippedShown).map(({ from, reason }) => `- ${from}: ${reason}`),
  );
  return [
    head,
    ...(newNames.length > 0 ? [`Renamed because the name was taken: ${newNames.join(", ")}`] : []),
    ...(skipped.length > 0 ? [`Not moved (${skipped.length}):`, ...reasons] : []),
    ...last,
  ].join("\n");
}
