/*
 * Decides which computer tools a thread gets and follows their use from the first call to the
 * last. Calls reported through stepBegan and stepEnded go to the tracker, whose changes in active
 * threads drive the broadcasts, the tray and the return of the windows. Approvals and thumbnails
 * live here and are shared with the services, which are loaded on first need. A stop request goes
 * out to the subscribed listener, which is expected to end the run.
 */
import type { ToolCall } from "../../agent/agent.ts";
import type { AgentTool } from "../../agent/tool.ts";
import { Emitter } from "../../shared/emitter.ts";
import { lazy } from "../../shared/lazy.ts";
import { describeComputerStep, isComputerTool } from "../../shared/threads/computer-steps.ts";
import { toolNames } from "../../shared/threads/tool-names.ts";
import type { Broadcast } from "../core/broadcast.ts";
import type { PreferenceStore } from "../core/store/preferences.ts";
import { ComputerUseTray } from "./activity/computer-tray.ts";
import { ComputerUseTracker } from "./activity/tracker.ts";
import type { ComputerServices, ServiceOptions } from "./computer-services.ts";
import { computerUsePrompt } from "./prompts/computer-use-prompt.ts";
import { Thumbnails } from "./screen/thumbnails.ts";
import { WaitingApprovals } from "./screen/waiting-approvals.ts";

export interface ComputerUseOptions extends ServiceOptions, Pick<PreferenceStore, "prefs"> {
  readonly broadcast: Broadcast;
  showApp(): void;
  /** The tools that work through the computer helper. Asked for only where that is available. */
  helperTools?(services: ComputerServices): Promise<readonly AgentTool[]>;
}

interface Thread {
  readonly id: string;
}

/**
 * Withheld while the computerControl preference is off; tools outside this set, such as the
 * screenshot, stay available.
 */
const controllingTools: ReadonlySet<string> = new Set([
  toolNames.computerAction,
  toolNames.computerAct,
  toolNames.computerScript,
]);

/** Gives agents their tools for the screen and other programs, and shows the person what they do with them. */
export class ComputerUse {
  private readonly options: ComputerUseOptions;
  private readonly tracker = new ComputerUseTracker((threadIds) => this.onThreadsChanged(threadIds));
  private readonly tray: ComputerUseTray;
  private readonly thumbnails = new Thumbnails();
  /**
   * Created here and not with the services, since an approval can be asked or answered before
   * those are loaded.
   */
  private readonly approvals = new WaitingApprovals();
  /**
   * Ids of approved calls that have not ended. stepEnded removes its own, so an approval covers a
   * single call.
   */
  private readonly approvedCalls = new Set<string>();
  private readonly stopRequests = new Emitter<[threadId: string], Promise<void>>();
  /**
   * Field initializers run before the constructor body, so this.options may be read only inside
   * the callback, once the services are asked for.
   */
  private readonly loading = lazy(async (): Promise<ComputerServices> => {
    // The import at the top of the module is for types alone; a value import there would load the
    // services together with this class.
    const { createComputerServices } = await import("./computer-services.ts");
    const isApproved = (toolCallId: string) => this.approvedCalls.has(toolCallId);
    const { thumbnails, approvals } = this;
    return createComputerServices(this.options, { thumbnails, approvals, isApproved });
  });
  /**
   * The answer from the latest toolsFor, kept because restoreFrontWindow runs later, when no
   * thread is active.
   */
  private hasHelper = false;

  /** The listener stops the thread. */
  readonly onStopRequest = this.stopRequests.subscribe;

  constructor(options: ComputerUseOptions) {
    this.options = options;
    this.tray = new ComputerUseTray({
      createTray: (trayOptions) => options.desktop.createTray(trayOptions),
      stop: () => void this.stopAll(),
      showApp: options.showApp,
    });
  }

  services(): Promise<ComputerServices> {
    return this.loading.get();
  }

