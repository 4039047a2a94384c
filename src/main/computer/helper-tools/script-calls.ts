/*
 * Carries out the calls that a running script makes: listing and opening apps, reading windows,
 * taking pictures and performing steps. A call that concerns a window first goes through
 * findWindow, which checks that the app is allowed and returns a remembered target with its recent
 * steps. A step then gets its real label or menu title, is approved unless it is an exempt Return,
 * and has its coordinates scaled before it reaches the helper. Apps, targets, pictures and hints
 * are kept for the whole run, so one ScriptCalls belongs to one run.
 */
import { z } from "zod";
import type { ToolContentBlock } from "../../../agent/tool.ts";
import { ComputerHelperError } from "../helper/json-rpc.ts";
import type { CallArguments } from "../script/protocol.ts";
import { scaleStepCoordinates } from "../script/scale-step.ts";
import { isWebBrowser, showsTypedAddress } from "./browsers.ts";
import type { HelperAppSummary, WindowTarget } from "./helper-records.ts";
import { getWindowState, imageBlock, readElements, readWindowState, textsOf } from "./read-window.ts";
import { isSameApp, launchApp, listComputerApps, targetIn, unlessStopped } from "./running-apps.ts";
import { anyStep, listMenuItems, runHelperStep, type Step, withRealNames } from "./steps.ts";
import {
  findAllowedApp,
  requireAllowed,
  requireApproved,
  requireApprovedStep,
  type ToolUse,
} from "./tool-use.ts";

interface ScriptWindow {
  /** As the script named it. */
  readonly name: string;
  readonly app: HelperAppSummary;
  readonly target: WindowTarget;
  /** The last three, for telling what a Return follows. */
  readonly recentSteps: Step[];
}

/**
 * Pictures beyond this number are still taken and measured for the script, but are left out of the
 * tool's result.
 */
const maxPictures = 4;

/** Answers the calls of one run of a script, and collects what goes into the tool's result beside its value. */
export class ScriptCalls {
  readonly pictures: ToolContentBlock[] = [];
  readonly hintLines: string[] = [];
  private readonly openLink: (address: string) => Promise<void>;
  /**
   * Each app is held under the name that the script used and under its bundle id, so either finds
   * it without a new search.
   */
  private readonly apps = new Map<string, HelperAppSummary>();
  /**
   * Keyed by process id and window number, so two names for one app share a target and its recent
   * steps.
   */
  private readonly windows = new Map<string, Pick<ScriptWindow, "target" | "recentSteps">>();

  constructor(openLink: (address: string) => Promise<void>) {
    this.openLink = openLink;
  }

  async answer(use: ToolUse, call: string, args: CallArguments): Promise<unknown> {
    const name = typeof args.app === "string" ? args.app : "";
    const index = typeof args.window === "number" ? args.window : 0;
    // A function, so that calls such as "apps" and "open" don't look for a window that they don't
    // need.
    const window = () => this.findWindow(use, name, index);
    switch (call) {
      case "apps":
        return (await listComputerApps(use)).map(({ name, bundleId, active, windows }) => ({
          name,
          bundleId,
          front: active,
          windows,
        }));
      case "open":
        await this.open(use, String(args.target ?? "").trim());
        return { ok: true };
      case "resolve":
        return this.resolve(use, name, index);
      case "elements":
        return readElements(use, (await window()).target, 3000);
      case "tree": {
        const maxElements = typeof args.max === "number" ? args.max : 1500;
        return textsOf(await readWindowState(use, (await window()).target, { maxElements }));
      }
      case "menuItems":
        return listMenuItems(
          use,
          (await window()).target,
          Array.isArray(args.path) ? args.path.map(String) : [],
        );
      case "screenshot":
        return this.takePicture(use, (await window()).target);
      case "step":
        await runStep(use, await window(), readStep(args.step));
        return { ok: true };
      default:
        throw new ComputerHelperError(`unknown call ${call}`);
    }
  }

  private async open(use: ToolUse, target: string): Promise<void> {
    requireApproved(
      await use.gate.approveStep(use, "Finder", { action: "open", target }),
      `opening ${target}`,
    );
    use.signal.throwIfAborted();
    if (!/^(?:[a-z][a-z\d+.-]*:\/\/|mailto:)/i.test(target)) return launchApp(use, target);
    if (/^(?:https?|mailto|file):/i.test(target)) return this.openLink(target);
    throw new ComputerHelperError("only web, mail and file links can be opened");
  }

