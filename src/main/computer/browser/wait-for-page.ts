import { firstPart } from "../../../agent/tools/cut-text.ts";
import type { WebPage } from "../../../desktop/web-pages.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { BrowserTab } from "./browser-tab.ts";
import { alertNote, pageQuestionError, timeLimitError } from "./model-texts.ts";

/**
 * Lets an agent wait for a page, but never for ever. The work fails at once when the task is stopped or the
 * page asks a question that is the person's to answer, and otherwise after the time limit.
 */
export async function withinLimits<Result>(
  tab: BrowserTab,
  signal: AbortSignal,
  limitMs: number,
  work: () => Promise<Result>,
): Promise<Result> {
  const { page } = tab;
  signal.throwIfAborted();
  if (page.isClosed) throw new Error(translate("core.browser.tabClosed"));
  const question = answerNotices(tab);
  if (question) throw question;

  const cleanUps: (() => void)[] = [];
  const interruption = new Promise<never>((_, reject) => {
    const giveUp = (reason: unknown) => {
      reject(reason);
      // So that the next call finds a page that answers.
      void page.interrupt();
    };
    const onAbort = () => giveUp(signal.reason);
    const timer = setTimeout(() => giveUp(new Error(timeLimitError(limitMs / 1000))), limitMs);
    signal.addEventListener("abort", onAbort);
    cleanUps.push(
      () => clearTimeout(timer),
      () => signal.removeEventListener("abort", onAbort),
      page.onEvent(() => {
        const asked = answerNotices(tab);
        if (asked) reject(asked);
      }),
    );
  });
  try {
    return await Promise.race([work(), interruption]);
  } finally {
    for (const cleanUp of cleanUps) cleanUp();
  }
}

/** Accepts an alert or a warning about leaving. Returns the error for a dialog that the person must answer. */
function answerNotices(tab: BrowserTab): Error | undefined {
  const { page } = tab;
  const { dialog } = page;
  if (dialog?.kind === "confirm" || dialog?.kind === "prompt") {
    return new Error(pageQuestionError(firstPart(dialog.message, 300)));
  }
  if (dialog?.kind === "alert") tab.note(alertNote(firstPart(dialog.message, 300)));
  if (dialog) page.answerDialog(true);
  return undefined;
}

/** Resolves when the page is not loading, or after the time limit. */
export function loadingEnded(page: WebPage, limitMs: number): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      unsubscribe();
      resolve();
    };
    const check = () => (page.isClosed || !page.isLoading) && finish();
    const timer = setTimeout(finish, limitMs).unref();
    const unsubscribe = page.onEvent(check);
    check();
  });
}
