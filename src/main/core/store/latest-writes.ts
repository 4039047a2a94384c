interface Waiting<Content> {
  content: () => Content;
  readonly done: Promise<void>;
}

/**
 * Coalesces writes of files that change faster than the disk can follow. The writes of one file stay in
 * order, and of those that are waiting only the latest is carried out.
 */
export class LatestWrites<Content = string> {
  private readonly running = new Map<string, Promise<void>>();
  private readonly waiting = new Map<string, Waiting<Content>>();
  private readonly writeFile: (path: string, content: Content) => Promise<void>;

  constructor(writeFile: (path: string, content: Content) => Promise<void>) {
    this.writeFile = writeFile;
  }

  /** Resolves when this content, or a later one, is on the disk. */
  write(path: string, content: () => Content): Promise<void> {
    const known = this.waiting.get(path);
    if (known) {
      known.content = content;
      return known.done;
    }
    const earlier = Promise.allSettled([this.running.get(path)]);
    const next: Waiting<Content> = { content, done: earlier.then(() => this.start(path, next)) };
    this.waiting.set(path, next);
    return next.done;
  }

  /** Resolves when what was written before the call has reached the disk, or failed to. */
  async settled(path?: string): Promise<void> {
    const paths = path === undefined ? [...this.waiting.keys(), ...this.running.keys()] : [path];
    await Promise.allSettled(paths.map((each) => this.waiting.get(each)?.done ?? this.running.get(each)));
  }

  /** Drops this file's pending write, and resolves when no write of it is in progress. */
  async cancel(path: string): Promise<void> {
    this.waiting.delete(path);
    await Promise.allSettled([this.running.get(path)]);
  }

  private async start(path: string, next: Waiting<Content>): Promise<void> {
    // It may have been cancelled.
    if (this.waiting.get(path) !== next) return;
    this.waiting.delete(path);
    const write = this.writeFile(path, next.content());
    this.running.set(path, write);
    try {
      await write;
    } finally {
      this.running.delete(path);
    }
  }
}
