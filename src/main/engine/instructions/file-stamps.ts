import type { Stats } from "node:fs";
import { lstat } from "node:fs/promises";
import { Worker } from "node:worker_threads";

/** The stamp of each path. */
export type FileStamps = ReadonlyMap<string, string>;

/** Changes whenever the file does. It is also serialised into the worker, so it must be self-contained. */
export const stampOf = (status: Stats | undefined): string =>
  status ? `${status.ino} ${status.size} ${status.mtimeMs} ${status.ctimeMs}` : "missing";

/** Up to this many files are not worth a worker's memory. */
const maxWithoutWorker = 32;
const workerIdleMs = 10 * 60_000;

const workerSource = `
  const { lstatSync } = require("node:fs");
  const { parentPort } = require("node:worker_threads");
  const stampOf = ${stampOf};
  const statusOf = (path) => {
    try {
      return lstatSync(path);
    } catch {
      return undefined;
    }
  };
  const known = new Map();
  parentPort.on("message", ({ owner, stamps = known.get(owner) }) => {
    known.set(owner, stamps);
    parentPort.postMessage([...stamps].every(([path, stamp]) => stampOf(statusOf(path)) === stamp));
  });`;

/**
 * Compares stamps with the disk. Hundreds of asynchronous calls would occupy the main thread for milliseconds
 * before each message, so a worker thread makes them.
 */
export class StampChecker {
  private worker: StampWorker | undefined;

  /** `owner` tells the lists of stamps apart, because each is passed to the worker only once. */
  async areCurrent(owner: string, stamps: FileStamps): Promise<boolean> {
    if (stamps.size > maxWithoutWorker) {
      if (!this.worker || this.worker.hasEnded) this.worker = new StampWorker();
      return this.worker.areCurrent(owner, stamps);
    }
    const checks = [...stamps].map(
      async ([path, stamp]) => stampOf(await lstat(path).catch(() => undefined)) === stamp,
    );
    return !(await Promise.all(checks)).includes(false);
  }
}

/** Ends itself when it is idle, and keeps the process alive only while it works. */
class StampWorker {
  hasEnded = false;
  private readonly thread = new Worker(workerSource, { eval: true, execArgv: [] });
  private readonly idleTimer = setTimeout(() => this.end(), workerIdleMs).unref();
  private readonly passed = new Map<string, FileStamps>();
  /** The worker replies in order. */
  private readonly waiting: ((areCurrent: boolean) => void)[] = [];

  constructor() {
    this.thread.on("message", (areCurrent: boolean) => {
      this.waiting.shift()?.(areCurrent);
      if (this.waiting.length === 0) this.thread.unref();
    });
    this.thread.on("error", (error) => {
      console.error("Checking rules and skills for changes failed:", error);
      this.end();
    });
  }

  areCurrent(owner: string, stamps: FileStamps): Promise<boolean> {
    this.idleTimer.refresh();
    this.thread.ref();
    this.thread.postMessage(this.passed.get(owner) === stamps ? { owner } : { owner, stamps });
    this.passed.set(owner, stamps);
    return new Promise((resolve) => this.waiting.push(resolve));
  }

  /** Files that could not be checked count as changed, and are read again. */
  private end(): void {
    this.hasEnded = true;
    clearTimeout(this.idleTimer);
    for (const resolve of this.waiting.splice(0)) resolve(false);
    void this.thread.terminate();
  }
}
