/*
 * Asks a model to review a folder's uncommitted changes and returns the findings with their cost.
 * The work is first cleared with `beginSideWork`, then the diff is gathered, a model is chosen,
 * and the project's review rules are added to the task. Missing changes or a missing model end it
 * before anything is paid. An unreadable answer, though, is refused after its cost has been
 * recorded.
 */
import { firstPart } from "../../../agent/tools/cut-text.ts";
import type { ReviewResult } from "../../../shared/projects/code-review.ts";
import {
  compileIgnorePatterns,
  type IgnorePatterns,
  isIgnoredPath,
} from "../../../shared/projects/ignore-patterns.ts";
import { reviewModelId } from "../../../shared/projects/review-model.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { loadReview } from "../../workspace/git/load-review.ts";
import { stagedDiffForMessage } from "../../workspace/git/staged-diff.ts";
import { parseReviewAnswer } from "./parse-findings.ts";
import { askAndCount, beginSideWork, listedModels, type SideCallContext } from "./side-work.ts";

const texts = {
  budgetFull: "core.engine.errors.budgetFullReview",
  failed: "core.engine.errors.reviewFailed",
  failedHttp: "core.engine.errors.reviewHttp",
} as const;

const maxDiffLength = 60_000;

/** Report only real faults in this diff, with file, line, severity and remedy, as JSON and nothing else. */
const task = [
  "Sen deneyimli bir kod inceleme uzmanısın. Aşağıdaki git diff değişikliklerini hata (bug), güvenlik açığı, yarış durumu, veri kaybı ve tutarlılık açısından incele.",
  "Yalnızca gerçek ve somut sorunları bildir; önemsiz biçimlendirme yorumları yazma. Sorun yoksa boş dizi döndür.",
  "Yanıtını SADECE geçerli JSON olarak ver (açıklama veya ek metin yazma):",
  '{"findings":[{"file":"goreceli/yol.ts","line":42,"severity":"high|medium|low","title":"Kısa başlık","body":"Sorun ve önerilen çözüm (Türkçe)"}]}',
].join("\n");

/** Has a model look for faults in what the folder has changed since its last commit. */
export async function reviewChanges(
  context: SideCallContext,
  folder: string,
  threadId?: string,
): Promise<ReviewResult> {
  // This has to come first, since it yields the ignore patterns by which the changes are filtered.
  const work = await beginSideWork(context, folder, threadId, texts);
  const { changes, files } = await readChanges(folder, work.ignorePatterns);
  if (changes === "") throw new Error(translate("core.engine.errors.nothingToReview"));
  // When the diff is cut, the prompt ends with a note about it and the result carries the flag, so
  // both the model and the caller learn of it.
  const diffTruncated = changes.length > maxDiffLength;
  const prompt = diffTruncated
    ? `${firstPart(changes, maxDiffLength)}\n${translate("core.codeReview.diffTruncated")}`
    : changes;

  const models = await listedModels(context);
  const modelId = reviewModelId(context.settings.prefs(), models);
  if (!modelId) throw new Error(translate("core.engine.errors.noReviewModel"));

  const rules = await context.instructions.reviewRules(work.thread?.summary.projectPath || folder, files);
  const system = rules ? `${task}\n\nProje kuralları (incelemede dikkate al):\n${rules}` : task;
  const question = { modelId, system, prompt, temperature: 0.1, maxTokens: 1_500, leastTimeoutMs: 30_000 };
  const answer = await askAndCount(context, work, question, texts);
  const review = parseReviewAnswer(answer.text, answer.finishReason);
  // The reason is part of the text's key, so each new reason in `ParsedReview` needs a text of its
  // own.
  if (!review.ok) throw new Error(translate(`core.fixes.review.${review.reason}`));
  return { findings: review.findings, modelId, costUsd: answer.costUsd, diffTruncated };
}

/**
 * Reads unstaged and staged changes side by side and joins them, unstaged first. A file with both
 * kinds appears twice in the text, each time with other hunks.
 */
async function readChanges(folder: string, ignorePatterns: IgnorePatterns) {
  const rules = compileIgnorePatterns(ignorePatterns);
  const [review, staged] = await Promise.all([
    loadReview(folder),
    // Before the first commit, and in a folder without a repository, there may be nothing to read.
    stagedDiffForMessage(folder, ignorePatterns, maxDiffLength).catch(() => ""),
  ]);
  // These files are filtered here, while the staged diff is given the patterns when it is read.
  // Without a review there are no unstaged files, and the staged part can still stand alone.
  const visible = (review?.files ?? []).filter(({ path }) => !isIgnoredPath(path, folder, rules));
  const unstaged = visible.map(({ path, status, hunks }) =>
    [
      `diff --git a/${path} b/${path}`,
      `status: ${status}`,
      ...hunks.flatMap(({ header, lines }) => [header, ...lines]),
    ].join("\n"),
  );
  // Paths come from the diff's own header lines: `--- a/src/x.ts` and `+++ b/src/x.ts` both give
  // `src/x.ts`. Both sides are needed because an added or deleted file has `/dev/null` on one of
  // them, which doesn't match. A file that was merely edited is therefore listed twice.
  const stagedPaths = [...staged.matchAll(/^(?:--- a|\+\+\+ b)\/([^\t\n]+)/gm)].map(([, path = ""]) => path);
  return {
    changes: [unstaged.join("\n\n"), staged].filter(Boolean).join("\n\n").trim(),
    files: [...visible.map(({ path }) => path), ...stagedPaths],
  };
}
