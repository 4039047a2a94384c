import { readFile } from "node:fs/promises";
import { join } from "node:path";
import { isBuiltCommand } from "../shared/settings/commands-to-come.ts";
import { buildAppMenu } from "./core/app-menu.ts";
import { applyLocale, applyPreferences, type PreferenceEffects, stepZoom } from "./core/apply-preferences.ts";
import { createBroadcast, sendMenuCommand } from "./core/broadcast.ts";
import { applicationVersion, defaultGatewayUrl, isPackaged } from "./core/build-settings.ts";
import { createChannels } from "./core/channels.ts";
import { AccountMonitor } from "./core/gateway/account-monitor.ts";
import { announceAlerts } from "./core/gateway/announce-alerts.ts";
import { findAllowanceProblem } from "./core/gateway/find-allowance-problem.ts";
import { GatewayModels } from "./core/gateway/gateway-models.ts";
import { servePageFiles } from "./core/page-files.ts";
import { PolicyClient } from "./core/policy/policy-client.ts";
import { BrowserSignIn } from "./core/sign-in/browser-sign-in.ts";
import { openSettings } from "./core/store/settings-store.ts";
import { SystemIntegration } from "./core/system/system-integration.ts";
import { Windows } from "./core/windows.ts";
import { createEngine } from "./engine/engine.ts";
import { createProjectAccess } from "./engine/project-access.ts";
import { undoFolderOf } from "./engine/tools/organize-files.ts";
import { createMoveUndo } from "./engine/tools/undo-moves.ts";
import { aboutHandlers } from "./handlers/about.ts";
import { bridgeScript } from "./handlers/answered-groups.ts";
import { approvalHandlers } from "./handlers/approvals.ts";
import { auditHandlers } from "./handlers/audit.ts";
import { connectionHandlers } from "./handlers/connection.ts";
import { dataHandlers } from "./handlers/data.ts";
import { fileMoveHandlers } from "./handlers/file-moves.ts";
import { fileHandlers } from "./handlers/files.ts";
import { gitHandlers } from "./handlers/git.ts";
import { historyHandlers } from "./handlers/history.ts";
import { hookHandlers } from "./handlers/hooks.ts";
import { openingHandlers } from "./handlers/opening.ts";
import { projectHandlers } from "./handlers/projects.ts";
import { pullRequestHandlers } from "./handlers/pull-requests.ts";
import { queueHandlers } from "./handlers/queue.ts";
import { reviewHandlers } from "./handlers/review.ts";
import { settingsHandlers } from "./handlers/settings.ts";
import { signInHandlers } from "./handlers/sign-in.ts";
import { sshHandlers } from "./handlers/ssh.ts";
import { suggestionHandlers } from "./handlers/suggestions.ts";
import { createConfirm } from "./handlers/support/confirm.ts";
import { createFileDialogs } from "./handlers/support/file-dialogs.ts";
import { createKnownFolders } from "./handlers/support/known-folders.ts";
import { systemHandlers } from "./handlers/system.ts";
import { terminalHandlers } from "./handlers/terminals.ts";
import { threadHandlers } from "./handlers/threads.ts";
import { windowHandlers } from "./handlers/windows.ts";
import { worktreeHandlers } from "./handlers/worktrees.ts";
import { log, opening } from "./start.ts";
import { isInSensitiveFolder } from "./workspace/guard/guard.ts";
import { SshRemote } from "./workspace/ssh/ssh-remote.ts";
import { Terminals } from "./workspace/terminals/terminals.ts";

/* Every service of the main process, in the order in which they start. */

const { env, platform } = process;
const buildFolder = import.meta.dirname;
const archivingMs = 6 * 3_600_000;
log.mark("main module loaded");
const desktop = await opening;
log.mark("shell ready");
desktop.answerPages({
  serve: servePageFiles(join(buildFolder, "../page")),
  answer: (call) => channels.answer(call),
  receive: (call) => channels.receive(call),
  bridgeScript: bridgeScript(await readFile(join(buildFolder, "bridge.js"), "utf8")),
  grantedPermissions: ["audio", "notifications", "clipboard-write"],
});

