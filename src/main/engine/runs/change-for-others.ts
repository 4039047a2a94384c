import { isInside } from "../../../shared/node/paths.ts";
import type { EngineContext } from "../engine-context.ts";

/** Changes a folder in which agents may be at work, so that it does not count as theirs. */
export async function changeForOthers<Result>(
  { threads }: Pick<EngineContext, "threads">,
  folder: string,
  change: () => Promise<Result>,
): Promise<Result> {
  const from = Date.now();
  try {
    return await change();
  } finally {
    const span = { from, to: Date.now() };
    for (const { run, summary } of threads.live) {
      if (isInside(folder, summary.cwd) || isInside(summary.cwd, folder)) run?.log.addOthers(span);
    }
  }
}
