import { translate } from "../texts/translate.ts";
import type { HookEvent } from "./hooks.ts";

const keys = {
  after_edit: "afterEdit",
  before_tool: "beforeTool",
  after_tool: "afterTool",
  task_done: "taskDone",
} as const satisfies Record<HookEvent, string>;

export const hookEventLabel = (event: HookEvent): string => translate(`core.hooks.events.${keys[event]}`);
