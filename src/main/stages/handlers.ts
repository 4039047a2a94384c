import { readFile } from "node:fs/promises";
import { join } from "node:path";
import type { AllHandlers } from "../../bridge/operations.ts";
import { bridgeScript } from "../core/bridge-script.ts";
import { createChannels } from "../core/channels.ts";
import { confirmDiscard } from "../core/confirm-discard.ts";
import { servePageFiles } from "../core/page-files.ts";
import { undoFolderOf } from "../engine/tools/organize-files.ts";
import { createMoveUndo } from "../engine/tools/undo-moves.ts";
import { aboutHandlers } from "../handlers/about.ts";
import { approvalHandlers } from "../handlers/approvals.ts";
import { auditHandlers } from "../handlers/audit.ts";
import { browserHandlers } from "../handlers/browser.ts";
import { computerBenchHandlers, computerHandlers, permissionHandlers } from "../handlers/computer.ts";
import { connectionHandlers } from "../handlers/connection.ts";
import { dataHandlers } from "../handlers/data.ts";
import { dictationHandlers } from "../handlers/dictation.ts";
import { fileMoveHandlers } from "../handlers/file-moves.ts";
import { fileHandlers } from "../handlers/files.ts";
import { gitHandlers } from "../handlers/git.ts";
import { historyHandlers } from "../handlers/history.ts";
import { hookHandlers } from "../handlers/hooks.ts";
import { localAgentHandlers } from "../handlers/local-agents.ts";
import { mcpHandlers } from "../handlers/mcp.ts";
import { openingHandlers } from "../handlers/opening.ts";
import { projectHandlers } from "../handlers/projects.ts";
import { pullRequestHandlers } from "../handlers/pull-requests.ts";
import { queueHandlers } from "../handlers/queue.ts";
import { reviewHandlers } from "../handlers/review.ts";
import { ruleHandlers } from "../handlers/rules.ts";
import { scheduleHandlers } from "../handlers/schedules.ts";
import { settingsHandlers } from "../handlers/settings.ts";
import { signInHandlers } from "../handlers/sign-in.ts";
import { skillHandlers } from "../handlers/skills.ts";
import { sshHandlers } from "../handlers/ssh.ts";
import { suggestionHandlers } from "../handlers/suggestions.ts";
import { systemHandlers } from "../handlers/system.ts";
import { terminalHandlers } from "../handlers/terminals.ts";
import { themeHandlers } from "../handlers/theme.ts";
import { threadHandlers } from "../handlers/threads.ts";
import { updateHandlers } from "../handlers/updates.ts";
import { windowHandlers } from "../handlers/windows.ts";
import { worktreeHandlers } from "../handlers/worktrees.ts";
import { isInSensitiveFolder } from "../workspace/guard/guard.ts";
import type { Computer } from "./computer.ts";
import { prepareComputerBench } from "./computer-bench.ts";
import type { Core } from "./core.ts";
import { startDictation } from "./dictation.ts";
import type { Tasks } from "./engine.ts";
import { QuitSteps } from "./quit-steps.ts";
import { startUpdates } from "./updates.ts";
import type { Workspace } from "./workspace.ts";

/** Serves the pages and answers their calls. A missing group of handlers is a type error. */
export async function startHandlers(core: Core, workspace: Workspace, computer: Computer, tasks: Tasks) {
  const { desktop, logsFolder, startup, settings, policy, models, signIn } = core;
  const { windows, mainWindow, confirm, dialogs } = core;
  const { knownFolders, ssh, terminals } = workspace;
  const { engine, account, system } = tasks;
  const { userData, home } = desktop.facts.folders;
  const quit = new QuitSteps();

  const attachmentRules = { userData, isSensitive: isInSensitiveFolder };
  const importRules = { home, isSensitive: isInSensitiveFolder };
  const handlers: AllHandlers = {
    about: aboutHandlers(desktop, logsFolder),
    settings: settingsHandlers(settings, confirm),
    connection: connectionHandlers({
      settings,
      policy,
      account,
      models,
      localAgentModels: tasks.localAgents.models,
    }),
    localAgents: localAgentHandlers(tasks.localAgents, settings),
    signIn: signInHandlers({ settings, models, signIn }),
    data: dataHandlers({ settings, engine, desktop, dialogs, importRules }),
    audit: auditHandlers(engine.approvals.log.file, desktop, dialogs),
    projects: projectHandlers({ settings, engine, mcp: tasks.mcp, desktop, dialogs, confirm, mainWindow }),
    opening: openingHandlers(desktop, knownFolders),
    ssh: sshHandlers({ settings, ssh, engine, mcp: tasks.mcp, dialogs, mainWindow, home }),
    threads: threadHandlers({ engine, settings, attachmentRules, onFirstList: startup.threadsListed }),
    queue: queueHandlers(engine),
    history: historyHandlers(engine),
    worktrees: worktreeHandlers(engine),
    hooks: hookHandlers({ settings, confirm }),
    mcp: mcpHandlers({ settings, confirm, mcp: tasks.mcp }),
    skills: skillHandlers({ settings, desktop, library: tasks.library }),
    rules: ruleHandlers({ settings, desktop, library: tasks.library }),
    schedules: scheduleHandlers(settings, tasks.scheduler),
    approvals: approvalHandlers(engine, settings),
    files: fileHandlers(settings.prefs, knownFolders, engine),
    terminals: terminalHandlers(terminals, knownFolders),
    browser: browserHandlers(computer.browser.manager),
    review: reviewHandlers(knownFolders, desktop.trash, engine),
    git: gitHandlers(knownFolders, confirm),
    pullRequests: pullRequestHandlers(engine, knownFolders, confirm),
    suggestions: suggestionHandlers(engine, knownFolders),
    fileMoves: fileMoveHandlers(createMoveUndo(undoFolderOf(userData), desktop)),
    dictation: dictationHandlers(startDictation(core, computer, quit)),
    updates: updateHandlers(startUpdates(core, workspace, quit)),
    theme: themeHandlers(settings.gatewayUrl),
    windows: windowHandlers(windows, engine),
    permissions: permissionHandlers(computer.computerUse, process.platform),
    computer: computerHandlers(computer.computerUse, windows),
    computerBench: computerBenchHandlers(prepareComputerBench(core, computer, engine, quit)),
    system: systemHandlers(system),
  };

  const buildFolder = import.meta.dirname;
  desktop.answerPages({
    ...createChannels({
      handlers,
      windows,
      settings: settings.publicSettings,
      pageServer: core.pageServer,
      onCall: core.telemetry.channelUsed,
      onSettingsChanged(origin) {
        const others = [...windows.all].filter((window) => window !== origin);
        desktop.push(others, { type: "command", name: "prefs-changed" });
      },
    }),
    serve: servePageFiles(join(buildFolder, "../page")),
    bridgeScript: bridgeScript(await readFile(join(buildFolder, "bridge.js"), "utf8")),
    confirmLeave: (window, action) => confirmDiscard(desktop, window, action),
    grantedPermissions: ["audio", "notifications", "clipboard-write"],
  });

  return { dispose: quit.dispose };
}
