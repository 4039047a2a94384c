import type { DiffHunk, ReviewDiff, ReviewFile } from "../../../shared/projects/changes.ts";
import type { ReviewResult } from "../../../shared/projects/code-review.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { createStore } from "../../base/state/store.ts";
import {
  type ActivityHost,
  FolderActivity,
  isSameData,
  requireOk,
  requireUnchanged,
} from "../details/folder-activity.ts";

export type Verdict = "accept" | "reject";

export interface ReviewState {
  /** Undefined until the folder has been read. */
  readonly diff: ReviewDiff | undefined;
  readonly asksRevertAll: boolean;
  readonly isReviewing: boolean;
  /** Of the latest AI review, without the findings that were dismissed. */
  readonly result: ReviewResult | undefined;
}

export const reviewNoticeMs = 1_800;

/** The key of the action on one hunk, one file, or everything. */
export const actionKey = (verdict: Verdict, file?: ReviewFile, hunk?: DiffHunk): string =>
  JSON.stringify([verdict, file?.path, hunk?.index]);

/** The pending changes of the working folder, and what can be done with them. */
export class Review {
  readonly store = createStore<ReviewState>({
    diff: undefined,
    asksRevertAll: false,
    isReviewing: false,
    result: undefined,
  });
  /** The files whose changes the person has folded away. Their rows may be rendered anew at any time. */
  readonly folded = new Set<string>();
  readonly activity: FolderActivity<ReviewDiff>;
  private readonly orvane: ActivityHost["orvane"];

  constructor(host: ActivityHost) {
    this.orvane = host.orvane;
    this.activity = new FolderActivity(host, {
      reset: (isNewFolder) => {
        if (isNewFolder) this.folded.clear();
        this.store.set({
          asksRevertAll: false,
          isReviewing: false,
          ...(isNewFolder && { diff: undefined, result: undefined }),
        });
      },
      read: (root) => host.orvane.getReview(root),
      show: (diff) => this.show(diff),
    });
  }

  /** Without a hunk, the whole file. */
  settle(action: Verdict, file: ReviewFile, hunk?: DiffHunk): Promise<void> {
    const { path } = file;
    return this.activity.run(actionKey(action, file, hunk), async ({ root }) => {
      // The main process compares a hunk itself.
      if (!hunk) {
        const { files } = await this.orvane.getReview(root);
        const current = files.find((each) => each.path === path);
        requireUnchanged(file, current);
      }
      const part = hunk
        ? { hunk: hunk.index, header: hunk.header, lines: hunk.lines }
        : { hunk: "all" as const };
      requireOk(await this.orvane.reviewHunk({ root, path, action, ...part }));
      const reverted = file.status === "A" ? "newFileTrashed" : "changeReverted";
      const text = translate(`panel.review.${action === "accept" ? "changeAccepted" : reverted}`);
      return { text, noticeMs: reviewNoticeMs };
    });
  }

  async settleAll(action: Verdict): Promise<void> {
    const shown = this.store.get().diff?.files;
    await this.activity.run(actionKey(action), async ({ root }) => {
      this.askRevertAll(false);
      requireUnchanged(shown, (await this.orvane.getReview(root)).files);
      // A review lists only so many new files. The others come up once these are settled.
      const shownPaths = shown?.map(({ path }) => path);
      requireOk(await this.orvane.reviewAll({ root, action, shownPaths }));
      const text = translate(action === "accept" ? "panel.review.allAccepted" : "panel.review.allReverted");
      return { text, noticeMs: reviewNoticeMs };
    });
  }

  askRevertAll(asksRevertAll: boolean): void {
    this.store.set({ asksRevertAll });
  }

  async runAiReview(): Promise<void> {
    if (this.store.get().isReviewing) return;
    this.activity.showNotice(undefined);
    const result = await this.activity.ask(async (place) => {
      this.store.set({ isReviewing: true });
      try {
        return requireOk(await this.orvane.reviewRunAgent(place));
      } finally {
        if (this.activity.isCurrent(place)) this.store.set({ isReviewing: false });
      }
    });
    if (result) this.store.set({ result });
  }

  dismiss(findingId: string): void {
    this.store.set(({ result }) => ({
      result: result && { ...result, findings: result.findings.filter(({ id }) => id !== findingId) },
    }));
  }

  /** Files that are unchanged stay the same objects, so their blocks don't render again. */
  private show(diff: ReviewDiff): void {
    const known = new Map(this.store.get().diff?.files.map((file) => [file.path, file]));
    const files = diff.files.map((file) => {
      const before = known.get(file.path);
      return before && isSameData(before, file) ? before : file;
    });
    this.store.set({ diff: { ...diff, files }, ...(files.length === 0 && { asksRevertAll: false }) });
  }
}
