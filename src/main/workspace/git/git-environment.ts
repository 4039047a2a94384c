import type { GitSetting } from "./program-settings.ts";

/** What holds for every repository. */
export const safeSettings: readonly GitSetting[] = [
  { key: "core.fsmonitor", value: "false" },
  { key: "core.hooksPath", value: "/dev/null" },
  { key: "core.quotePath", value: "off" },
  { key: "diff.suppressBlankEmpty", value: "false" },
  { key: "protocol.ext.allow", value: "never" },
  // The repository in another folder has hooks and settings of its own. `pushBranch` allows for them.
  { key: "protocol.file.allow", value: "never" },
  // So have submodules.
  { key: "diff.ignoreSubmodules", value: "dirty" },
  { key: "fetch.recurseSubmodules", value: "false" },
  { key: "push.recurseSubmodules", value: "no" },
  { key: "submodule.recurse", value: "false" },
];

/** Who the person is and how they connect. Every other variable of git's would lead it astray. */
const keptVariable = /^GIT_(?:(?:AUTHOR|COMMITTER|HTTP|PROXY_SSL|SSL)_|SSH|CONFIG_(?:GLOBAL|(?:NO)?SYSTEM)$)/;

/** Git asks nothing, opens nothing and speaks English. Of the settings, the last one for a key holds. */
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
    // Looking must not get in the way of a commit that an agent or the person makes meanwhile.
    GIT_OPTIONAL_LOCKS: "0",
    ...(workTree && { GIT_WORK_TREE: workTree }),
    GIT_CONFIG_COUNT: String(passed.length / 2),
    ...Object.fromEntries(passed),
  };
}