  private async resolve(use: ToolUse, name: string, window: number) {
    // Forgets the app, so that findWindow searches the running apps again and the script gets the
    // present list of windows. It is also how an app that has restarted with another process id is
    // found.
    this.apps.delete(name);
    const { app } = await this.findWindow(use, name, window);
    const hint = use.hints.takeLine(use.sessionId, app);
    if (hint !== undefined) this.hintLines.push(hint);
    return { bundleId: app.bundleId, name: app.name, window, windows: app.windows };
  }

  private async findWindow(use: ToolUse, name: string, index: number): Promise<ScriptWindow> {
    const known = this.apps.get(name);
    // Also for a known app: the person may have changed the mode since.
    const app = known ? requireAllowed(use, known) : await findAllowedApp(use, name);
    this.apps.set(name, app).set(app.bundleId, app);
    const key = `${app.pid}:${index}`;
    // The target is made only once. A window other than 0 thus keeps the id it had at first, even
    // if its number in the list changes later, while window 0 carries no id and stays whichever is
    // in front.
    const window = this.windows.get(key) ?? { target: targetIn(app, index), recentSteps: [] };
    this.windows.set(key, window);
    return { name, app, ...window };
  }

  private async takePicture(use: ToolUse, target: WindowTarget) {
    const { screenshot } = await getWindowState(use, target, { tree: false, screenshot: true });
    if (!screenshot) throw new ComputerHelperError("no picture of the window");
    if (this.pictures.length < maxPictures) this.pictures.push(imageBlock(screenshot));
    return { width: screenshot.width, height: screenshot.height, scale: screenshot.scale ?? 1 };
  }
}

function readStep(given: unknown): Step {
  const step = anyStep.safeParse(given ?? {});
  if (!step.success) throw new ComputerHelperError(z.prettifyError(step.error));
  return step.data;
}

async function runStep(use: ToolUse, window: ScriptWindow, given: Step): Promise<void> {
  const { name, app, target, recentSteps } = window;
  // The real names must be known before approval, so that what is judged is what will be pressed
  // and not what the script called it.
  const step = await withRealNames(use, target, given);
  // The array is the one kept in the windows map, so steps add up across calls. The fourth push
  // drops the oldest, and the current step is the last entry, as isExemptReturn expects.
  if (recentSteps.push(step) > 3) recentSteps.shift();
  if (!(await isExemptReturn(use, window, step))) await requireApprovedStep(use, name, step);
  if (step.action === "go") return loadAddress(use, window, step.url ?? "");
  // Without x there are no coordinates to convert. Otherwise the apps are listed afresh, because
  // another window may be in front by now and have a different scale. If the app is no longer
  // listed, its last known windows serve.
  if (step.x === undefined) return runHelperStep(use, target, step);
  const current = (await listComputerApps(use)).find((other) => isSameApp(other, app)) ?? app;
  return runHelperStep(use, target, scaleStepCoordinates(step, use.scales.in(current, target)));
}

/**
 * Lets a key step pass without approval if the gate finds it harmless after the recent steps, or
 * if it is a Return in a web browser whose elements show a typed address.
 */
async function isExemptReturn(
  use: ToolUse,
  { app, target, recentSteps }: ScriptWindow,
  step: Step,
): Promise<boolean> {
  if (step.action !== "key") return false;
  if (use.gate.isHarmlessReturn(app.bundleId, recentSteps, recentSteps.length - 1)) return true;
  if (!/^(?:return|enter)$/i.test(step.key?.trim() ?? "") || !isWebBrowser(app.bundleId)) return false;
  // If the elements can't be read, the empty list makes the answer false and the step needs
  // approval. A stopped call throws instead.
  return (await readElements(use, target, 400).catch(unlessStopped(use, []))).some(showsTypedAddress);
}

async function loadAddress(use: ToolUse, { app, target }: ScriptWindow, url: string): Promise<void> {
  // A line break or tab would be pressed as a key, and what follows it would be typed into the page.
  if (!/^https?:\/\/[^\r\n\t]*$/i.test(url))
    throw new ComputerHelperError("go() takes a web address (https://…)");
  if (!isWebBrowser(app.bundleId)) {
    throw new ComputerHelperError(`go() works only in a web browser; ${app.name} is not one`);
  }
  // The order matters: the shortcut moves the focus to the address field, the text goes there, and
  // Return loads it. These steps skip approval because runStep has already had the whole "go" step
  // approved.
  await runHelperStep(use, target, { action: "key", key: "cmd+l" });
  await runHelperStep(use, target, { action: "type", text: url });
  await runHelperStep(use, target, { action: "key", key: "return" });
}
