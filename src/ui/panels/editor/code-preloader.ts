/*
 * Keeps the code files of one project loaded at a time, within limits on their number and size.
 * Asking for another root makes it current, unloads the previous one and loads the new one in
 * batches; asking for the same root again waits for the same load. Batches check the current
 * project as they go, since it can change during any wait.
 */
import type { Orvane } from "../../../bridge/orvane.ts";
import { isCodeNavigable } from "./code-files.ts";
import type { OpenFiles } from "./open-files.ts";

const maxFiles = 140;
const maxCharacters = 6_000_000;
const batchSize = 8;

interface Preload {
  readonly root: string;
  readonly paths: Set<string>;
  done?: Promise<void>;
}

/** Loads one project's TypeScript and JavaScript files, so that code navigation reaches files without a tab. */
export class CodePreloader {
  private current: Preload | undefined;
  private readonly orvane: Pick<Orvane, "listFiles">;
  private readonly files: OpenFiles;

  constructor(orvane: Pick<Orvane, "listFiles">, files: OpenFiles) {
    this.orvane = orvane;
    this.files = files;
    files.onRelease((root, path) => {
      const { current } = this;
      // A preloaded file that is released elsewhere is loaded again, so that navigation can still
      // reach it.
      if (current?.root === root && current.paths.has(path)) void this.loadBatch(current, [path]);
    });
  }

  /** Releases the previous project's models. */
  async preload(root: string): Promise<void> {
    if (this.current?.root !== root) {
      const before = this.current;
      const preload: Preload = { root, paths: new Set() };
      this.current = preload;
      if (before) this.unload(before, before.paths);
      preload.done = this.loadAll(preload);
    }
    await this.current.done;
    await this.files.reloadOthers();
  }

  private async loadAll(preload: Preload): Promise<void> {
    const answer = await this.orvane.listFiles(preload.root);
    if (!answer.ok) {
      // The next code file that is shown tries again.
      if (this.current === preload) this.current = undefined;
      return;
    }
    const paths = answer.files.filter(isCodeNavigable).slice(0, maxFiles);
    let characters = 0;
    // The size is checked between batches, so the last one may overshoot: at 5,900,000 characters
    // another 8 files are still loaded. With 140 paths there are at most 18 batches.
    while (paths.length > 0 && characters < maxCharacters && this.current === preload) {
      characters += await this.loadBatch(preload, paths.splice(0, batchSize));
    }
  }

  /** Returns the number of characters loaded. Files that can't be opened are skipped. */
  private async loadBatch(preload: Preload, paths: readonly string[]): Promise<number> {
    for (const path of paths) preload.paths.add(path);
    const results = await Promise.allSettled(
      paths.map(async (path) => (await this.files.load(preload.root, path)).model.getValueLength()),
    );
    // The project was switched during the load, after its paths were unloaded, so this batch is
    // unloaded here. Roots are compared rather than objects: after switching from A to B and back,
    // a late batch of A is kept.
    if (this.current?.root !== preload.root) this.unload(preload, paths);
    return results.reduce((sum, result) => sum + (result.status === "fulfilled" ? result.value : 0), 0);
  }

  private unload({ root }: Preload, paths: Iterable<string>): void {
    for (const path of paths) this.files.unload(root, path);
  }
}
