/*
 * Holds the Git state of the working folder and runs the actions on it. FolderActivity calls back
 * to reset, read and show the status, and each action goes through its run(), returning a notice
 * and, where needed, an `apply` step for the store. Before a commit, a push or a new pull request
 * the status is read again and compared with the shown one, so the action doesn't work on
 * something the tab hasn't shown. Slow answers are tied to the folder they began in by its root or
 * place.
 */
import { formatMoney } from "../../../shared/account/money.ts";
import type { GitStatus } from "../../../shared/projects/git-status.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { getPreferences } from "../../base/state/preferences.ts";
import { createStore } from "../../base/state/store.ts";
import {
  type ActivityHost,
  FolderActivity,
  requireOk,
  requireUnchanged,
} from "../details/folder-activity.ts";
import { PullRequests } from "./pull-requests.ts";

export interface RepositoryState {
  /** Undefined until the folder has been read. */
  readonly status: GitStatus | undefined;
  /** The last push was rejected because the remote branch has other commits. */
  readonly offersForce: boolean;
  /** By folder: what was written for one project must not be committed to another. */
  readonly commitMessages: ReadonlyMap<string, string>;
  readonly isNamingBranch: boolean;
  readonly branchName: string;
}

export const gitNoticeMs = 3_000;
const pushNoticeMs = 3_500;
const suggestionNoticeMs = 4_000;

/** What a commit and a push act on. Either is refused when this is no longer what the tab shows. */
const commitFacts = (status?: GitStatus) => [status?.branch, status?.staged];
/**
 * A push sends commits, so the last commit and the upstream count here, and the staged files
 * don't.
 */
const pushFacts = (status?: GitStatus) => [status?.branch, status?.upstream, status?.lastCommit];

/** The repository of the working folder, and what can be done with it. */
export class Repository {
  readonly store = createStore<RepositoryState>({
    status: undefined,
    offersForce: false,
    commitMessages: new Map(),
    isNamingBranch: false,
    branchName: "",
  });
  readonly activity: FolderActivity<GitStatus>;
  readonly pullRequests: PullRequests;
  private readonly orvane: ActivityHost["orvane"];

  constructor(host: ActivityHost) {
    this.orvane = host.orvane;
    // These callbacks use `pullRequests`, which is assigned only afterwards because it needs the
    // activity in turn. That holds only as long as FolderActivity's constructor doesn't call them
    // itself.
    this.activity = new FolderActivity(host, {
      reset: (isNewFolder) => {
        const noBranchName = { isNamingBranch: false, branchName: "" };
        // Spreading false adds nothing, so a reset within the same folder keeps a begun branch
        // name. The commit messages survive either way, being kept by folder.
        this.store.set({ status: undefined, offersForce: false, ...(isNewFolder && noBranchName) });
        this.pullRequests.reset();
      },
      read: (root) => host.orvane.gitStatus(root),
      show: (status) => {
        // The offer was made for the branch whose push was rejected.
        const isSameBranch = status.branch === this.store.get().status?.branch;
        // Replaces the status that the branch was just compared with, so the comparison has to
        // come first.
        this.store.set({ status, ...(!isSameBranch && { offersForce: false }) });
        // Not awaited, so the status shows without waiting for the pull request. The reset in the
        // other case also drops a read that is still pending.
        if (status.remotes.length > 0) void this.pullRequests.refresh();
        else this.pullRequests.reset();
      },
    });
    this.pullRequests = new PullRequests(host, this.activity, (root) => this.requireShown(root, pushFacts));
  }

  switchBranch(branch: string): Promise<void> {
    return this.activity.run("checkout", async ({ root }) => {
      requireOk(await this.orvane.gitCheckout({ root, branch, create: false }));
      return { text: translate("panel.git.switchedBranch", { branch }), noticeMs: gitNoticeMs };
    });
  }

