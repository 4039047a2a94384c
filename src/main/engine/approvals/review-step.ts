import type { ToolCall } from "../../../agent/agent.ts";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { accessInUse } from "../../core/gateway/read-for-connection.ts";
import { stepCheckPrompt } from "../agent-texts.ts";
import type { EngineContext } from "../engine-context.ts";
import type { LiveThread } from "../live-thread.ts";
import { askModel } from "../side-calls/ask-model.ts";
import { recordSideCall, type SideCallContext } from "../usage/record-side-call.ts";

export type ReviewContext = SideCallContext & Pick<EngineContext, "cooldowns">;

const usualReviewer = "gpt-6-luna";
const longestReviewMs = 10_000;

/**
 * Has a model compare a step that would send something with what the person asked for. Only a clear yes
 * counts; otherwise the person is asked.
 */
export async function reviewStep(
  context: ReviewContext,
  thread: LiveThread,
  { input }: ToolCall,
): Promise<boolean> {
  const request = thread.state.items.findLast((item) => item.kind === "user")?.text ?? "";
  return review(context, request, input, thread).catch(() => false);
}

/** Returns the verdict. Rejects when no model gave one. */
export async function review(
  context: ReviewContext,
  request: string,
  input: unknown,
  thread?: LiveThread,
): Promise<boolean> {
  const access = accessInUse(context.settings);
  if (!access) throw new Error(translate("core.engine.errors.setupConnection"));
  if (request.trim() === "") return false;
  const { app, steps } = isRecord(input) ? input : {};
  const step = JSON.stringify({ app, steps: Array.isArray(steps) ? steps : [input] });
  const prompt = JSON.stringify({ person_request: firstPart(request, 3_000), step: firstPart(step, 1_500) });

  const signal = AbortSignal.any([
    AbortSignal.timeout(longestReviewMs),
    ...(thread?.run ? [thread.run.signal] : []),
  ]);
  let failure: unknown;
  for (const modelId of reviewers(context, thread)) {
    try {
      const question = { modelId, system: stepCheckPrompt, prompt, effort: "low", maxTokens: 200 } as const;
      const answer = await askModel(access, question, signal);
      recordSideCall(context, thread, { askedModelId: modelId, ...answer });
      return isAffirmative(answer.text);
    } catch (error) {
      failure = error;
      if (signal.aborted) break;
      // Try the next model. The thread's own model is never put on cooldown.
      if (modelId !== thread?.summary.modelId) context.cooldowns.coolDown(modelId);
    }
  }
  throw failure;
}

function reviewers({ settings, models, cooldowns }: ReviewContext, thread?: LiveThread): ReadonlySet<string> {
  const isListed = (modelId: string) => models().some(({ id }) => id === modelId);
  const preferred = [usualReviewer, settings.prefs().computerModel].flatMap((modelId) => {
    const available = cooldowns.available(modelId ?? undefined);
    return available !== undefined && isListed(available) ? [available] : [];
  });
  const candidates = thread ? [...preferred, thread.summary.modelId] : preferred;
  return new Set(candidates.length > 0 ? candidates : [usualReviewer]);
}

/** The whole answer must be the verdict: a model that only quotes one has not given it. */
export function isAffirmative(answer: string): boolean {
  const text = /^```\w*\s*\n(.*?)\n?\s*```$/s.exec(answer.trim())?.[1] ?? answer;
  try {
    const verdict: unknown = JSON.parse(text);
    return isRecord(verdict) && verdict.allow === true;
  } catch {
    return false;
  }
}