  /** A thread that works on a server gets none. */
  async toolsFor(thread: { readonly summary: { readonly remote?: unknown } }): Promise<readonly AgentTool[]> {
    if (thread.summary.remote) return [];
    const { helper, helperTools, prefs } = this.options;
    // The default covers an absent helper, for which the second result is undefined.
    const [services, hasHelper = false] = await Promise.all([this.services(), helper?.isAvailable()]);
    this.hasHelper = hasHelper;
    // With the helper, its own tools come first and the pixel tools lose computerAction. If
    // helperTools is not given, the pixel tools stay complete even when a helper is available.
    const tools =
      hasHelper && helperTools
        ? [
            ...(await helperTools(services)),
            ...services.pixelTools.filter(({ name }) => name !== toolNames.computerAction),
          ]
        : services.pixelTools;
    return tools.filter(({ name }) => prefs().computerControl || !controllingTools.has(name));
  }

  async introduction(): Promise<readonly string[]> {
    const { platform, prefs, helper } = this.options;
    if (!prefs().computerControl) return [];
    // Asks the helper itself instead of reading hasHelper, which a toolsFor running at the same
    // time may not have set yet.
    return [computerUsePrompt(platform, { helper: (await helper?.isAvailable()) ?? false })];
  }

  stepBegan(thread: Thread, { toolCallId, toolName, input }: ToolCall): void {
    // Other tools are not tracked, so stepEnded later finds no start time for them and returns no
    // thumbnail.
    if (!isComputerTool(toolName)) return;
    this.tracker.beginCall(thread.id, toolCallId);
    const text = describeComputerStep(toolName, input);
    this.options.broadcast({ type: "computer-step", text });
    this.tray.setStep(text);
  }

  /** Our windows come back, and agents leave them in place until the person has answered. */
  approvalAsked(approvalId: string): void {
    this.approvals.begin(approvalId);
    this.options.desktop.ownWindows.bringBack();
  }

  approvalAnswered(approvalId: string): void {
    this.approvals.end(approvalId);
  }

  stepApproved(toolCallId: string): void {
    this.approvedCalls.add(toolCallId);
  }

  /** Returns the thumbnail of the last picture that the step took. */
  stepEnded(thread: Thread, toolCallId: string, hasFailed: boolean): string | undefined {
    // Removed first and whatever the outcome, so a failed call does not leave its approval behind.
    this.approvedCalls.delete(toolCallId);
    const startedAt = this.tracker.endCall(thread.id, toolCallId);
    return startedAt === undefined || hasFailed ? undefined : this.thumbnails.since(startedAt);
  }

  runEnded(thread: Thread): void {
    this.tracker.end(thread.id);
  }

  /** Returns whether any thread used the computer. */
  async stopAll(): Promise<boolean> {
    // Read before the requests go out, because the listeners end these threads while stopAll waits
    // for them.
    const threadIds = this.tracker.threads();
    await Promise.all(threadIds.flatMap((threadId) => this.stopRequests.emit(threadId)));
    return threadIds.length > 0;
  }

  /** After the tasks have ended. Waits until what they had pressed is released and the clipboard is back. */
  async dispose(): Promise<void> {
    this.tray.hide();
    // Services that were not loaded come back as undefined, and then there is no sandbox to close
    // and no action to wait for. The sandbox closes before the wait.
    const services = await this.loading.peek();
    services?.sandbox.close();
    await services?.guard.actionsEnded();
  }

  private onThreadsChanged(threads: readonly string[]): void {
    const { broadcast, desktop } = this.options;
    broadcast({ type: "computer-use", threads });
    if (threads.length > 0) {
      void this.tray.show();
      return;
    }
    // No thread is left. Clearing the approvals also drops those of calls whose end was not
    // reported.
    this.tray.hide();
    this.approvedCalls.clear();
    desktop.ownWindows.bringBack();
    // A helper that fails here is logged and no more, so the tracker's callback does not throw and
    // the steps above stay done.
    this.restoreFrontWindow().catch((error: unknown) => {
      console.error("The window that was in front could not be brought back.", error);
    });
  }

  private async restoreFrontWindow(): Promise<void> {
    if (this.hasHelper) await this.options.helper?.call("restore_front", {});
  }
}
