import type { Account } from "../../../shared/account/account.ts";
import type { Model } from "../../../shared/account/models.ts";
import type { ProjectGitInfo } from "../../../shared/projects/git-status.ts";
import type { InstructionFileInfo } from "../../../shared/projects/project.ts";
import type { AgentMode, EffortLevel } from "../../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import type { ApprovalRequest } from "../../../shared/threads/approvals.ts";
import type { ReturnedAttachments } from "../../../shared/threads/requests.ts";
import type { ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import { type LayoutState, loadLayout } from "./layout.ts";
import { newHomeTab, type WorkbenchTab } from "./tabs.ts";

/** Everything that a main or task window knows and has open. Maps and sets are replaced, never changed. */
export interface WorkbenchState extends LayoutState {
  /** Undefined until the main process has answered. */
  readonly settings: PublicSettings | undefined;
  readonly models: readonly Model[];
  /** Why the models could not be listed; empty when they could. */
  readonly listError: string;
  readonly keychainWait: boolean;
  readonly account: Account | undefined;
  readonly accountError: string;
  readonly refreshingAccount: boolean;
  /** Newest first. */
  readonly summaries: readonly ThreadSummary[];
  /** The tasks that have been shown or pushed so far, by id. */
  readonly threadStates: ReadonlyMap<string, ThreadState>;
  readonly approvals: readonly ApprovalRequest[];
  readonly computerUseThreads: readonly string[];
  /** Tasks that ended while their tab was not shown. */
  readonly unreadDone: ReadonlySet<string>;

  readonly tabs: readonly WorkbenchTab[];
  readonly activeKey: string;
  /** The last shown tab that is no editor. */
  readonly sessionKey: string;
  /** An edited file's last tab, which waits for the person's decision. */
  readonly unsavedCloseKey: string | undefined;

  /** The choices for the next new task. */
  readonly selectedProject: string | undefined;
  readonly noFolder: boolean;
  /** "local", or the id of a connection to a server. */
  readonly environment: string;
  readonly gitInfo: ProjectGitInfo | undefined;
  readonly worktree: boolean;
  readonly modelId: string | undefined;
  /** One for the whole window. */
  readonly mode: AgentMode;
  readonly effort: EffortLevel;
  readonly budget: number | null;
  /** The person chose the budget, so it no longer follows the preference. */
  readonly budgetTouched: boolean;
  readonly raceModels: readonly string[];

  /** Chosen in a task's composer, by task id; they hold until a message is sent. */
  readonly modeOverrides: ReadonlyMap<string, AgentMode>;
  readonly modelOverrides: ReadonlyMap<string, string>;
  readonly effortOverrides: ReadonlyMap<string, EffortLevel>;
  readonly budgetOverrides: ReadonlyMap<string, number | null>;

  readonly sendError: string;
  readonly draftRequest: DraftRequest | undefined;
  readonly compacting: boolean;
  readonly searchOpen: boolean;
  readonly fullAccessDialog: boolean;
  readonly dragOver: boolean;

  readonly settingsOpen: boolean;
  readonly settingsSection: string;
  readonly signOutQuestion: boolean;
  readonly palette: boolean;
  readonly quickOpen: boolean;
  readonly dialog: WorkbenchDialog | undefined;
  readonly suggestedInstructions: InstructionFileInfo | undefined;
  readonly toast: Toast | undefined;
}

export interface Toast {
  readonly tone: "ok" | "warn" | "error";
  readonly text: string;
}

/** A text for a composer: the home screen's, or that of a task. */
interface DraftRequest {
  readonly text: string;
  /** Joins what is attached already. */
  readonly attachments?: ReturnedAttachments;
  readonly target: string;
  /** The text joins what is in the composer instead of taking its place. */
  readonly isAddition?: true;
}

export type WorkbenchDialog =
  | { readonly kind: "rename-thread"; readonly ids: readonly string[]; readonly initial: string }
  | { readonly kind: "rename-project"; readonly path: string; readonly initial: string }
  | { readonly kind: "delete-threads"; readonly ids: readonly string[] }
  | {
      readonly kind: "take-back";
      readonly threadId: string;
      readonly itemId: string;
      readonly conflicts: readonly string[];
    }
  | { readonly kind: "remove-project"; readonly path: string }
  | { readonly kind: "remote-folder"; readonly connectionId: string }
  | { readonly kind: "git-init"; readonly path: string; readonly isGitRepo: boolean };

export function initialState(): WorkbenchState {
  const home = newHomeTab();
  return {
    ...loadLayout(),
    settings: undefined,
    models: [],
    listError: "",
    keychainWait: false,
    account: undefined,
    accountError: "",
    refreshingAccount: false,
    summaries: [],
    threadStates: new Map(),
    approvals: [],
    computerUseThreads: [],
    unreadDone: new Set(),
    tabs: [home],
    activeKey: home.key,
    sessionKey: home.key,
    unsavedCloseKey: undefined,
    selectedProject: undefined,
    noFolder: false,
    environment: "local",
    gitInfo: undefined,
    worktree: false,
    modelId: undefined,
    mode: "ask",
    effort: "auto",
    budget: 2,
    budgetTouched: false,
    raceModels: [],
    modeOverrides: new Map(),
    modelOverrides: new Map(),
    effortOverrides: new Map(),
    budgetOverrides: new Map(),
    sendError: "",
    draftRequest: undefined,
    compacting: false,
    searchOpen: false,
    fullAccessDialog: false,
    dragOver: false,
    settingsOpen: false,
    settingsSection: "account",
    signOutQuestion: false,
    palette: false,
    quickOpen: false,
    dialog: undefined,
    suggestedInstructions: undefined,
    toast: undefined,
  };
}
