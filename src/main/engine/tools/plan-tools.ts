/*
 * Gives an agent two tools that set the checklist shown with a thread: one proposes a plan, the
 * other updates its progress. In both, normalize first turns whatever the model sent into the
 * expected shape, then execute cuts it to size and replaces the thread's plan as a whole.
 * Proposing also answers whether the person has agreed, which tells the agent to carry on or to
 * stop there.
 */
import { z } from "zod";
import type { AgentTool } from "../../../agent/tool.ts";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import { isRecord } from "../../../shared/is-record.ts";
import type { PlanStep } from "../../../shared/threads/plan-steps.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import type { LiveThread } from "../live-thread.ts";

/**
 * Further steps are dropped without a word to the agent: of 15 proposed steps, the first 12 are
 * kept.
 */
const stepLimit = 12;
const titleLimit = 160;

const approvedAnswer =
  "The person approved this plan. Carry it out now, completely, without asking again (deleting anything still " +
  "needs its own question). Keep the checklist current with update_plan if you use it, and report at the end " +
  "what was done and anything that could not be done.";
/** In modes that change nothing the call runs without a question. */
const shownAnswer =
  "The plan is shown to the person, who has not agreed to it yet. Nothing can be changed in this mode, so end " +
  "your answer here.";

/**
 * Of these fields, execute reads only the steps; the title and the plan text don't go into the
 * checklist.
 */
const proposalInput = z.object({
  title: z.string().describe("Short title in the person's language."),
  plan: z.string().describe("The plan in Markdown: what will change and how, what stays as it is."),
  steps: z.array(z.string()).describe("3-10 short steps in order."),
});

/** Approving the call approves the plan, so this runs only after approval. */
export const proposePlanTool = (thread: LiveThread): AgentTool =>
  defineTool({
    name: toolNames.proposePlan,
    description:
      "Show the person your plan and wait for their go-ahead before a task that changes many files or things " +
      "outside the project (organizing a folder, renaming many files, a long multi-app job). Look around first " +
      "without changing anything; then give a short title, the plan in Markdown (what goes where, in a table or " +
      "list, and anything you will not touch) and 3-10 steps. After approval, carry out exactly this plan " +
      "without asking again; propose again if it has to change. Not for small or single-step tasks.",
    input: proposalInput,
    // The person has already approved, so a missing field must not make the call fail.
    normalize: (given) => {
      // Input that isn't an object counts as one without fields, which gives empty texts and no
      // steps.
      const { title, plan, steps } = isRecord(given) ? given : {};
      // Steps that aren't strings are left out, not converted as the title and the plan are.
      const texts = listOf(steps).filter((step) => typeof step === "string");
      return { title: String(title ?? ""), plan: String(plan ?? ""), steps: texts };
    },
    async execute({ steps }) {
      // Work is taken to begin with the first step, so that one starts as in_progress and the rest
      // as pending.
      const plan = steps.slice(0, stepLimit).map(
        (title, index): PlanStep => ({
          title: firstPart(title, titleLimit),
          status: index === 0 ? "in_progress" : "pending",
        }),
      );
      thread.change({ plan });
      // That this code runs doesn't prove consent, since some modes let the call through without a
      // question. The mark on the current run decides, and without a run the plan counts as not
      // agreed to.
      return thread.run?.isPlanApproved ? approvedAnswer : shownAnswer;
    },
  });

const updateInput = z.object({
  steps: z.array(z.object({ title: z.string(), status: z.enum(["pending", "in_progress", "done"]) })),
});

/**
 * Each call replaces the whole list, so a step the agent leaves out disappears from it.
 */
export const updatePlanTool = (thread: LiveThread): AgentTool =>
  defineTool({
    name: toolNames.updatePlan,
    description:
      "Show the user a live checklist, but only for substantial work with 3 or more distinct steps (in plan " +
      "mode, always). Do not use it for simple or short tasks such as opening an app or a page, answering a " +
      "question, or a single change. Call it once at the start with every step, then again whenever a step " +
      "starts or finishes. Keep 3-8 short steps in the user's language. Exactly one step should be in_progress " +
      "while you work. Before your final answer, call it once more with every finished step marked done.",
    input: updateInput,
    // Entries without a text title are dropped, and an unknown status becomes pending. So a done
    // "Sorted", a "Checked" with status "unknown" and a bare "?" give two steps, done and pending.
    // Records are picked out first because reading a title from null would throw.
    normalize: (given) => ({
      steps: listOf(isRecord(given) ? given.steps : undefined)
        .filter(isRecord)
        .filter(({ title }) => typeof title === "string")
        .map(({ title, status }) => ({
          title,
          status: status === "done" || status === "in_progress" ? status : "pending",
        })),
    }),
    async execute({ steps }) {
      const plan = steps
        .slice(0, stepLimit)
        .map(({ title, status }) => ({ title: firstPart(title, titleLimit), status }));
      thread.change({ plan });
      return "Plan updated.";
    },
  });

/**
 * Makes a missing or misshapen list an empty one, so the filters after it can run on any input.
 */
const listOf = (value: unknown): readonly unknown[] => (Array.isArray(value) ? value : []);
