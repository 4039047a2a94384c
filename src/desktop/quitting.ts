import { Emitter, type Unsubscribe } from "../shared/emitter.ts";

/** What still keeps the process alive after the end of all its parts gets this long. */
const lingeringMs = 2_000;

/**
 * The one way out of the application, for its menu, its last window and the signals of the system.
 * Whoever asks while it is under way waits for the same end.
 */
export class Quitting {
  private readonly listeners = new Emitter<[], Promise<void>>();
  private readonly end: () => Promise<void>;
  private ending: Promise<void> | undefined;

  constructor(end: () => Promise<void>) {
    this.end = end;
  }

  onBefore(listener: () => Promise<void> | undefined): Unsubscribe {
    return this.listeners.subscribe(async () => listener());
  }

  readonly quit = (): Promise<void> => {
    this.ending ??= this.run();
    return this.ending;
  };

  private async run(): Promise<void> {
    for (const result of await Promise.allSettled(this.listeners.emit())) {
      // What was not saved is lost either way; the application must still be able to end.
      if (result.status === "rejected") console.error("Quitting:", result.reason);
    }
    await this.end();
    setTimeout(() => process.exit(), lingeringMs).unref();
  }
}
