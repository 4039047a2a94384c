import type { ToolSource } from "../engine/engine-parts.ts";
import { startComputerUse } from "./computer-use.ts";
import type { Core } from "./core.ts";
import { QuitSteps } from "./quit-steps.ts";
import type { Workspace } from "./workspace.ts";

export type Computer = ReturnType<typeof startComputer>;

/** The built-in browser and computer use. Neither starts a process before its first use. */
export function startComputer(core: Core, _workspace: Workspace) {
  const quit = new QuitSteps();
  const computerUse = startComputerUse(core, quit);
  const toolSources: readonly ToolSource[] = [computerUse];

  return { toolSources, computerUse, dispose: quit.dispose };
}
