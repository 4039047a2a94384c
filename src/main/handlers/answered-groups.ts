import { type GroupName, type Handlers, operationGroups } from "../../bridge/operations.ts";

/** Groups of operations whose service has not been built yet. The list shrinks to nothing. */
const groupsToCome = [
  "settings",
  "connection",
  "signIn",
  "about",
  "data",
  "audit",
  "projects",
  "opening",
  "ssh",
  "threads",
  "history",
  "queue",
  "approvals",
  "worktrees",
  "windows",
  "system",
  "files",
  "review",
  "suggestions",
  "fileMoves",
  "git",
  "pullRequests",
  "terminals",
  "browser",
  "permissions",
  "computer",
  "computerBench",
  "dictation",
  "localAgents",
  "updates",
  "theme",
  "mcp",
  "skills",
  "rules",
  "hooks",
  "schedules",
] as const satisfies readonly GroupName[];

type AnsweredGroup = Exclude<GroupName, (typeof groupsToCome)[number]>;

/** What main.ts joins: all groups but those to come. */
export type AllHandlers = { readonly [Group in AnsweredGroup]: Handlers<Group> };

const isAnswered = (group: GroupName): group is AnsweredGroup =>
  !groupsToCome.some((missing) => missing === group);

/** The script that gives pages their `orvane`, with the functions that are answered. */
export function bridgeScript(bundle: string): string {
  const answeredGroups = (Object.keys(operationGroups) as GroupName[]).filter(isAnswered);
  return `const answeredGroups = ${JSON.stringify(answeredGroups)};\n${bundle}`;
}
