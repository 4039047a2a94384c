import type { Approvals } from "../engine/approvals/approvals.ts";
import type { ToolSource } from "../engine/engine-parts.ts";
import { startBrowser } from "./browser.ts";
import { prepareComputerHelpers } from "./computer-helpers.ts";
import { startComputerUse } from "./computer-use.ts";
import type { Core } from "./core.ts";
import { QuitSteps } from "./quit-steps.ts";
import type { Workspace } from "./workspace.ts";

export type Computer = ReturnType<typeof startComputer>;

/** The built-in browser and computer use. Neither starts a process before its first use. */
export function startComputer(core: Core, workspace: Workspace, approvals: () => Approvals) {
  const quit = new QuitSteps();
  const browser = startBrowser(core, workspace);
  quit.add("inputs", () => browser.manager.dispose());
  const helpers = prepareComputerHelpers(core, approvals, quit);
  const computerUse = startComputerUse(core, helpers, quit);
  const toolSources: readonly ToolSource[] = [browser.tools, computerUse];

  return { toolSources, browser, computerUse, quitApps: helpers.quitApps, dispose: quit.dispose };
}
