import { Emitter } from "../../shared/emitter.ts";

const afterFirstListMs = 300;
const latestMs = 5_000;

/** The two moments of a start that services wait for, so that the window shows itself first. */
export class StartupEvents {
  private readonly windowCreated = new Emitter();
  private readonly settled = new Emitter();

  readonly onMainWindowCreated = this.windowCreated.subscribe;
  /** The time to begin network work. Listeners are called once. */
  readonly onSettled = this.settled.subscribe;

  mainWindowCreated(): void {
    this.windowCreated.emit();
    this.settleIn(latestMs);
  }

  /** A window has asked for the list of tasks, so it is about to be usable. */
  readonly threadsListed = (): void => this.settleIn(afterFirstListMs);

  private settleIn(delayMs: number): void {
    setTimeout(() => {
      this.settled.emit();
      this.settled.clear();
    }, delayMs).unref();
  }
}
