import type { Desktop } from "../desktop/desktop.ts";
import type { StartupLog } from "./core/startup-log.ts";
import type { Approvals } from "./engine/approvals/approvals.ts";
import { startComputer } from "./stages/computer.ts";
import { startCore } from "./stages/core.ts";
import { startEngine } from "./stages/engine.ts";
import { startHandlers } from "./stages/handlers.ts";
import { disposeStages } from "./stages/quit-steps.ts";
import { startWorkspace } from "./stages/workspace.ts";

/** Creates every service of the main process and opens the main window. A stage uses only earlier stages. */
export async function startApplication(desktop: Desktop, log: StartupLog): Promise<void> {
  const core = await startCore(desktop, log);
  const workspace = startWorkspace(core);
  const computer = startComputer(core, workspace, (): Approvals => tasks.engine.approvals);
  const tasks = startEngine(core, workspace, computer);
  log.mark("app set up");
  const handlers = await startHandlers(core, workspace, computer, tasks);
  desktop.onBeforeQuit(() => disposeStages([core, workspace, computer, tasks, handlers], reportQuitFault));

  core.windows.createMainWindow();
  core.startup.mainWindowCreated();

  // A failed start ends the application. After it, an unexpected error is logged and other tasks keep running.
  process.on("uncaughtException", reportFault);
  process.on("unhandledRejection", reportFault);
}

function reportFault(error: unknown): void {
  console.error("Unexpected error:", error);
}

function reportQuitFault(error: unknown): void {
  console.error("While quitting:", error);
  process.exitCode = 1;
}
