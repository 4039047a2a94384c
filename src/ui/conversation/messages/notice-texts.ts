import { translate } from "../../../shared/texts/translate.ts";
import type { NoticeItem } from "../../../shared/threads/thread-items.ts";
import { classifyRunError, firstSentence, type RunErrorInfo, withoutErrorPrefix } from "./run-errors.ts";

export interface NoticeTexts {
  readonly heading: string;
  readonly hint?: string | undefined;
  /** What failed, in the words of whatever failed; absent when the heading says it all. */
  readonly details?: string | undefined;
}

/** Failed tool calls report themselves in the runtime's own format, which says nothing to a person. */
const toolFailure = /tool call\(s\) failed|\{"error"|^\s*\[[\p{L}_]+\]/u;

export function noticeTexts({ text, tone, fromLocalAgent }: Omit<NoticeItem, "kind" | "id">): NoticeTexts {
  if (fromLocalAgent) return splitAfterHeading(text);
  const info: RunErrorInfo = tone === "error" ? classifyRunError(text) : { title: text };
  const { title, hint } = info;
  const heading = toolFailure.test(title) ? translate("panel.thread.stepFailed") : firstSentence(title);
  const stripped = withoutErrorPrefix(text);
  const candidates = [stripped !== heading && stripped !== title ? stripped : "", title];
  const details = candidates.find((each) => each.trim() !== "" && each.trim() !== heading);
  return { heading, hint, details };
}

/** For a text that explains itself: all of it is shown. */
function splitAfterHeading(text: string): NoticeTexts {
  const [, heading = text, hint] = /^(.+?[.!?:])\s+(.+)$/s.exec(text) ?? [];
  return { heading: heading.replace(/:$/, ""), hint };
}