  createBranch(): Promise<void> {
    // Taken before the action starts, so typing on doesn't change which branch is created. The
    // field is cleared only in `apply`, so a failure leaves the name there.
    const branch = this.store.get().branchName.trim();
    return this.activity.run("branch", async ({ root }) => {
      requireOk(await this.orvane.gitCheckout({ root, branch, create: true }));
      return {
        text: translate("panel.git.branchCreated", { branch }),
        noticeMs: gitNoticeMs,
        apply: () => this.store.set({ branchName: "", isNamingBranch: false }),
      };
    });
  }

  unstage(path: string): Promise<void> {
    return this.activity.run(`unstage:${path}`, async ({ root }) => {
      requireOk(await this.orvane.gitUnstage({ root, path }));
      return { text: translate("panel.git.unstagedNotice"), noticeMs: gitNoticeMs };
    });
  }

  writeMessage(root: string, message: string): void {
    // Copies the map instead of changing it, so a state that was handed out earlier stays as it
    // was. The messages of other folders are carried over.
    this.store.set(({ commitMessages }) => ({ commitMessages: new Map(commitMessages).set(root, message) }));
  }

  commit(): Promise<void> {
    return this.activity.run("commit", async ({ root }) => {
      // Read before the check is awaited, so edits made during the check don't get into this
      // commit.
      const message = this.store.get().commitMessages.get(root) ?? "";
      await this.requireShown(root, commitFacts);
      requireOk(await this.orvane.gitCommit({ root, message }));
      // Also when the tab shows another folder by now.
      this.writeMessage(root, "");
      return { text: translate("panel.git.commitCreated"), noticeMs: gitNoticeMs };
    });
  }

  suggestMessage(): Promise<void> {
    return this.activity.run("suggest", async (place) => {
      const { message, modelId: model, costUsd } = requireOk(await this.orvane.gitSuggestMessage(place));
      const cost = formatMoney(costUsd, getPreferences());
      return {
        text:
          costUsd === null
            ? translate("panel.git.suggestionPrepared", { model })
            : translate("panel.git.suggestionPreparedWithCost", { model, cost }),
        noticeMs: suggestionNoticeMs,
        isReadOnly: true,
        // Replaces whatever was written for the folder that the suggestion was asked for.
        apply: () => this.writeMessage(place.root, message),
      };
    });
  }

  /** The main process asks the person before a forced push. */
  push(forceWithLease: boolean): Promise<void> {
    return this.activity.run(forceWithLease ? "force-push" : "push", async (place) => {
      await this.requireShown(place.root, pushFacts);
      // Success withdraws the offer. A failure follows needsForceWithLease if the answer has it
      // and otherwise keeps to the kind of push: a plain one offers nothing, a forced one leaves
      // the offer standing.
      const answer = await this.orvane.gitPush({ root: place.root, forceWithLease });
      // A cancelled question says nothing about the remote, so the offer stays.
      const offersForce = !answer.ok && (answer.needsForceWithLease ?? forceWithLease);
      // Has to come before requireOk, which ends the action after a failed push, or the offer
      // would never appear. If another folder is shown by now, its own offer is left alone.
      if (this.activity.isCurrent(place)) this.store.set({ offersForce });
      const { branch, remote, setUpstream } = requireOk(answer);
      const key = setUpstream ? "panel.git.publishedAndPushed" : "panel.git.pushedToRemote";
      return { text: translate(key, { branch, remote }), noticeMs: pushNoticeMs };
    });
  }

  private async requireShown(root: string, facts: (status?: GitStatus) => unknown): Promise<void> {
    // Captured before the new read is awaited, because the tab may show another status by the time
    // that read answers, and the comparison must be with what was shown at the start.
    const shown = facts(this.store.get().status);
    requireUnchanged(shown, facts(await this.orvane.gitStatus(root)));
  }
}

export interface RepositoryProps {
  readonly repository: Repository;
  readonly status: GitStatus;
}
