const names = (text: string): ReadonlySet<string> => new Set(text.split(/\s+/));

/** The families of the agent's tools. A name may belong to more than one. */
export const editTools = names("apply_patch editor write_to_file replace_in_file");
export const commandTools = names("run_commands execute_command");
export const computerTools = names(
  "computer_action computer_act computer_script computer_apps open_on_computer run_applescript",
);
export const browserActionTools = names(
  "browser_navigate browser_click browser_type browser_press_key browser_select browser_tab browser_viewport",
);
export const scriptTools = names("browser_evaluate run_applescript");
export const readTools = names("read_files read_file list_folder");
export const searchTools = names("search_codebase search_files list_code_definition_names");
export const fetchTools = names("fetch_web_content");
/** They change nothing and may be called in every mode. */
export const freeTools = names(
  `update_plan ask_question submit_and_exit attempt_completion skills use_skill
  computer_screenshot computer_state browser_snapshot browser_screenshot browser_read_text browser_tabs
  browser_console browser_scroll browser_hover browser_wait`,
);
