import type { GitSetting } from "./program-settings.ts";

/** Settings applied to every repository. */
export const safeSettings: readonly GitSetting[] = [
  { key: "core.fsmonitor", value: "false" },
  { key: "core.hooksPath", value: "/dev/null" },
  { key: "core.quotePath", value: "off" },
  { key: "diff.suppressBlankEmpty", value: "false" },
  { key: "protocol.ext.allow", value: "never" },
  // The repository in another folder has hooks and settings of its own. `pushBranch` allows for them.
  { key: "protocol.file.allow", value: "never" },
  // Submodules have their own hooks and settings too.
  { key: "diff.ignoreSubmodules", value: "dirty" },
  { key: "fetch.recurseSubmodules", value: "false" },
  { key: "push.recurseSubmodules", value: "no" },
  { key: "submodule.recurse", value: "false" },
];

/** Only git's variables for identity and connections are inherited; the others could redirect it. */
const keptVariable = /^GIT_(?:(?:AUTHOR|COMMITTER|HTTP|PROXY_SSL|SSL)_|SSH|CONFIG_(?:GLOBAL|(?:NO)?SYSTEM)$)/;

/** Makes git non-interactive and English. If a key appears twice in the settings, the last one wins. */
export function gitEnvironment(settings: readonly GitSetting[], workTree?: string): NodeJS.ProcessEnv {
  const inherited = Object.entries(process.env).filter(
    ([name]) => !name.startsWith("GIT_") || keptVariable.test(name),
  );
  const passed = settings.flatMap(({ key, value }, index) => [
    [`GIT_CONFIG_KEY_${index}`, key],
    [`GIT_CONFIG_VALUE_${index}`, value],
  ]);
  return {
    ...Object.fromEntries(inherited),
    LC_ALL: "C",
    PAGER: "cat",
    SSH_ASKPASS: "",
    GIT_ASKPASS: "",
    GIT_EDITOR: "true",
    GIT_PAGER: "cat",
    GIT_PROXY_COMMAND: "",
    GIT_SEQUENCE_EDITOR: "true",
    GIT_TERMINAL_PROMPT: "0",
    // Read-only commands must not take locks that block a concurrent commit.
    GIT_OPTIONAL_LOCKS: "0",
    ...(workTree && { GIT_WORK_TREE: workTree }),
    GIT_CONFIG_COUNT: String(passed.length / 2),
    ...Object.fromEntries(passed),
  };
}
