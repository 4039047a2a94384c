/*
 * Describes the calls that a page can make to the main process as one table of data, and derives
 * the handlers' types from it. The constants ahead of the table are argument readers and groups of
 * fields for its rows: a reader either turns what was sent into a value of the declared type or
 * rejects it. A row joins a channel, its readers and the form of its answer. At run time a row
 * holds only these; the types of arguments and results exist for the compiler alone. The types at
 * the end turn each row into the signature of its handler.
 */
import type { Account, UsageBucket } from "../shared/account/account.ts";
import type { ConnectionTest, SavedConnection, SignOutAnswer } from "../shared/account/connection.ts";
import type { ModelList } from "../shared/account/models.ts";
import type { AddedProject } from "../shared/projects/added-project.ts";
import { noChanges, noReview } from "../shared/projects/changes.ts";
import type { CommitSuggestion, ReviewResult } from "../shared/projects/code-review.ts";
import type { UndoMovesResult } from "../shared/projects/file-moves.ts";
import type { DirEntry, FileContent, SearchResult } from "../shared/projects/files.ts";
import {
  type BlameInfo,
  noRepository,
  type ProjectGitInfo,
  type PushAnswer,
} from "../shared/projects/git-status.ts";
import type {
  InstructionFileInfo,
  InstructionFileName,
  LintLoopConfig,
  ProjectActionInput,
} from "../shared/projects/project.ts";
import {
  mergeMethods,
  type PrComment,
  type PullRequest,
  type PullRequestStatus,
} from "../shared/projects/pull-requests.ts";
import type { SshConnection, SshTestResult } from "../shared/projects/ssh.ts";
import type { HookInput } from "../shared/settings/hooks.ts";
import type { McpServerInput, McpServerStatus } from "../shared/settings/mcp-servers.ts";
import { agentModes, effortLevels, type Preferences } from "../shared/settings/preferences.ts";
import type { PublicSettings } from "../shared/settings/public-settings.ts";
import type { NewRule, RuleList, RuleUpdate } from "../shared/settings/rules.ts";
import type { ScheduleInput } from "../shared/settings/schedules.ts";
import type { SignedInAccount } from "../shared/settings/settings-file.ts";
import type { SkillList } from "../shared/settings/skills.ts";
import type { SettingsImportResult } from "../shared/settings/transfer.ts";
import type { AboutInfo } from "../shared/system/about.ts";
import { type BrowserBounds, type BrowserState, browserCommands } from "../shared/system/browser.ts";
import type {
  ComputerPermissionKind,
  ComputerPermissionStatus,
  RegionCaptureResult,
} from "../shared/system/computer.ts";
import type {
  BenchSummary,
  ComputerBenchStatus,
  ComputerBenchSuite,
} from "../shared/system/computer-bench.ts";
import type { DataUsage } from "../shared/system/data-usage.ts";
import type { DictationModel, DictationStatus, MicrophoneStatus } from "../shared/system/dictation.ts";
import type { SystemFacilities } from "../shared/system/facilities.ts";
import type { ShortcutStatus } from "../shared/system/global-shortcuts.ts";
import {
  isLocalAgentId,
  type LocalAgentId,
  type LocalAgentJob,
  type LocalAgentKeys,
  type LocalAgentProbe,
  type LocalAgentStatus,
  type StoredAgentKey,
} from "../shared/system/local-agents.ts";
import type { OsPermissionStatus, PermissionKind } from "../shared/system/permissions.ts";
import type { SeasonalTheme } from "../shared/system/seasonal-theme.ts";
import type { InstallAnswer, UpdateCheck, UpdateOffer, UpdateStatus } from "../shared/system/updates.ts";
import type { ApprovalRequest } from "../shared/threads/approvals.ts";
import type { AuditLogInfo } from "../shared/threads/audit-log.ts";
import type { OpenedThread, OutputPortion } from "../shared/threads/long-outputs.ts";
import type { PlanStep } from "../shared/threads/plan-steps.ts";
import type { QueuedMessage } from "../shared/threads/queue.ts";
import type { ReturnedAttachments } from "../shared/threads/requests.ts";
import type { ThreadState, ThreadSummary } from "../shared/threads/thread.ts";
import {
  anyText,
  filledText,
  flag,
  idList,
  listOf,
  number,
  oneOf,
  only,
  optional,
  optionalFlag,
  optionalText,
  orElse,
  record,
  text,
  textOr,
  unread,
  yesOrNo,
} from "./arguments.ts";
import {
  call,
  noAnswer,
  nothing,
  type Operation,
  result,
  settings,
  takes,
  takesRecord,
  takesUnread,
  value,
  withWindow,
} from "./operation.ts";
import {
  browserBounds,
  finiteNumber,
  inlineImages,
  knownLocalAgent,
  newBudget,
  prTarget,
  queuedMessages,
  recording,
  sentBudget,
  spokenLanguage,
  sshPort,
  textList,
} from "./special-arguments.ts";

/**
 * For results that changed the settings along with something else: the page gets the new settings
 * in the same answer and needn't ask for them in a second call. Rows whose whole answer is the
 * settings use the form `settings` instead.
 */
