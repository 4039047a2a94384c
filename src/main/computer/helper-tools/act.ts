/*
 * Runs a batch of steps in one window of an allowed application, and answers with a numbered log
 * followed by a fresh reading. The target and the coordinate scale are fixed before the first
 * step, so a step that reorders the windows does not redirect the later ones. Each step gets its
 * real names, passes the gate, has its coordinates scaled and goes to the helper, in that order. A
 * failure throws the log together with the window's text; after success the reading may move to a
 * newly opened window.
 */
import type { ToolContentBlock } from "../../../agent/tool.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { ComputerHelperError } from "../helper/json-rpc.ts";
import { scaleStepCoordinates } from "../script/scale-step.ts";
import type { WindowTarget } from "./helper-records.ts";
import { readWindowState, textsOf } from "./read-window.ts";
import {
  detectNewWindow,
  listComputerApps,
  type NewWindow,
  targetIn,
  unlessStopped,
} from "./running-apps.ts";
import { runHelperStep, type Step, withRealNames } from "./steps.ts";
import { findAllowedApp, findAppRefusal, requireApprovedStep, type ToolUse } from "./tool-use.ts";

export interface ActRequest {
  readonly app: string;
  readonly window?: number;
  readonly steps: readonly Step[];
  readonly screenshot?: boolean;
}

/** Runs the steps up to the first failure, then reads the window again, or the one that they have opened. */
export async function act(use: ToolUse, request: ActRequest): Promise<readonly ToolContentBlock[]> {
  const { steps, window = 0, screenshot } = request;
  const app = await findAllowedApp(use, request.app);
  const target = targetIn(app, window);
  const scale = use.scales.in(app, target);
  // The windows are listed before the first step, as the later comparison needs the earlier state.
  // Without a list, `before` is undefined and no new window is looked for.
  const before = stepsMayOpenWindow(steps)
    ? await listComputerApps(use).catch(unlessStopped(use, undefined))
    : undefined;

  const lines: string[] = [];
  for (const [index, step] of steps.entries()) {
    try {
      const real = await withRealNames(use, target, step);
      // Approval is asked for the real step and comes before the helper call, so a refused step is
      // logged as failed without having been done.
      if (use.gate.hasUnjudgedWords(step, real)) await requireApprovedStep(use, request.app, real);
      await runHelperStep(use, target, scaleStepCoordinates(real, scale));
      lines.push(`${index + 1}. ${step.action} ✓`);
    } catch (error) {
      // Stop must surface as its own error, not as a failed step.
      use.signal.throwIfAborted();
      lines.push(`${index + 1}. ${step.action} failed: ${errorMessage(error)}`);
      throw new ComputerHelperError(`${lines.join("\n")}\n\n${textsOf(await readAgain(use, target, false))}`);
    }
  }

  const opened = before && (await detectNewWindow(use, before));
  // A window of a refused application is only named in the log; the reading then stays with the
  // original target.
  const refusal = opened && findAppRefusal(use, opened.app);
  if (opened) lines.push(describeNewWindow(opened, refusal));
  const shown =
    opened && refusal === undefined
      ? { app: opened.app, target: targetIn(opened.app, opened.window.window) }
      : { app, target };
  const blocks = await readAgain(use, shown.target, screenshot);
  return use.hints.prepend([{ type: "text", text: lines.join("\n") }, ...blocks], use.sessionId, shown.app);
}

const stepsMayOpenWindow = (steps: readonly Step[]): boolean =>
  steps.some(({ action }) => action === "click" || action === "double_click" || action === "key");

function describeNewWindow({ app, window }: NewWindow, refusal: string | undefined): string {
  const opened = `A new window opened: ${app.name} [${app.bundleId}]`;
  if (refusal !== undefined) return `${opened}. ${refusal}`;
  return `${opened} window ${window.window} "${window.title}". Its tree is below; continue with app "${app.bundleId}".`;
}

async function readAgain(
  use: ToolUse,
  target: WindowTarget,
  screenshot?: boolean,
): Promise<readonly ToolContentBlock[]> {
  // The steps are already done here, so a failed reading becomes text instead of hiding their
  // outcome.
  try {
    return await readWindowState(use, target, { screenshot });
  } catch (error) {
    use.signal.throwIfAborted();
    return [{ type: "text", text: `Could not read the window again: ${errorMessage(error)}` }];
  }
}
