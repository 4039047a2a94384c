/*
 * Puts the length of a turn and the contents of a tool cluster into translated words for the step
 * headers.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { ClusterPart, ToolCluster } from "./thread-units.ts";

/**
 * Rounds to whole seconds but never below 1, so 300 ms becomes 1 s. 3,720,000 ms is 3720 s, which
 * splits into 1 h, 2 min and 0 s.
 */
function splitDuration(ms: number) {
  const total = Math.max(1, Math.round(ms / 1000));
  return {
    hours: Math.floor(total / 3600),
    minutes: Math.floor((total % 3600) / 60),
    seconds: total % 60,
  };
}

export function workedForText(ms: number): string {
  const { hours, minutes, seconds } = splitDuration(ms);
  let time = translate("panel.thread.stepFold.secondsOnly", { seconds });
  // From one hour on the seconds are dropped.
  if (hours > 0) time = translate("panel.thread.stepFold.hoursMinutes", { hours, minutes });
  else if (minutes > 0) time = translate("panel.thread.stepFold.minutesSeconds", { minutes, seconds });
  return translate("panel.thread.stepFold.workedFor", { time });
}

/** "Read 2 files, ran 1 command" */
export function clusterText({ parts }: ToolCluster): string {
  return parts
    .map((part, index) => {
      const phrase = partText(part);
      const isPlain = part.app === undefined && part.file === undefined;
      // Phrases after the first go on in lower case, except those with an app or file, which may
      // start with its name.
      return index > 0 && isPlain ? phrase.charAt(0).toLocaleLowerCase() + phrase.slice(1) : phrase;
    })
    .join(", ");
}

function partText({ kind, count, app, file }: ClusterPart): string {
  if (kind === "computer" && app) return translate("panel.thread.stepCluster.computerIn", { count, app });
  // A file read twice keeps its name in the part but has a count of 2, so it gets the counting
  // phrase.
  if (file && count === 1 && (kind === "edit" || kind === "read" || kind === "image")) {
    return translate(`panel.thread.stepCluster.${kind}File`, { file });
  }
  return translate(`panel.thread.stepCluster.${kind}`, { count });
}