type WithSettings = { settings: PublicSettings };
/**
 * Shared by the rows that save, remove or switch an MCP server or one of its tools. Such a change
 * affects both the stored settings and the state of the servers, so both travel together and the
 * page doesn't show one without the other.
 */
type McpChange = WithSettings & { statuses: readonly McpServerStatus[] };
/** Empty when the person cancelled. */
type WithPath = { path: string };

/**
 * Saving and testing a connection read the same two fields, so what was tested is read just as it
 * will be when saved. Neither field can reject the call: an address that isn't a string becomes
 * the empty string, and a key that is empty or no string becomes undefined. The handler therefore
 * has to deal with an empty address itself. A key of spaces only isn't empty and arrives as it was
 * sent.
 */
const connection = { gatewayUrl: anyText, apiKey: optionalText };
/**
 * For rows that should answer with a text about the thread when the id is missing or blank. The
 * check trims, but the value is passed on untrimmed. Other rows choose differently: with `text` an
 * empty id gets through to the handler, and with `anyText` even a wrong type does, as the empty
 * string. When adding a row, pick the reader by who is to report a bad id, the reader or the
 * handler.
 */
const threadId = filledText("core.main.errors.invalidThread");
/**
 * Names one item within a thread, for pinning, restoring, branching and undoing. Both must be
 * strings, or the whole call is rejected, but empty strings pass, so a handler must still cope
 * with ids that match nothing. `rewindLastMessage` doesn't use this pair: it refuses blank ids
 * with a text of its own.
 */
const threadAndItem = { threadId: text, itemId: text };
/**
 * What a person may choose along with a message to an existing thread. An unknown effort doesn't
 * reject the message but arrives as undefined, the same as one that was left out; so does an empty
 * model id. This differs from `newTask`, where the effort falls back to "auto". A handler can thus
 * tell "nothing chosen" from a choice here. `sentBudget` and `newBudget` are separate readers for
 * the same field name, so don't swap them between the two.
 */
const threadChoices = {
  modelId: optionalText,
  effort: optional(oneOf(effortLevels)),
  budgetUsd: sentBudget,
};
/**
 * The choices for sending what is in the queue, either one entry at once or the rest on resuming.
 * The mode is undefined when it is absent or unknown, whereas `sendMessage` falls back to "ask" in
 * that case. Keep the mode out of `threadChoices`: `sendMessage` spreads those after its own mode,
 * and a second one would replace it.
 */
const queueChoices = { ...threadChoices, mode: optional(oneOf(agentModes)) };
/**
 * Every action on a single queued message needs both ids; rows add their own fields by spreading
 * this. `record` doesn't catch a rejection, so if one id isn't a string, the handler isn't called
 * at all. Actions on the queue as a whole, such as clearing and resuming, take the thread id
 * alone.
 */
const queueEntry = { threadId: text, queueId: text };
/**
 * Attachments are read leniently, so that one bad entry doesn't cost the person the message. For
 * files and paths, entries that aren't strings are dropped and anything but a list counts as
 * empty: ["a.ts", 7] gives ["a.ts"], and undefined gives []. The handler thus gets a list in
 * either case and needs no check for undefined. There is no limit on the number of files or paths
 * here.
 */
const messageParts = { images: inlineImages, files: listOf(text), paths: listOf(text) };
/**
 * The fields that a single new thread and a race of several models have in common; the rows add
 * one model or a list of them. A missing prompt becomes the empty string instead of a refusal,
 * unlike in `sendMessage`. `orElse` and `optional` treat a bad value alike at run time, but not in
 * the types: mode and effort stay required for the page, while fields read with `optional`,
 * `optionalText` or `optionalFlag` may be left out. So replacing `orElse` by `optional` for the
 * mode would change what a page may send, though not what the handler gets.
 */
const newTask = {
  projectPath: optionalText,
  noFolder: optionalFlag,
  prompt: anyText,
  mode: orElse(oneOf(agentModes), undefined),
  effort: orElse(oneOf(effortLevels), "auto"),
  budgetUsd: newBudget,
  ...messageParts,
};
/**
 * Has no fallback on purpose of meaning: accepting and rejecting are opposites, so a wrong word
 * must not be read as either. Anything else refuses the call with the general text for invalid
 * requests. Both the row for one change and the row for all of them use it.
 */
const reviewAction = oneOf(["accept", "reject"]);
/**
 * Takes "all" or a whole number. The string "3", 1.5 and NaN are refused with a text about the
 * change, because `Number.isInteger` converts nothing. It sets no range either: 0 and negative
 * numbers pass, and whether a change with that number exists is for the handler to find out. The
 * number refers to what the calling window was shown, which is why the row that uses this also
 * names the window.
 */
const hunkNumber = only(
  (hunk): hunk is number | "all" => hunk === "all" || Number.isInteger(hunk),
  "core.main.errors.invalidChange",
);
/**
 * An unknown or missing model means "fast", so this reader never rejects. That is why the rows for
 * the status and the download need no neutral answer, although they return plain values. The
 * page's types still demand a model, since `orElse` leaves the type of what is sent unchanged.
 */
