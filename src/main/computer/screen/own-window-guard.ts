import { setTimeout as wait } from "node:timers/promises";
import type { Point } from "../../../desktop/computer-facilities.ts";
import type { Desktop } from "../../../desktop/desktop.ts";
import type { WaitingApprovals } from "./waiting-approvals.ts";

/** What lay below the windows has to be drawn, and another program has to get the keyboard. */
const usualSettleMs = 450;
const margin = 6;

const refusals = {
  // Our own buttons and settings are the person's: click the target program, or hand over.
  point:
    "Bu nokta Tavrino'in kendi penceresinde. Ajan Tavrino'in onay düğmelerine, ayarlarına veya menülerine " +
    "tıklayamaz. Önce hedef uygulamanın penceresine tıklayın; Tavrino'te yapılması gereken bir adım varsa " +
    "request_user_takeover ile kullanıcıya bırakın.",
  // Typing would go to our own window: click the target program first.
  keyboard:
    "Tavrino şu an öndeki uygulama; klavye girdisi Tavrino'in kendisine gider. Önce hedef uygulamanın " +
    "penceresine tıklayın (computer_action click), sonra yazın.",
  // Our window came to the front: take a new screenshot, then go on.
  interrupted:
    "Tavrino'in penceresi öne geldi; işlem yarıda kesildi. Yeni bir ekran görüntüsü alıp devam edin.",
};

/** Keeps the application's own windows out of an agent's sight and reach. */
export class OwnWindowGuard {
  private readonly desktop: Pick<Desktop, "ownWindows" | "screen">;
  private readonly approvals: Pick<WaitingApprovals, "answered">;
  private readonly settleMs: number;
  private readonly actions = new Set<Promise<unknown>>();
  private settledAt = 0;

  constructor(
    desktop: Pick<Desktop, "ownWindows" | "screen">,
    approvals: Pick<WaitingApprovals, "answered">,
    settleMs = usualSettleMs,
  ) {
    this.desktop = desktop;
    this.approvals = approvals;
    this.settleMs = settleMs;
  }

  /** They stay hidden until an approval, the person or the end of computer use brings them back. */
  async hide(signal: AbortSignal): Promise<void> {
    const { ownWindows } = this.desktop;
    for (;;) {
      signal.throwIfAborted();
      if (ownWindows.areShowing) {
        // Another task may be asking the person something.
        await this.approvals.answered(signal);
        ownWindows.putAway();
        this.settledAt = performance.now() + this.settleMs;
      }
      const leftMs = this.settledAt - performance.now();
      if (leftMs <= 0) return;
      await wait(leftMs, undefined, { signal });
    }
  }

  /** A picture during which one of the windows came back is dropped and taken again. */
  async lookWhileHidden<Result>(signal: AbortSignal, look: () => Promise<Result>): Promise<Result> {
    for (;;) {
      const seen = await this.actWhileHidden(signal, async (interrupted) => {
        const result = await look();
        return interrupted.aborted ? undefined : { result };
      });
      if (seen) return seen.result;
    }
  }

  /** The action's signal also aborts when one of the windows appears, as for another task's approval. */
  async actWhileHidden<Result>(
    signal: AbortSignal,
    act: (signal: AbortSignal) => Promise<Result>,
  ): Promise<Result> {
    await this.hide(signal);
    const shown = new AbortController();
    const unsubscribe = this.desktop.ownWindows.onShown(() => shown.abort());
    const action = act(AbortSignal.any([signal, shown.signal]));
    this.actions.add(action);
    try {
      return await action;
    } catch (error) {
      throw shown.signal.aborted && !signal.aborted
        ? new Error(refusals.interrupted, { cause: error })
        : error;
    } finally {
      unsubscribe();
      this.actions.delete(action);
    }
  }

  /** An action that was stopped still releases its keys and gives the clipboard back. */
  async actionsEnded(): Promise<void> {
    await Promise.allSettled(this.actions);
  }

  async requireOutside(point: Point): Promise<Point> {
    const { ownWindows, screen } = this.desktop;
    const isWithin = (value: number, start: number, size: number) =>
      value >= start - margin && value <= start + size + margin;
    const isOnWindow = (await ownWindows.readAreas()).some(
      ({ x, y, width, height }) => isWithin(point.x, x, width) && isWithin(point.y, y, height),
    );
    // The menu bar at the top of the screen belongs to the application that has the keyboard.
    const workArea = (await ownWindows.hasKeyboard())
      ? await screen.workAreaNear(point.x, point.y)
      : undefined;
    if (isOnWindow || (workArea && point.y < workArea.y)) throw new Error(refusals.point);
    return point;
  }

  /**
   * Rejects when keys would land in one of the windows. For a call that the person has approved they get another
   * chance to give way; the returned text then tells the model so.
   */
  async requireKeyboardElsewhere(isApproved: boolean, signal: AbortSignal): Promise<string> {
    const { ownWindows } = this.desktop;
    if (!(await ownWindows.hasKeyboard())) return "";
    if (isApproved) {
      this.settledAt = performance.now() + this.settleMs;
      await this.hide(signal);
      if (!(await ownWindows.hasKeyboard()))
        return " Tavrino, tuşların arkadaki uygulamaya gitmesi için gizlendi.";
    }
    throw new Error(refusals.keyboard);
  }
}
