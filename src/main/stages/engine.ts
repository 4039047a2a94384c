import type { Account } from "../../shared/account/account.ts";
import type { AllowanceAlert } from "../../shared/account/allowances.ts";
import { Emitter } from "../../shared/emitter.ts";
import { applicationVersion } from "../core/build-settings.ts";
import { AccountMonitor } from "../core/gateway/account-monitor.ts";
import { announceAlerts } from "../core/gateway/announce-alerts.ts";
import { findAllowanceProblem } from "../core/gateway/find-allowance-problem.ts";
import { SystemIntegration } from "../core/system/system-integration.ts";
import { createEngine, type Engine } from "../engine/engine.ts";
import { McpServerManager } from "../engine/mcp/mcp-server-manager.ts";
import { mcpToolSource } from "../engine/mcp/mcp-tool-source.ts";
import { Scheduler } from "../engine/schedules/scheduler.ts";
import type { Computer } from "./computer.ts";
import type { Core } from "./core.ts";
import { followPreferences } from "./follow-preferences.ts";
import { startInstructions } from "./instructions.ts";
import { startLocalAgents } from "./local-agents.ts";
import { QuitSteps } from "./quit-steps.ts";
import type { Workspace } from "./workspace.ts";

export type Tasks = ReturnType<typeof startEngine>;

const archivingMs = 6 * 3_600_000;

/** The engine, and the services that follow or start its tasks. */
export function startEngine(core: Core, { threads, ssh }: Workspace, computer: Computer) {
  const { desktop, log, startup, settings, windows, broadcast, notify, models } = core;
  const { env } = process;
  const quit = new QuitSteps();

  const alerts = new Emitter<[readonly AllowanceAlert[], Account]>();
  const account = new AccountMonitor({
    settings,
    broadcast,
    runningTasks: () => threads.running().length,
    onAlerts: alerts.emit,
  });
  startup.onSettled(() => account.start());
  quit.add("inputs", () => account.dispose());

  const localAgents = startLocalAgents(core);
  quit.add("inputs", () => localAgents.dispose());

  const { library, instructions } = startInstructions(core);
  const mcp = new McpServerManager({
    settings,
    home: desktop.facts.folders.home,
    version: applicationVersion,
  });
  quit.add("tasks", () => mcp.dispose());

  const engine: Engine = createEngine({
    settings,
    threads,
    emit: broadcast,
    notify,
    trash: desktop.trash,
    ssh,
    agentPrograms: localAgents.programs,
    models: () => models.current(),
    refreshModels: models.refresh,
    onRunEnd(outcome) {
      core.telemetry.runEnded(outcome);
      // The cost shows at once. If this request fails, the next poll brings it.
      account.refresh().catch(() => {});
    },
    findAllowanceProblem: () => findAllowanceProblem(account, settings.prefs()),
    instructions,
    browser: computer.browser.steps,
    toolSources: [...computer.toolSources, mcpToolSource(mcp, () => engine.approvals.log)],
    mcpOriginOf: mcp.originOf,
    computer: computer.computerUse,
  });
  computer.computerUse.onStopRequest((threadId) => engine.stopThread(threadId));
  quit.add("tasks", () => engine.dispose());
  log.mark("engine");

  const system = new SystemIntegration({
    desktop,
    prefs: settings.prefs,
    isInFront: () => windows.isInFront,
    showWindow: (threadId) => windows.showMainWindow(threadId),
    toggleQuickWindow: () => windows.toggleQuickWindow(),
    runningThreads: () => threads.running(),
    broadcast,
    logPath: env.TAVRINO_SYSTEM_LOG || env.ORVANE_SYSTEM_LOG,
  });
  core.onNotice((notice, isForced) => system.notify(notice, isForced));
  core.onUpdate(({ type }) => {
    if (type === "thread" || type === "threads") system.tasksChanged();
  });
  quit.add("system", () => system.dispose());

  alerts.subscribe((risen, current) =>
    announceAlerts(risen, current, {
      prefs: settings.prefs(),
      notifyRunningTasks: (text) => engine.broadcastNotice(text),
      stopRunningTasks: (note) => void engine.stopRunning(note),
      notify,
    }),
  );
  log.mark("allowances deferred");

  const archiveOldTasks = () => void engine.autoArchive(settings.prefs().autoArchiveDays);
  followPreferences(core, {
    system,
    archiveOldTasks,
    recheckApprovals: () => void engine.approvals.recheckAll(),
  });
  log.mark("system");

  archiveOldTasks();
  setInterval(archiveOldTasks, archivingMs).unref();
  log.mark("archive old tasks");

  const scheduler = new Scheduler({ settings, engine, models, emit: broadcast, notify });
  core.onUpdate((message) => scheduler.handleEngineUpdate(message));
  startup.onSettled(() => scheduler.start());
  quit.add("inputs", () => scheduler.dispose());

  return { engine, library, mcp, localAgents, scheduler, account, system, dispose: quit.dispose };
}