const dictationModel = orElse(oneOf(["fast", "accurate"]), "fast");
/**
 * A tab id that isn't a string, or has 100 characters or more, becomes undefined, just as if the
 * page had named no tab: 99 characters pass, 100 don't. The navigation or command itself is not
 * refused for this, so its handler must be ready for a call without a tab. An empty string is
 * passed on as it is.
 */
const browserTab = optional(only((id): id is string => typeof id === "string" && id.length < 100));
/**
 * The two places where an example skill can be created and the folder of the rules can be opened.
 * Anything else, a missing scope included, means "global". The row that opens a folder of skills
 * has a reader of its own, since it also accepts "claude"; given to this reader, that word would
 * turn into "global".
 */
const ownScope = orElse(oneOf(["global", "project"]), "global");

/**
 * Everything that a page can ask of the main process. A row says on which channel, with which
 * arguments, and what comes back; the page's object, the handlers' types and all checks follow from it.
 * A group is what one file in main/handlers answers.
 */
export const operationGroups = {
  settings: {
    getSettings: call("settings:get", nothing, settings),
    setPreferences: call("settings:preferences", takesUnread<Partial<Preferences>>(), settings),
    saveProfile: call("profiles:save", takes<[name: string]>(anyText), settings),
    renameProfile: call("profiles:rename", takes<[id: string, name: string]>(text, text), settings),
    removeProfile: call("profiles:remove", takes<[id: string]>(text), settings),
    ping: call("app:ping", nothing, value<true>()),
  },

  connection: {
    saveConnection: call("settings:connection", takesRecord(connection), value<SavedConnection>()),
    testConnection: call("settings:test", takesRecord(connection), result<ConnectionTest>()),
    switchProfile: call(
      "profiles:switch",
      takes<[id: string]>(filledText("core.main.errors.profileNotFound")),
      result<WithSettings & { warning?: string }>(),
    ),
    clearKey: call("settings:clear-key", nothing, settings),
    signOut: call("auth:sign-out", nothing, value<SignOutAnswer>()),
    refreshPolicy: call("policy:refresh", nothing, value<WithSettings & { ok: boolean }>()),
    listModels: call("models:list", nothing, value<ModelList>()),
    getAccount: call("account:get", nothing, result<{ account: Account }>()),
    gatewayUsage: call(
      "account:usage",
      takes<[startTimes: readonly number[]]>(listOf(finiteNumber, 3)),
      result<{ usage: readonly UsageBucket[] | null }>(),
    ),
  },

  signIn: {
    browserSignIn: call(
      "auth:browser-sign-in",
      takesRecord({ gatewayUrl: anyText, signup: optionalFlag }),
      result<WithSettings & { account: SignedInAccount; warning?: string }>(),
    ),
    cancelBrowserSignIn: call("auth:cancel-browser-sign-in", nothing, value<boolean>()),
    signUpAvailable: call(
      "auth:sign-up-available",
      takes<[gatewayUrl: string]>(text),
      value<boolean | null>(null),
    ),
  },

  about: {
    aboutInfo: call("about:info", nothing, value<AboutInfo>()),
    openLogs: call("about:logs", nothing, value<boolean>()),
  },

  data: {
    dataUsage: call("data:usage", nothing, result<DataUsage>()),
    dataReveal: call("data:reveal", nothing, value<true>()),
    cleanScreens: call("data:clean-screens", nothing, result<{ count: number; bytes: number }>()),
    archiveOldNow: call("data:archive-now", nothing, result<{ archived: number }>()),
    exportSettings: call("data:export-settings", nothing, result<WithPath>()),
    importSettings: call("data:import-settings", nothing, result<SettingsImportResult>()),
    exportThreads: call(
      "threads:export",
      takes<[threadIds: readonly string[]]>(idList),
      result<WithPath & { count: number }>(),
    ),
    saveTextFile: call(
      "file:save-text",
      takesRecord({ content: text, defaultName: text, extension: text, label: optionalText }),
      result<WithPath>(),
    ),
  },

  audit: {
    auditInfo: call("audit:info", nothing, value<AuditLogInfo>()),
    auditReveal: call("audit:reveal", nothing, value<true>()),
    auditExport: call("audit:export", nothing, result<WithPath & { count: number }>()),
    auditClear: call("audit:clear", nothing, result()),
  },

  projects: {
    addProject: call("projects:add", nothing, value<AddedProject | null>()),
    renameProject: call("projects:rename", takes<[path: string, name: string]>(text, text), settings),
    pinProject: call("projects:pin", takes<[path: string, pinned: boolean]>(text, flag), settings),
    reorderProjects: call("projects:reorder", takes<[paths: readonly string[]]>(listOf(text)), settings),
    removeProject: call("projects:remove", takes<[path: string]>(text), settings),
    relinkProject: call(
      "projects:relink",
      takes<[path: string]>(anyText),
      /** Null when the person cancelled; the path is absent when the same folder was chosen. */
      result<{ settings: PublicSettings | null; path?: string }>(),
    ),
    projectGitInfo: call(
      "projects:git-info",
      takes<[path: string]>(text),
      value<ProjectGitInfo>({ isGitRepo: false, hasCommits: false }),
    ),
    initProjectGit: call("projects:git-init", takes<[path: string]>(anyText), result<ProjectGitInfo>()),
    setProjectInstructions: call(
      "projects:instructions",
      takes<[path: string, instructions: string]>(text, text),
      settings,
    ),
    detectProjectInstructions: call(
      "projects:detect-instructions",
      takes<[path: string, fileName?: InstructionFileName]>(
        text,
        optional(oneOf(["AGENTS.md", "CLAUDE.md"])),
      ),
      value<InstructionFileInfo | null>(null),
    ),
    saveProjectEnvironment: call(
      "projects:environment",
      takesRecord({
        path: filledText("core.main.errors.selectValidProject"),
        setupScript: optionalText,
        actions: unread<readonly ProjectActionInput[] | undefined>(),
      }),
      result<WithSettings>(),
    ),
    detectProjectLintCommands: call(
      "projects:detect-lint",
      takes<[path: string]>(text),
      value<readonly string[]>([]),
    ),
    saveProjectLintLoop: call(
      "projects:lint-loop",
      takesRecord({
        path: filledText("core.main.errors.selectValidProject"),
        lintLoop: unread<LintLoopConfig>(),
      }),
      result<WithSettings>(),
    ),
  },

  opening: {
    revealPath: call("shell:reveal", takes<[path: string]>(anyText), result()),
    openTarget: call(
      "shell:open",
      takes<[target: string]>(filledText("core.main.errors.noTargetToOpen")),
      /** It was shown in the file manager instead of being opened. */
      result<{ revealed?: true }>(),
    ),
  },

  ssh: {
    sshSave: call(
      "ssh:save",
      takesRecord({
        id: optionalText,
        name: anyText,
        host: anyText,
        user: optionalText,
        port: sshPort,
        identityFile: optionalText,
      }),
      result<WithSettings & { connection: SshConnection }>(),
    ),
    sshRemove: call("ssh:remove", takes<[connectionId: string]>(text), settings),
    sshTest: call("ssh:test", takes<[connectionId: string]>(anyText), result<{ test: SshTestResult }>()),
    sshTrust: call("ssh:trust", takes<[connectionId: string]>(anyText), result()),
    sshPickKey: call("ssh:pick-key", nothing, value<string | null>()),
    addRemoteProject: call(
      "projects:add-remote",
      takesRecord({ connectionId: anyText, path: anyText }),
      result<WithSettings & { path: string }>(),
    ),
    reconnectThread: call("threads:reconnect", takes<[threadId: string]>(anyText), result()),
  },

  threads: {
    listThreads: call("threads:list", nothing, value<readonly ThreadSummary[]>()),
    getThread: call("threads:get", takes<[threadId: string]>(text), value<ThreadState | null>(null)),
    /** The thread for a window that shows it, without the long outputs, which `getLongOutputs` has. */
    openThread: call("threads:open", takes<[threadId: string]>(text), value<OpenedThread | null>(null)),
    getLongOutputs: call(
      "threads:long-outputs",
      takesRecord({ threadId: text, from: number }),
      value<OutputPortion>({ outputs: [] }),
    ),
    startThread: call(
      "threads:start",
      takesRecord({
        modelId: filledText("core.main.errors.selectModel"),
        ...newTask,
        useWorktree: optionalFlag,
      }),
      result<{ threadId: string }>(),
    ),
    startRace: call(
      "threads:race",
      takesRecord({ modelIds: listOf(filledText()), ...newTask }),
      result<{ threadIds: readonly string[]; group: string }>(),
    ),
    sendMessage: call(
      "threads:send",
      takesRecord({
        threadId: filledText("core.main.errors.emptyMessage"),
        prompt: filledText("core.main.errors.emptyMessage"),
        mode: orElse(oneOf(agentModes), "ask"),
        ...threadChoices,
        delivery: optional(oneOf(["send", "queue", "steer"])),
        ...messageParts,
      }),
      result(),
    ),
    updateThreadPlan: call(
      "threads:plan-update",
      takesRecord({ threadId, steps: unread<readonly PlanStep[]>() }),
      result(),
    ),
    stopThread: call("threads:stop", takes<[threadId: string]>(text), value<boolean>(false)),
    stopSubagent: call(
      "threads:stop-subagent",
      takesRecord({ threadId: text, subagentId: text }),
      value<boolean>(false),
    ),
    updateThreads: call(
      "threads:update",
      takesRecord({
        threadIds: idList,
        patch: record({
          title: optional(text),
          pinned: optional(yesOrNo),
          archived: optional(yesOrNo),
          unread: optional(yesOrNo),
        }),
      }),
      result(),
    ),
    deleteThreads: call(
      "threads:delete",
      takes<[threadIds: readonly string[]]>(idList),
      result<{ deleted: number }>(),
    ),
    pinMessage: call(
      "threads:pin-message",
      takesRecord({ ...threadAndItem, pinned: flag }),
      value<boolean>(false),
    ),
    /** Returns how many pending approvals the new mode settled. */
    setThreadMode: call(
      "threads:mode",
      takesRecord({ threadId: text, mode: oneOf(agentModes) }),
      value<number>(0),
    ),
  },

  history: {
    /** These three return the text of the message, which goes back into the composer. */
    restoreCheckpoint: call(
      "threads:restore",
      takesRecord(threadAndItem),
      result<{ prompt: string; attachments: ReturnedAttachments }>(),
    ),
    branchThread: call(
      "threads:branch",
      takesRecord(threadAndItem),
      result<{ threadId: string; prompt: string; attachments: ReturnedAttachments }>(),
    ),
    rewindLastMessage: call(
      "threads:rewind-last",
      takesRecord({
        threadId: filledText("core.main.errors.emptyMessage"),
        itemId: filledText("core.main.errors.emptyMessage"),
        withinMs: optional(only((time): time is number => typeof time === "number" && time > 0)),
        force: optionalFlag,
      }),
      /** With conflicts nothing was taken back: these files have changed since the run. */
      result<
        | { text: string; filesKept: boolean; attachments: ReturnedAttachments }
        | { conflicts: readonly string[] }
      >(),
    ),
    compactThread: call(
      "threads:compact",
      takes<[threadId: string]>(threadId),
      result<{ usedBefore: number; usedAfter: number; costUsd: number | null }>(),
    ),
    undoRun: call(
      "threads:undo-run",
      takesRecord({ ...threadAndItem, redo: optionalFlag, force: optionalFlag }),
      /** How many files were restored, or which ones have changed since; then nothing was. */
      result<{ files: number } | { conflicts: readonly string[] }>(),
    ),
  },

  queue: {
    queueUpdate: call("threads:queue-update", takesRecord({ ...queueEntry, prompt: text }), result()),
    queueHold: call("threads:queue-hold", takesRecord({ ...queueEntry, isBeingEdited: flag }), result()),
    queueRemove: call("threads:queue-remove", takesRecord(queueEntry), result()),
    queueSendNow: call("threads:queue-send-now", takesRecord({ ...queueEntry, ...queueChoices }), result()),
    queueMove: call("threads:queue-move", takesRecord({ ...queueEntry, delta: number }), result()),
    queueClear: call(
      "threads:queue-clear",
      takesRecord({ threadId: text }),
      result<{ removed: readonly QueuedMessage[] }>(),
    ),
    queueRestore: call(
      "threads:queue-restore",
      takesRecord({ threadId: text, messages: queuedMessages, index: number, paused: optionalFlag }),
      result(),
    ),
    queueResume: call("threads:queue-resume", takesRecord({ threadId: text, ...queueChoices }), result()),
  },

  approvals: {
    listApprovals: call("approvals:list", nothing, value<readonly ApprovalRequest[]>()),
    respondApproval: call(
      "approvals:respond",
      takesRecord({ approvalId: text, approved: flag }),
      value<boolean>(false),
    ),
    allowMcpTool: call(
      "approvals:allow-mcp",
      takesRecord({ approvalId: text, scope: oneOf(["tool", "server"]) }),
      settings,
    ),
  },

  worktrees: {
    applyWorktree: call("worktree:apply", takes<[threadId: string]>(anyText), result<{ files: number }>()),
    removeWorktree: call("worktree:remove", takes<[threadId: string]>(anyText), result()),
    worktreePending: call(
      "worktree:pending",
      takes<[threadId: string]>(anyText),
      result<{ files: number }>(),
    ),
    toggleThreadWorktree: call(
      "worktree:toggle",
      takes<[threadId: string]>(threadId),
      result<{ mode: "local" } | { mode: "worktree"; branch: string }>(),
    ),
  },

  windows: {
    openThreadWindow: call(
      "threads:open-window",
      takes<[threadId: string]>(filledText("core.engine.errors.threadNotFound")),
      result(),
    ),
    toggleQuickWindow: call("quick:toggle", nothing, result()),
    openInMainWindow: call("quick:open-in-main", takes<[threadId?: string]>(optionalText), result()),
  },

  system: {
    shortcutStatus: call("system:shortcut-status", nothing, value<ShortcutStatus>()),
    systemFacilities: call("system:facilities", nothing, value<SystemFacilities>()),
    testNotification: call("notify:test", nothing, result()),
  },

  files: {
    listDir: call(
      "fs:list",
      takes<[root: string, folder: string]>(anyText, anyText),
      result<{ entries: readonly DirEntry[] }>(),
    ),
    listFiles: call("fs:files", takes<[root: string]>(anyText), result<{ files: readonly string[] }>()),
    readFile: call(
      "fs:read",
      takes<[root: string, path: string]>(anyText, anyText),
      result<{ file: FileContent }>(),
    ),
    writeFile: call(
      "fs:write",
      takes<[root: string, path: string, content: string]>(
        anyText,
        anyText,
        textOr("core.main.errors.invalidContent"),
      ),
      result<{ mtimeMs: number }>(),
    ),
    /** The file as the last commit has it; empty when it has none. */
    readHeadFile: call(
      "fs:head",
      takes<[root: string, path: string]>(anyText, anyText),
      result<{ content: string }>(),
    ),
    search: call("fs:search", takes<[root: string, query: string]>(anyText, anyText), result<SearchResult>()),
  },

  review: {
    getChanges: call("review:changes", takes<[root: string]>(text), value(noChanges)),
    /** The window is known, so that a change can be named by its number in what that window was shown. */
    getReview: call("review:get", withWindow(takes<[root: string]>(text)), value(noReview)),
    reviewHunk: call(
      "review:hunk",
      withWindow(
        takesRecord({
          root: anyText,
          path: text,
          action: reviewAction,
          hunk: hunkNumber,
          /** The change as it was shown: it is staged or reverted only while it is still the same. */
          header: optional(text),
          lines: optional(textList),
        }),
      ),
      result(),
    ),
    reviewAll: call(
      "review:all",
      takesRecord({
        root: anyText,
        action: reviewAction,
        /** The files that were listed: further new ones are left alone. */
        shownPaths: optional(textList),
      }),
      result(),
    ),
  },

  suggestions: {
    reviewRunAgent: call(
      "review:agent",
      takesRecord({ root: anyText, threadId: optionalText }),
      result<ReviewResult>(),
    ),
    gitSuggestMessage: call(
      "git:suggest-message",
      takesRecord({ root: anyText, threadId: optionalText }),
      result<CommitSuggestion>(),
    ),
  },

  fileMoves: {
    undoMoves: call("files:undo-moves", takes<[undoId: string]>(anyText), result<UndoMovesResult>()),
    undoStatus: call(
      "files:undo-status",
      takes<[undoId: string]>(anyText),
      value<{ readonly undone: boolean } | null>(),
    ),
  },

  git: {
    gitStatus: call("git:status", takes<[root: string]>(text), value(noRepository)),
    gitInit: call("git:init", takes<[root: string]>(anyText), result()),
    gitCommit: call(
      "git:commit",
      takesRecord({ root: anyText, message: filledText("core.main.errors.emptyCommitMessage") }),
      result<{ commit: string }>(),
    ),
    gitCheckout: call(
      "git:checkout",
      takesRecord({
        root: anyText,
        branch: filledText("core.main.errors.emptyBranchName"),
        create: optionalFlag,
      }),
      result(),
    ),
    gitUnstage: call("git:unstage", takesRecord({ root: anyText, path: anyText }), result()),
    gitPush: call(
      "git:push",
      takesRecord({ root: anyText, remote: optionalText, forceWithLease: optionalFlag }),
      value<PushAnswer>(),
    ),
    gitBlameLine: call(
      "git:blame-line",
      takesRecord({ root: text, path: text, line: number }),
      value<BlameInfo | null>(null),
    ),
  },

  pullRequests: {
    prStatus: call(
      "pr:status",
      takesRecord({ root: anyText, target: prTarget, threadId: optionalText }),
      value<PullRequestStatus>(),
    ),
    prCreate: call(
      "pr:create",
      takesRecord({
        root: anyText,
        threadId: optionalText,
        title: filledText("core.main.errors.emptyPrTitle"),
        body: anyText,
        base: optionalText,
        draft: optionalFlag,
      }),
      result<{ pr: PullRequest }>(),
    ),
    prMerge: call(
      "pr:merge",
      takesRecord({
        root: anyText,
        target: prTarget,
        threadId: optionalText,
        method: orElse(oneOf(mergeMethods), "squash"),
      }),
      result<{ pr: PullRequest }>(),
    ),
    prComments: call(
      "pr:comments",
      takesRecord({ root: anyText, target: prTarget }),
      result<{ comments: readonly PrComment[] }>(),
    ),
  },

  terminals: {
    termCreate: call("term:create", withWindow(takes<[folder: string]>(anyText)), result<{ id: string }>()),
    termWrite: call("term:write", takes<[id: string, data: string]>(text, text), noAnswer),
    termResize: call(
      "term:resize",
      takes<[id: string, columns: number, rows: number]>(text, number, number),
      noAnswer,
    ),
    /** Holds the terminal's output back while the page is still drawing what it has. */
    termHold: call("term:hold", takes<[id: string, isHeld: boolean]>(text, flag), noAnswer),
    termKill: call("term:kill", takes<[id: string]>(text), value<boolean>(false)),
    termBusy: call("term:busy", takes<[id: string]>(text), value<boolean>(false)),
  },

  browser: {
    browserState: call("browser:state", nothing, value<BrowserState>()),
    browserSetBounds: call(
      "browser:bounds",
      withWindow(takes<[bounds: BrowserBounds | null]>(browserBounds)),
      noAnswer,
    ),
    browserNavigate: call(
      "browser:navigate",
      takesRecord({ url: textOr("core.main.errors.urlRequired"), tabId: browserTab }),
      result(),
    ),
    browserCommand: call(
      "browser:command",
      takesRecord({
        command: oneOf(browserCommands, "core.main.errors.unknownBrowserCommand"),
        tabId: browserTab,
      }),
      result(),
    ),
    browserNewTab: call("browser:new-tab", takes<[url?: string]>(optionalText), result<{ tabId: string }>()),
    browserCloseTab: call("browser:close-tab", takes<[tabId: string]>(anyText), result()),
    browserSelectTab: call("browser:select-tab", takes<[tabId: string]>(anyText), result()),
    browserClearData: call("browser:clear-data", nothing, result()),
  },

  permissions: {
    permissionSetupStatus: call("permissions:setup-status", nothing, value<OsPermissionStatus>()),
    requestPermission: call(
      "permissions:request",
      takes<[kind: PermissionKind | undefined]>(
        optional(oneOf(["files", "microphone", "accessibility", "screen"])),
      ),
      value<OsPermissionStatus>(),
    ),
  },

  computer: {
    computerPermissions: call("computer:permissions", nothing, value<ComputerPermissionStatus>()),
    computerOpenPermission: call(
      "computer:open-permission",
      takes<[kind: ComputerPermissionKind]>(oneOf(["accessibility", "screen"])),
      value<boolean>(false),
    ),
    captureScreenRegion: call("computer:capture-region", nothing, result<RegionCaptureResult>()),
    stopComputerUse: call("computer:stop-all", nothing, value<boolean>()),
  },

  computerBench: {
    computerBenchSuite: call("computer-bench:suite", nothing, result<ComputerBenchSuite>()),
    computerBenchRun: call("computer-bench:run", nothing, result<{ rows: readonly BenchSummary[] }>()),
    computerBenchStatus: call("computer-bench:status", nothing, value<ComputerBenchStatus>()),
    computerBenchStop: call("computer-bench:stop", nothing, value<boolean>()),
  },

  dictation: {
    dictationStatus: call(
      "dictation:status",
      takes<[model: DictationModel]>(dictationModel),
      value<DictationStatus>(),
    ),
    dictationRequestMic: call("dictation:request-mic", nothing, result<{ mic: MicrophoneStatus }>()),
    dictationOpenMicSettings: call("dictation:open-mic-settings", nothing, value<void>()),
    dictationDownload: call(
      "dictation:download",
      takes<[model: DictationModel]>(dictationModel),
      value<DictationStatus>(),
    ),
    dictationCancelDownload: call("dictation:cancel-download", nothing, value<void>()),
    dictationTranscribe: call(
      "dictation:transcribe",
      takes<[recording: Uint8Array, model: DictationModel, language: string]>(
        recording,
        dictationModel,
        spokenLanguage,
      ),
      result<{ text: string }>(),
    ),
  },

  localAgents: {
    localAgentStatuses: call(
      "localAgents:statuses",
      takes<[refresh?: boolean]>(flag),
      value<readonly LocalAgentStatus[]>(),
    ),
    localAgentProbe: call(
      "localAgents:probe",
      takes<[agent: LocalAgentId]>(only(isLocalAgentId)),
      value<LocalAgentProbe>({ ok: false, error: "unknown" }),
    ),
    localAgentLogin: call(
      "localAgents:login",
      takes<[agent: LocalAgentId]>(knownLocalAgent),
      value<LocalAgentJob>(),
    ),
    localAgentInstall: call(
      "localAgents:install",
      takes<[agent: LocalAgentId]>(knownLocalAgent),
      value<LocalAgentJob>(),
    ),
    localAgentCancel: call(
      "localAgents:cancel",
      takes<[agent: LocalAgentId]>(knownLocalAgent),
      value<boolean>(),
    ),
    localAgentSendCode: call(
      "localAgents:sendCode",
      takes<[agent: LocalAgentId, code: string]>(knownLocalAgent, text),
      value<boolean>(false),
    ),
    localAgentJobs: call("localAgents:jobs", nothing, value<readonly LocalAgentJob[]>()),
    localAgentKeys: call("localAgents:keys", nothing, value<LocalAgentKeys>()),
    localAgentSetKey: call(
      "localAgents:setKey",
      takes<[agent: LocalAgentId, key: string]>(knownLocalAgent, text),
      value<StoredAgentKey>({ ok: false, error: "invalid" }),
    ),
    localAgentRemoveKey: call(
      "localAgents:removeKey",
      takes<[agent: LocalAgentId]>(knownLocalAgent),
      value<true>(),
    ),
  },

  updates: {
    availableUpdate: call("app:availableUpdate", nothing, value<UpdateOffer | null>()),
    checkForUpdate: call("app:checkForUpdate", nothing, value<UpdateCheck>()),
    updateStatus: call("app:updateStatus", nothing, value<UpdateStatus>()),
    installUpdate: call("app:installUpdate", takes<[force?: boolean]>(flag), value<InstallAnswer>()),
    cancelUpdateInstall: call("app:cancelUpdateInstall", nothing, value<void>()),
  },

  theme: {
    seasonalTheme: call("app:seasonalTheme", nothing, value<SeasonalTheme | null>()),
  },

  mcp: {
    mcpStatuses: call(
      "mcp:statuses",
      takes<[projectPath?: string]>(optionalText),
      value<readonly McpServerStatus[]>(),
    ),
    mcpRefresh: call(
      "mcp:refresh",
      takes<[projectPath?: string]>(optionalText),
      value<readonly McpServerStatus[]>(),
    ),
    mcpSaveServer: call(
      "mcp:save",
      takesUnread<McpServerInput>(),
      result<McpChange & { warning?: string }>(),
    ),
    mcpRemoveServer: call(
      "mcp:remove",
      takes<[id: string, projectPath?: string]>(filledText("core.mcp.errors.invalidServerId"), optionalText),
      result<McpChange>(),
    ),
    mcpToggleServer: call(
      "mcp:toggle",
      takesRecord({
        id: filledText("core.mcp.errors.invalidServerId"),
        enabled: flag,
        projectPath: optionalText,
      }),
      result<McpChange>(),
    ),
    mcpToggleTool: call(
      "mcp:toggle-tool",
      takesRecord({
        id: filledText("core.mcp.errors.invalidTool"),
        toolName: filledText("core.mcp.errors.invalidTool"),
        enabled: flag,
        projectPath: optionalText,
      }),
      result<McpChange>(),
    ),
  },

  skills: {
    skillsList: call("skills:list", takes<[projectPath?: string]>(optionalText), value<SkillList>()),
    skillsOpenFolder: call(
      "skills:open-folder",
      takesRecord({
        scope: orElse(oneOf(["global", "project", "claude"]), "global"),
        projectPath: optionalText,
      }),
      result<WithPath>(),
    ),
    skillsCreateExample: call(
      "skills:create-example",
      takesRecord({ scope: ownScope, projectPath: optionalText }),
      result<WithPath>(),
    ),
  },

  rules: {
    rulesList: call("rules:list", takes<[projectPath?: string]>(optionalText), value<RuleList>()),
    rulesCreate: call("rules:create", takesUnread<NewRule>(), result<WithPath>()),
    rulesUpdate: call("rules:update", takesUnread<RuleUpdate>(), result<WithPath>()),
    rulesOpenFolder: call(
      "rules:open-folder",
      takesRecord({ scope: ownScope, projectPath: optionalText }),
      result<WithPath>(),
    ),
  },

  hooks: {
    hooksSave: call("hooks:save", takesUnread<HookInput>(), result<WithSettings>()),
    hooksRemove: call("hooks:remove", takes<[id: string]>(text), settings),
    hooksToggle: call("hooks:toggle", takesRecord({ id: text, enabled: flag }), settings),
  },

  schedules: {
    schedulesSave: call("schedules:save", takesUnread<ScheduleInput>(), result<WithSettings>()),
    schedulesRemove: call("schedules:remove", takes<[id: string]>(text), settings),
    schedulesToggle: call("schedules:toggle", takesRecord({ id: text, enabled: flag }), settings),
    schedulesRunNow: call(
      "schedules:run-now",
      takes<[id: string]>(filledText("core.scheduler.errors.invalidSchedule")),
      result<{ threadId?: string; skippedReason?: string }>(),
    ),
  },
};

