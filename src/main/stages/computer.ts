import type { ToolSource } from "../engine/engine-parts.ts";
import type { Core } from "./core.ts";
import { QuitSteps } from "./quit-steps.ts";
import type { Workspace } from "./workspace.ts";

export type Computer = ReturnType<typeof startComputer>;

/** The built-in browser and computer use. Neither starts a process before its first use. */
export function startComputer(_core: Core, _workspace: Workspace) {
  const quit = new QuitSteps();
  const toolSources: readonly ToolSource[] = [];

  return { toolSources, dispose: quit.dispose };
}
