import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

/** The paths that a task's runs have changed, each once. Runs that were undone don't count. */
export function keptRunFiles(items: readonly ThreadItem[]): readonly string[] {
  const changes = items.flatMap((item) =>
    item.kind === "user" && item.run && !item.run.undone ? item.run.files : [],
  );
  return [...new Set(changes.map(({ path }) => path))];
}
