import type { Unsubscribe } from "./desktop.ts";

/** What listeners may take before the application ends without them, after the last of its parts has ended. */
const exitMs = 2_000;

/**
 * The one way out of the application, for its menu, its last window and the signals of the system.
 * Whoever asks while it is under way waits for the same end.
 */
export class Quitting {
  private readonly listeners = new Set<() => Promise<void> | undefined>();
  private readonly end: () => Promise<void>;
  private ending: Promise<void> | undefined;

  constructor(end: () => Promise<void>) {
    this.end = end;
    for (const signal of ["SIGTERM", "SIGINT", "SIGHUP"] as const) process.on(signal, this.quit);
  }

  onBefore(listener: () => Promise<void> | undefined): Unsubscribe {
    const own = () => listener();
    this.listeners.add(own);
    return () => this.listeners.delete(own);
  }

  readonly quit = (): Promise<void> => {
    this.ending ??= this.run();
    return this.ending;
  };

  private async run(): Promise<void> {
    const results = await Promise.allSettled([...this.listeners].map(async (listener) => listener()));
    for (const result of results) {
      // What was not saved is lost either way; the application must still be able to end.
      if (result.status === "rejected") console.error("Quitting:", result.reason);
    }
    await this.end();
    // Whatever still keeps the process alive would otherwise do so without a window.
    setTimeout(() => process.exit(), exitMs).unref();
  }
}