const { userData } = desktop.facts.folders;
const logsFolder = join(userData, "logs");
const settings = await openSettings({
  userData,
  secrets: desktop.secrets,
  appVersion: applicationVersion,
  isPackaged,
  defaultGatewayUrl,
  platform: platform,
});
log.mark("settings read");

const policy = await PolicyClient.open({
  userData,
  appVersion: applicationVersion,
  platform,
  connection: settings,
});
const applyPolicy = () => {
  const current = policy.current();
  settings.setManagedPolicy(current, () => policy.status());
  policy.markApplied(current.revision);
};
applyPolicy();
await applyLocale(settings.prefs().locale, desktop.facts.locale);

const windows = new Windows({
  desktop,
  zoom: () => settings.prefs().uiZoom / 100,
  isDark: () => {
    const { theme } = settings.prefs();
    return theme === "system" ? desktop.colourScheme.isDark : theme === "dark";
  },
  onMainWindow(window) {
    log.mark("create window");
    if (log.markCount >= 20) return;
    window.on("started-loading", () => log.mark("page loading"));
    window.on("document-ready", () => log.mark("page ready"));
    const stop = window.on("shown", () => {
      stop();
      log.mark("window shown");
      void log.write(logsFolder);
    });
  },
  onPageEnd: (window) => terminals.killAllOf(window.id),
});
desktop.colourScheme.onChange(() => windows.refreshQuickWindowBackground());
desktop.onSecondStart(() => windows.showAnyWindow());
desktop.onAllWindowsClosed(() => {
  if (platform !== "darwin") void desktop.quit();
});

const broadcast = createBroadcast(desktop, windows, {
  showComputerStep() {},
  restoreOwnWindows() {},
  tasksChanged: () => system.tasksChanged(),
  followSchedules() {},
});
policy.onChange(() => {
  applyPolicy();
  broadcast({ type: "command", name: "policy-changed" });
});

const system = new SystemIntegration({
  desktop,
  prefs: settings.prefs,
  mainWindow: () => windows.main,
  showWindow: (threadId) => windows.showMainWindow(threadId),
  toggleQuickWindow: isBuiltCommand("quick-chat") ? () => windows.toggleQuickWindow() : undefined,
  runningThreads: () => engine.runningThreads(),
  broadcast,
  logPath: env.TAVRINO_SYSTEM_LOG || env.ORVANE_SYSTEM_LOG,
});

const models = new GatewayModels(settings);
const account = new AccountMonitor({
  settings,
  broadcast,
  runningTasks: () => engine.runningThreads().length,
  onAlerts: (alerts, current) =>
    announceAlerts(alerts, current, {
      prefs: settings.prefs(),
      tellRunningTasks: (text) => engine.broadcastNotice(text),
      stopRunningTasks: (note) => void engine.stopRunning(note),
      notify: (notice) => system.notify(notice),
    }),
});

const signIn = new BrowserSignIn({ openAddress: desktop.openAddress });

const ssh = new SshRemote(settings.sshDir);

const engine = createEngine({
  settings,
  emit: broadcast,
  notify: (notice) => system.notify(notice),
  trash: desktop.trash,
  ssh,
  models: () => models.current(),
  refreshModels: models.refresh,
  // What it cost shows at once; without an answer the next poll tells.
  onRunEnd: () => void account.refresh().catch(() => {}),
  findAllowanceProblem: () => findAllowanceProblem(account, settings.prefs()),
  project: createProjectAccess(settings.prefs),
});
const archiveOldTasks = () => void engine.autoArchive(settings.prefs().autoArchiveDays);
log.mark("engine");

/** The window shows itself first. Starting twice does nothing. */
const startNetworkWork = () => {
  account.start();
  policy.start();
};
const startNetworkWorkSoon = () => void setTimeout(startNetworkWork, 300).unref();
log.mark("allowances deferred");

