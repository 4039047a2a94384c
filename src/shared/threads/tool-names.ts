/** Names of tools that several files use. Models, stored tasks and local agents know them in this form. */
export const toolNames = {
  readFiles: "read_files",
  searchCodebase: "search_codebase",
  fetchWebContent: "fetch_web_content",
  runCommands: "run_commands",
  executeCommand: "execute_command",
  applyPatch: "apply_patch",
  editor: "editor",
  organizeFiles: "organize_files",
  proposePlan: "propose_plan",
  updatePlan: "update_plan",
  spawnAgent: "spawn_agent",
  /** The agent asks the person to do a step: sign in, or pay. */
  requestUserTakeover: "request_user_takeover",
  browserEvaluate: "browser_evaluate",
  computerScreenshot: "computer_screenshot",
  computerAction: "computer_action",
  computerApps: "computer_apps",
  computerState: "computer_state",
  computerAct: "computer_act",
  computerScript: "computer_script",
  openOnComputer: "open_on_computer",
  runApplescript: "run_applescript",
} as const;

/**
 * The guard judges a tool by its family, so each tool that we offer is in one. A name may belong to more than
 * one. Names that we no longer offer stay, because stored tasks and models still use them.
 */
export const toolFamilies = {
  edit: [toolNames.applyPatch, toolNames.editor, "write_to_file", "replace_in_file"],
  command: [toolNames.runCommands, toolNames.executeCommand],
  computer: [
    toolNames.computerAction,
    toolNames.computerAct,
    toolNames.computerScript,
    toolNames.computerApps,
    toolNames.openOnComputer,
    toolNames.runApplescript,
  ],
  browserAction: [
    "browser_navigate",
    "browser_click",
    "browser_type",
    "browser_press_key",
    "browser_select",
    "browser_tab",
    "browser_viewport",
  ],
  script: [toolNames.browserEvaluate, toolNames.runApplescript],
  read: [toolNames.readFiles, "read_file", "list_folder"],
  search: [toolNames.searchCodebase, "search_files", "list_code_definition_names"],
  fetch: [toolNames.fetchWebContent],
  /** They change nothing and may be called in every mode. */
  free: [
    toolNames.updatePlan,
    "ask_question",
    "submit_and_exit",
    "attempt_completion",
    "skills",
    "use_skill",
    toolNames.computerScreenshot,
    toolNames.computerState,
    "browser_snapshot",
    "browser_screenshot",
    "browser_read_text",
    "browser_tabs",
    "browser_console",
    "browser_scroll",
    "browser_hover",
    "browser_wait",
  ],
  /** Each has a check of its own in the guard. */
  single: [
    toolNames.requestUserTakeover,
    toolNames.proposePlan,
    toolNames.organizeFiles,
    toolNames.spawnAgent,
  ],
} as const;

export type ToolName = (typeof toolFamilies)[keyof typeof toolFamilies][number];

export const editTools: ReadonlySet<string> = new Set(toolFamilies.edit);
export const commandTools: ReadonlySet<string> = new Set(toolFamilies.command);
export const computerTools: ReadonlySet<string> = new Set(toolFamilies.computer);
export const browserActionTools: ReadonlySet<string> = new Set(toolFamilies.browserAction);
export const scriptTools: ReadonlySet<string> = new Set(toolFamilies.script);
export const readTools: ReadonlySet<string> = new Set(toolFamilies.read);
export const searchTools: ReadonlySet<string> = new Set(toolFamilies.search);
export const fetchTools: ReadonlySet<string> = new Set(toolFamilies.fetch);
export const freeTools: ReadonlySet<string> = new Set(toolFamilies.free);
