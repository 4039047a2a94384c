import type {
  GhAvailability,
  MergeMethod,
  PrComment,
  PullRequest,
} from "../../../shared/projects/pull-requests.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { createStore } from "../../base/state/store.ts";
import { type ActivityHost, type FolderActivity, requireOk } from "../details/folder-activity.ts";

export interface PullRequestForm {
  readonly title: string;
  readonly body: string;
  readonly base: string;
}

export interface PullRequestsState {
  readonly availability: GhAvailability | undefined;
  /** As read, created or merged here. Without one, the tab shows what the task remembers. */
  readonly loaded: PullRequest | undefined;
  readonly isRefreshing: boolean;
  /** Undefined while the form is closed. */
  readonly form: PullRequestForm | undefined;
}

const initialState: PullRequestsState = {
  availability: undefined,
  loaded: undefined,
  isRefreshing: false,
  form: undefined,
};

const createdNoticeMs = 3_500;

const targetOf = ({ url, number }: PullRequest) => url || number;

type Activity = Pick<FolderActivity, "run" | "ask" | "showNotice">;

/** The pull request of the shown task or branch. */
export class PullRequests {
  readonly store = createStore(initialState);
  private readonly host: ActivityHost;
  private readonly activity: Activity;
  /** Creating a pull request pushes the branch, so it is checked like a push. */
  private readonly requireShownBranch: (root: string) => Promise<void>;
  private readCount = 0;

  constructor(host: ActivityHost, activity: Activity, requireShownBranch: (root: string) => Promise<void>) {
    this.host = host;
    this.activity = activity;
    this.requireShownBranch = requireShownBranch;
  }

  reset(): void {
    this.overtakeReads(initialState);
  }

  async refresh(): Promise<void> {
    const number = ++this.readCount;
    const target = this.host.state.get().thread?.summary.pr?.url;
    this.store.set({ isRefreshing: true });
    const answer = await this.activity.ask((place) => this.host.orvane.prStatus({ ...place, target }));
    if (number !== this.readCount) return;
    this.store.set({
      isRefreshing: false,
      ...(answer && { availability: answer.availability, loaded: answer.pr ?? undefined }),
    });
  }

  create({ title, body, base }: PullRequestForm, draft: boolean): Promise<void> {
    return this.activity.run(draft ? "pr-draft" : "pr-create", async (place) => {
      await this.requireShownBranch(place.root);
      const request = { ...place, title: title.trim(), body, draft, base: base.trim() || undefined };
      const { pr } = requireOk(await this.host.orvane.prCreate(request));
      return {
        text: translate(pr.isDraft ? "panel.git.draftPrOpened" : "panel.git.prOpened", { number: pr.number }),
        noticeMs: createdNoticeMs,
        apply: () => this.overtakeReads({ loaded: pr, form: undefined }),
      };
    });
  }

  /** The main process asks the person first. */
  merge(shown: PullRequest, method: MergeMethod): Promise<void> {
    return this.activity.run("pr-merge", async (place) => {
      const { pr } = requireOk(await this.host.orvane.prMerge({ ...place, target: targetOf(shown), method }));
      return {
        text: translate("panel.git.prMerged", { number: pr.number }),
        noticeMs: undefined,
        apply: () => this.overtakeReads({ loaded: pr }),
      };
    });
  }

  /** Returns undefined after a failure, which is shown as the tab's notice. */
  readComments(pr: PullRequest): Promise<readonly PrComment[] | undefined> {
    this.activity.showNotice(undefined);
    return this.activity.ask(
      async ({ root }) =>
        requireOk(await this.host.orvane.prComments({ root, target: targetOf(pr) })).comments,
    );
  }

  /** A read that is still pending began before this change, so its result is dropped. */
  private overtakeReads(change: Partial<PullRequestsState>): void {
    this.readCount++;
    this.store.set({ ...change, isRefreshing: false });
  }
}
