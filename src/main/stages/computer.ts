import type { Approvals } from "../engine/approvals/approvals.ts";
import type { ToolSource } from "../engine/engine-parts.ts";
import { prepareComputerHelpers } from "./computer-helpers.ts";
import { startComputerUse } from "./computer-use.ts";
import type { Core } from "./core.ts";
import { QuitSteps } from "./quit-steps.ts";
import type { Workspace } from "./workspace.ts";

export type Computer = ReturnType<typeof startComputer>;

/** The built-in browser and computer use. Neither starts a process before its first use. */
export function startComputer(core: Core, _workspace: Workspace, approvals: () => Approvals) {
  const quit = new QuitSteps();
  const helpers = prepareComputerHelpers(core, approvals, quit);
  const computerUse = startComputerUse(core, helpers, quit);
  const toolSources: readonly ToolSource[] = [computerUse];

  return { toolSources, computerUse, quitApps: helpers.quitApps, dispose: quit.dispose };
}
