import { randomUUID } from "node:crypto";
import { translate } from "../../../shared/texts/translate.ts";
import type { RaceRequest } from "../../../shared/threads/requests.ts";
import { findGitProblem } from "../../workspace/git/run-git.ts";
import type { EngineContext } from "../engine-context.ts";
import { deleteThreads } from "../threads/delete-threads.ts";
import { giveToAgent } from "./give-to-agent.ts";
import { createWithMessage } from "./start-thread.ts";

export interface Race {
  readonly threadIds: readonly string[];
  /** Shared by the threads. */
  readonly group: string;
}

/** Gives the same task to several models, each in a copy of the project. */
export async function startRace(context: EngineContext, request: RaceRequest): Promise<Race> {
  const { limits, project, settings, threads, worktrees } = context;
  const { modelIds: wanted, ...message } = request;
  await limits.assertMayWork({ mode: request.mode, modelIds: wanted });
  const modelIds = [...new Set(wanted)].slice(0, settings.prefs().maxRaceModels);
  if (modelIds.length < 2) throw new Error(translate("core.engine.errors.raceNeedsTwoModels"));
  if (!(await project.hasCommits(request.projectPath))) {
    throw new Error((await findGitProblem()) ?? translate("core.engine.errors.raceNeedsRepo"));
  }
  const group = randomUUID();
  const threadIds: string[] = [];
  try {
    for (const modelId of modelIds) {
      const worktree = await worktrees.make(request.projectPath, `yaris-${modelId}`);
      const started = await createWithMessage(context, { ...message, modelId }, worktree, {
        raceGroup: group,
      });
      threadIds.push(started.thread.id);
      void giveToAgent(context, started.thread, started.run, started.message);
    }
  } catch (error) {
    // The person is told that the comparison did not begin, so no part of it may go on and cost money.
    await Promise.allSettled([deleteThreads(context, threadIds)]);
    throw error;
  }
  void threads.pushList();
  return { threadIds, group };
}
