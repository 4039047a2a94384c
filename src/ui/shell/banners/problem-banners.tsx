/*
 * Turns the problems listed in the settings into warnings, grouped so that several problems of one
 * kind share a banner. Dismissed problems are remembered by key in state and in stored text, and
 * the filter on these keys decides what is open.
 */
import { useState } from "react";
import { type Problem, problemKey } from "../../../shared/system/problems.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { readStored, writeStored } from "../../base/state/stored-text.ts";
import { useWorkbenchState } from "../workbench/use-workbench.ts";
import { Banner } from "./banner.tsx";

const storageKey = "orvane.dismissedProblems";
const namedPaths = 3;

/** Damaged files, settings that can't be saved, and crashes. One banner for each kind; what was dismissed stays so after a restart. */
export function ProblemBanners() {
  const { t } = useLocale();
  const problems = useWorkbenchState((state) => state.settings?.problems) ?? [];
  // The stored text holds one key on each line.
  const [dismissed, setDismissed] = useState(() => readStored(storageKey)?.split("\n") ?? []);
  const restoresTabs = useWorkbenchState((state) => state.settings?.startup === "restore");
  // A hung window matters here only if the tabs are restored at startup.
  const open = problems.filter(
    (problem) => !dismissed.includes(problemKey(problem)) && (problem.kind !== "window-hung" || restoresTabs),
  );

  // The list is built anew from the present problems: those of the dismissed kind and those
  // already out of sight. Keys of problems that have gone are dropped, so the same problem shows
  // again if it is absent at one dismissal and comes back later.
  const dismiss = (kind: Problem["kind"]) => {
    const keys = problems
      .filter((problem) => problem.kind === kind || !open.includes(problem))
      .map(problemKey);
    writeStored(storageKey, keys.join("\n"));
    setDismissed(keys);
  };
  const describe = (kind: Problem["kind"]) => {
    const paths = open.flatMap((problem) =>
      problem.kind === kind && "path" in problem ? [problem.path] : [],
    );
    if (kind === "window-crashed") return t("wb.problems.windowCrashed");
    if (kind === "window-hung") return t("wb.problems.windowHung");
    if (kind === "unsaved-settings") {
      const error = open.flatMap((problem) => ("error" in problem ? [problem.error] : [])).join(" ");
      return t("wb.problems.unsavedSettings", { error });
    }
    if (kind === "unreadable-settings")
      return t("wb.problems.unreadableSettings", { path: paths.join(", ") });
    // With five paths, the first three and "…" are named, while the count still says five.
    const named = paths.length > namedPaths ? [...paths.slice(0, namedPaths), "…"] : paths;
    return t("wb.problems.unreadableTask", { count: paths.length, paths: named.join(", ") });
  };

  // The set keeps one entry for each kind, in the order in which the kinds first appear.
  return [...new Set(open.map(({ kind }) => kind))].map((kind) => (
    <Banner
      key={kind}
      tone="warning"
      role="alert"
      dismiss={{ label: t("wb.common.close"), run: () => dismiss(kind) }}
    >
      {describe(kind)}
    </Banner>
  ));
}