/** What the quick-chat window may call. */
export const quickWindowOperations: ReadonlySet<OperationName> = new Set<OperationName>([
  "toggleQuickWindow",
  "openInMainWindow",
  "getSettings",
  "listModels",
  "startThread",
  "sendMessage",
  "getThread",
  "stopThread",
  "listApprovals",
  "respondApproval",
  "captureScreenRegion",
  "computerOpenPermission",
  "shortcutStatus",
]);

/**
 * Taken from the object itself, which has no type annotation. Each row thereby keeps its exact
 * name, arguments and result. An annotation such as a record of `OperationRow` would still compile
 * for the table but would widen the rows, and the types below would lose the names and signatures
 * that they are built from.
 */
export type OperationGroups = typeof operationGroups;
/**
 * The keys of the table, such as "settings" or "connection". A new group joins this union by
 * itself, and `AllHandlers` then demands handlers for it.
 */
export type GroupName = keyof OperationGroups;
/**
 * The union of the function names from all groups. It is built in two steps, first the keys of
 * each group and then a lookup over all groups, because `keyof` on the union of the groups would
 * give only the names that they share, which is none. The same name in two groups would silently
 * become one member here; the test beside this table looks for that. The set for the quick-chat
 * window is typed with this union, so a misspelled or removed operation there doesn't compile.
 */
