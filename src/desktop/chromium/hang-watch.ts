/** After this long without anything happening, a page should have finished its work. */
const quietMs = 1_000;
/** A page that takes longer than this to evaluate an expression counts as hanging. */
export const hangingMs = 5_000;

export interface HangWatchOptions {
  /** Resolves to whether the page has responded. It hasn't if it is gone. */
  ask(): Promise<boolean>;
  onChange(isHanging: boolean): void;
}

/** Notices when a page stops responding. An idle page is never asked. */
export class HangWatch {
  private readonly options: HangWatchOptions;
  private isHanging = false;
  private isAsking = false;
  private hasMore = false;

  constructor(options: HangWatchOptions) {
    this.options = options;
  }

  /** Something was sent to the page, or came from it. */
  readonly notice = (): void => {
    if (this.isAsking) this.hasMore = true;
    else void this.ask();
  };

  private async ask(): Promise<void> {
    this.isAsking = true;
    do {
      this.hasMore = false;
      await new Promise((resolve) => setTimeout(resolve, quietMs).unref());
      const late = setTimeout(() => this.change(true), hangingMs).unref();
      const hasResponded = await this.options.ask();
      clearTimeout(late);
      if (hasResponded) this.change(false);
    } while (this.hasMore);
    this.isAsking = false;
  }

  private change(isHanging: boolean): void {
    if (this.isHanging === isHanging) return;
    this.isHanging = isHanging;
    this.options.onChange(isHanging);
  }
}
