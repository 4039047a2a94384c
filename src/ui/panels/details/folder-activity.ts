import type { IpcResult } from "../../../bridge/ipc-result.ts";
import { errorMessage } from "../../../shared/errors.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { createStore } from "../../base/state/store.ts";
import type { PanelHost } from "../panel.ts";

export type ActivityHost = Pick<PanelHost, "orvane" | "state" | "toast" | "onFilesChanged" | "reloadFiles">;

/** The folder and task that a tab shows. A new object is made whenever either changes. */
export interface Place {
  readonly root: string;
  readonly threadId: string | undefined;
}

export interface ActivityState {
  readonly place: Place | undefined;
  readonly isLoading: boolean;
  /** The key of the one running action. */
  readonly busy: string | undefined;
  readonly notice: { readonly tone: "ok" | "error"; readonly text: string } | undefined;
}

export interface Success {
  readonly text: string;
  /** How long the notice is shown. Without it, until the next action. */
  readonly noticeMs: number | undefined;
  /** The action has left the files and the repository as they were. */
  readonly isReadOnly?: true;
  /** Updates the tab's own state. Not called when the tab has moved on to another place. */
  readonly apply?: () => void;
}

export interface Subject<Reading> {
  /** Forgets what belongs to the previous place. */
  reset(isNewFolder: boolean): void;
  read(root: string): Promise<Reading>;
  show(reading: Reading): void;
}

/**
 * Keeps a tab in sync with the working folder and runs its actions, one at a time. A result that arrives
 * after the folder or the task has changed is discarded.
 */
export class FolderActivity<Reading = unknown> {
  readonly store = createStore<ActivityState>({
    place: undefined,
    isLoading: false,
    busy: undefined,
    notice: undefined,
  });
  private readonly host: ActivityHost;
  private readonly subject: Subject<Reading>;
  private readCount = 0;
  private latestRead: Promise<void> = Promise.resolve();
  private noticeTimer: ReturnType<typeof setTimeout> | undefined;

  constructor(host: ActivityHost, subject: Subject<Reading>) {
    this.host = host;
    this.subject = subject;
  }

  /** Returns the function that stops following. */
  start(): () => void {
    const follow = () => {
      const { folder: root, thread } = this.host.state.get();
      const threadId = thread?.summary.id;
      this.moveTo(root === undefined ? undefined : { root, threadId });
    };
    const ends = [this.host.state.subscribe(follow), this.host.onFilesChanged(() => void this.refresh())];
    follow();
    return () => {
      for (const end of ends) end();
      this.moveTo(undefined);
    };
  }

  isCurrent(place: Place): boolean {
    return place === this.store.get().place;
  }

  refresh(): Promise<void> {
    this.latestRead = this.read();
    return this.latestRead;
  }

  /** Ignored while another action runs. The action throws the text of its failure. */
  async run(key: string, action: (place: Place) => Promise<Success>): Promise<void> {
    const { place, busy } = this.store.get();
    if (!place || busy !== undefined) return;
    this.showNotice(undefined);
    this.store.set({ busy: key });
    try {
      const { text, noticeMs, isReadOnly, apply } = await action(place);
      if (this.isCurrent(place)) {
        apply?.();
        this.showNotice({ tone: "ok", text }, noticeMs);
      }
      if (!isReadOnly) await this.host.reloadFiles();
    } catch (error) {
      // A failed push must not pass for a successful one because the person looked elsewhere.
      if (!this.isCurrent(place)) return this.host.toast("error", describe(error));
      this.showNotice({ tone: "error", text: describe(error) });
      void this.refresh();
    }
    // The buttons are re-enabled together with the refreshed list that they act on.
    await this.latestRead;
    if (this.isCurrent(place)) this.store.set({ busy: undefined });
  }

  /** For requests that change nothing and may run beside an action. Returns undefined on failure. */
  async ask<Answer>(request: (place: Place) => Promise<Answer>): Promise<Answer | undefined> {
    const { place } = this.store.get();
    if (!place) return undefined;
    try {
      const answer = await request(place);
      return this.isCurrent(place) ? answer : undefined;
    } catch (error) {
      if (this.isCurrent(place)) this.showNotice({ tone: "error", text: describe(error) });
      return undefined;
    }
  }

  showNotice(notice: ActivityState["notice"], clearAfterMs?: number): void {
    clearTimeout(this.noticeTimer);
    this.store.set({ notice });
    if (clearAfterMs) this.noticeTimer = setTimeout(() => this.showNotice(undefined), clearAfterMs);
  }

  private moveTo(place: Place | undefined): void {
    const before = this.store.get().place;
    if (place?.root === before?.root && place?.threadId === before?.threadId) return;
    this.showNotice(undefined);
    this.store.set({ place, busy: undefined, isLoading: false });
    this.subject.reset(place?.root !== before?.root);
    void this.refresh();
  }

  private async read(): Promise<void> {
    const number = ++this.readCount;
    const { place } = this.store.get();
    if (!place) return;
    const readError = translate("panel.review.readError");
    this.store.set({ isLoading: true });
    try {
      const reading = await this.subject.read(place.root);
      if (number !== this.readCount) return;
      this.subject.show(reading);
      if (this.store.get().notice?.text === readError) this.showNotice(undefined);
    } catch (error) {
      console.warn(error);
      if (number === this.readCount) this.showNotice({ tone: "error", text: readError });
    } finally {
      if (number === this.readCount) this.store.set({ isLoading: false });
    }
  }
}

const describe = (error: unknown) => errorMessage(error) || translate("panel.common.actionFailed");

/** Returns the fields of a successful result, or throws its error. */
export function requireOk<Answer extends IpcResult>(answer: Answer): Extract<Answer, { ok: true }> {
  if (!answer.ok) throw new Error(answer.error);
  return answer as Extract<Answer, { ok: true }>;
}

/** An agent or another program may have gone on working since the tab last read the folder. */
export function requireUnchanged(shown: unknown, current: unknown): void {
  if (!isSameData(shown, current)) throw new Error(translate("panel.common.changedMeanwhile"));
}

export const isSameData = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