export type OperationName = { [Group in GroupName]: keyof OperationGroups[Group] }[GroupName];

/** The handlers that one file in main/handlers provides. */
export type Handlers<Group extends GroupName> = {
  /**
   * No entry is optional, so a new row in a group makes its handlers fail to compile until one is
   * written for it. For "about", for example, both `aboutInfo` and `openLogs` have to be there.
   */
  readonly [Name in keyof OperationGroups[Group]]: Handler<OperationGroups[Group][Name]>;
};

/**
 * Picks out the two types of a row that concern its handler: the arguments after reading and the
 * value that it hands back, directly or as a promise. What the page sends and what it finally
 * receives are left aside. So the handler of `termCreate` takes a window id and a folder, as
 * `withWindow` puts the id first, and returns an object with an id, not an `IpcResult`: for the
 * form `result` the two differ. A handler of a row with `takesUnread` gets `unknown` and must
 * check the value before using it.
 */
type Handler<Row> =
  Row extends Operation<infer _Sent, infer Received, infer Handled, infer _Answered>
    ? (...args: Received) => Handled | Promise<Handled>
    : never;

/**
 * The handlers of the whole table, grouped as the table is. An object of this type is complete
 * only with every operation of every group, so leaving out a group is an error at compile time and
 * not a call that nobody answers.
 */
export type AllHandlers = { readonly [Group in GroupName]: Handlers<Group> };
