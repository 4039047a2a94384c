import { Emitter, type Unsubscribe } from "../shared/emitter.ts";

/** After shutdown, the process is forced to exit if something keeps it alive for this long. */
const lingeringMs = 2_000;

/**
 * The single shutdown path, for the menu, the last window and signals. Further requests while it is under way
 * wait for the same shutdown.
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
    setTimeout(exit, lingeringMs).unref();
  }
}

function exit(): void {
  // Node would wait for ever for a call to a drive that doesn't answer.
  if (process.getActiveResourcesInfo().some((name) => name.startsWith("FSReq")))
    process.kill(process.pid, "SIGKILL");
  process.exit();
}
