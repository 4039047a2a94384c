import type { Preferences } from "./preferences.ts";

const lists = ["disabledSkills", "disabledRules", "mcpAlwaysAllow"] as const;

/**
 * The preferences that name skills, rules and MCP tools of a project by its path, as in "project:/path:name", with the
 * path to which it has moved. Otherwise a rule that was switched off would apply again.
 */
export function moveProjectKeys(
  preferences: Pick<Preferences, (typeof lists)[number]>,
  oldPath: string,
  newPath: string,
): Partial<Preferences> {
  const moved = (key: string) => {
    const [scope = ""] = /^\w+:/.exec(key) ?? [];
    const isOfProject = key.startsWith(`${oldPath}:`, scope.length);
    return isOfProject ? scope + newPath + key.slice(scope.length + oldPath.length) : key;
  };
  return Object.fromEntries(lists.map((list) => [list, preferences[list].map(moved)]));
}