const preferenceEffects: PreferenceEffects = {
  prefs: settings.prefs,
  desktop,
  windows,
  system,
  installMenu: () =>
    desktop.setMenu(
      buildAppMenu({
        platform,
        isPackaged,
        shortcuts: settings.prefs().shortcuts,
        isBuilt: isBuiltCommand,
        send: (command) => sendMenuCommand(desktop, windows, command),
        toggleQuickWindow: () => windows.toggleQuickWindow(),
        stepZoom: (step) => void stepZoom(settings, broadcast, step),
        gatewayUrl: settings.gatewayUrl,
        openAddress: (address) => void desktop.openAddress(address),
      }),
    ),
  archiveOldTasks,
  recheckApprovals: () => void engine.approvals.recheckAll(),
};
settings.onPreferences((changed) => void applyPreferences(preferenceEffects, changed));
void applyPreferences(preferenceEffects);
log.mark("system");

archiveOldTasks();
setInterval(archiveOldTasks, archivingMs).unref();
log.mark("archive old tasks");

const terminals = new Terminals({
  emit: broadcast,
  prefs: settings.prefs,
  areWindowsBehind: () => [...windows.all].some((window) => window.isBehind),
});
log.mark("terminals");

desktop.onBeforeQuit(async () => {
  account.dispose();
  policy.dispose();
  signIn.cancel();
  // While tasks end, the computer stays awake, and the panel still shows them.
  const endings = await Promise.allSettled([terminals.dispose(), engine.dispose()]);
  system.dispose();
  await settings.save();
  for (const ending of endings) if (ending.status === "rejected") reportFault(ending.reason);
});
log.mark("app set up");

const attachmentRules = { userData, isSensitive: isInSensitiveFolder };
const importRules = { home: desktop.facts.folders.home, isSensitive: isInSensitiveFolder };
const mainWindow = () => windows.main;
const confirm = createConfirm(desktop, mainWindow);
const dialogs = createFileDialogs(desktop, mainWindow);
const knownFolders = createKnownFolders(settings.projects, () => engine.listThreads());
const channels = createChannels({
  handlers: {
    about: aboutHandlers(desktop, logsFolder),
    settings: settingsHandlers(settings, confirm),
    connection: connectionHandlers({ settings, policy, account, models }),
    signIn: signInHandlers({ settings, models, signIn }),
    data: dataHandlers({ settings, engine, desktop, dialogs, importRules }),
    audit: auditHandlers(engine.approvals.log.file, desktop, dialogs),
    projects: projectHandlers({ settings, engine, desktop, dialogs, confirm, mainWindow }),
    opening: openingHandlers(desktop, knownFolders),
    ssh: sshHandlers({ settings, ssh, engine, dialogs, mainWindow, home: desktop.facts.folders.home }),
    threads: threadHandlers({ engine, settings, attachmentRules, onFirstList: startNetworkWorkSoon }),
    queue: queueHandlers(engine),
    history: historyHandlers(engine),
    worktrees: worktreeHandlers(engine),
    hooks: hookHandlers({ settings, confirm }),
    approvals: approvalHandlers(engine, settings),
    files: fileHandlers(settings.prefs, knownFolders),
    terminals: terminalHandlers(terminals, knownFolders),
    review: reviewHandlers(knownFolders, desktop.trash),
    git: gitHandlers(knownFolders, confirm),
    pullRequests: pullRequestHandlers(engine, knownFolders, confirm),
    suggestions: suggestionHandlers(engine, knownFolders),
    fileMoves: fileMoveHandlers(createMoveUndo(undoFolderOf(userData), desktop)),
    windows: windowHandlers(windows, engine),
    system: systemHandlers(system),
  },
  windows,
  settings: settings.publicSettings,
});

windows.createMainWindow();
setTimeout(startNetworkWork, 5_000).unref();

// A start that fails ends the application. From here on a fault costs what it befell, and not every task at work.
process.on("uncaughtException", reportFault);
process.on("unhandledRejection", reportFault);

function reportFault(error: unknown): void {
  console.error("Something went wrong that nobody had expected:", error);
}
