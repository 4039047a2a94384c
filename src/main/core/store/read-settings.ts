/*
 * Turns a stored value of unknown shape into a complete SettingsFile. readSettings passes each
 * list through entries, which hands the records to a reader made for that kind. A reader returns
 * undefined when an entry lacks something essential, such as its id or path, and that entry is
 * then left out. Smaller defects cost only the field concerned, which gets a default or is
 * omitted.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { normalizeLintLoop } from "../../../shared/projects/lint-loop.ts";
import type { ProjectEntry } from "../../../shared/projects/project.ts";
import { type SshConnection, validateSshConnection } from "../../../shared/projects/ssh.ts";
import type { HookEntry } from "../../../shared/settings/hooks.ts";
import { mcpServerName } from "../../../shared/settings/mcp-names.ts";
import type { McpServerEntry } from "../../../shared/settings/mcp-servers.ts";
import { loadPreferences, preferenceKeys } from "../../../shared/settings/preferences.ts";
import type { ScheduleEntry, ScheduleRun } from "../../../shared/settings/schedules.ts";
import type {
  ConnectionProfile,
  LocalAgentKeyEntry,
  SettingsFile,
  SignedInAccount,
} from "../../../shared/settings/settings-file.ts";
import { validateHook } from "../../../shared/settings/validate-hook.ts";
import { validateSchedule } from "../../../shared/settings/validate-schedule.ts";
import { isLocalAgentId } from "../../../shared/system/local-agents.ts";
import type { AccountUsageEntry } from "../../../shared/threads/statistics.ts";
import { mcpTransports, readDisabledTools, readTimeout } from "./mcp-fields.ts";
import { folderName, readProjectActions } from "./project-fields.ts";

/**
 * The list is cut from the front: of 503 entries, the first three go.
 */
export const maxAccountUsage = 500;
/**
 * Counts from the start of a schedule's history, unlike the limit above, which keeps the end of
 * its list.
 */
const maxScheduleHistory = 30;

/** Reads a settings file entry by entry, so that an invalid entry doesn't affect the others. */
export function readSettings(stored: unknown, defaultGatewayUrl: string): SettingsFile {
  // Anything that isn't a record is read as an empty file, so the result still has all its fields.
  const file = isRecord(stored) ? stored : {};
  return {
    ...loadPreferences(file),
    gatewayUrl: typeof file.gatewayUrl === "string" ? file.gatewayUrl : defaultGatewayUrl,
    encryptedKey: textOrNull(file.encryptedKey),
    projects: entries(file.projects, readProject),
    profiles: entries(file.profiles, readProfile),
    activeProfileId: textOrNull(file.activeProfileId),
    signedInAs: parseSignedInAs(file.signedInAs),
    localAgentKeys: sanitizeAgentKeys(file.localAgentKeys),
    mcpServers: entries(file.mcpServers, readMcpServer),
    hooks: entries(file.hooks, readHook),
    sshConnections: entries(file.sshConnections, readSshConnection),
    schedules: entries(file.schedules, readSchedule),
    accountUsage: entries(file.accountUsage, readAccountUsage).slice(-maxAccountUsage),
    approvedRuleProjects: texts(file.approvedRuleProjects),
    prefsSetByUser: preferenceKeys.filter((key) => texts(file.prefsSetByUser).includes(key)),
  };
}

type StoredRecord = Readonly<Record<string, unknown>>;

/**
 * A value that isn't a list counts as an empty one. For an entry that isn't a record the
 * expression gives false, and for a rejected one undefined; both become an empty list, which
 * flatMap leaves out.
 */
const entries = <Entry>(list: unknown, read: (entry: StoredRecord) => Entry | undefined): readonly Entry[] =>
  (Array.isArray(list) ? list : []).flatMap((entry) => (isRecord(entry) && read(entry)) || []);

const isText = (value: unknown): value is string => typeof value === "string";
const textOrNull = (value: unknown): string | null => (isText(value) ? value : null);
/**
 * Drops the wrong values one by one, so that "a", 5, "b" becomes "a", "b".
 */
const texts = (list: unknown): readonly string[] => (Array.isArray(list) ? list.filter(isText) : []);

/** The named fields that hold text. */
const textFields = <Key extends string>(
  entry: StoredRecord,
  ...keys: readonly Key[]
): { readonly [Name in Key]?: string } =>
  Object.fromEntries(keys.filter((key) => isText(entry[key])).map((key) => [key, entry[key]])) as {
    readonly [Name in Key]?: string;
  };

/**
 * Only the path is essential, since other settings refer to the project by it. A missing name is
 * made from the folder.
 */
function readProject(entry: StoredRecord): ProjectEntry | undefined {
  const { path, name, pinned, remote } = entry;
  if (!isText(path)) return undefined;
  const actions = readProjectActions(entry.actions);
  const lintLoop = normalizeLintLoop(entry.lintLoop);
  // A remote part needs both texts. If one of them is missing, the whole part is left out.
  const isRemote = isRecord(remote) && isText(remote.connectionId) && isText(remote.path);
  // Spreading false or undefined adds nothing, so an optional field is there only if its condition
  // holds. An empty list of actions is left out in the same way.
  return {
    path,
    name: isText(name) ? name : folderName(path),
    ...(pinned === true && { pinned }),
    ...textFields(entry, "instructions", "setupScript"),
    ...(actions.length > 0 && { actions }),
    ...(lintLoop && { lintLoop }),
    ...(isRemote && { remote: { connectionId: String(remote.connectionId), path: String(remote.path) } }),
  };
}

/**
 * Only the id is essential. A missing name or URL becomes empty text, and a missing key becomes
 * null. The account is set only if the entry has that field, so a profile without it stays
 * distinct from one that holds null.
 */
function readProfile(entry: StoredRecord): ConnectionProfile | undefined {
  if (!isText(entry.id)) return undefined;
  return {
    id: entry.id,
    name: textOrNull(entry.name) ?? "",
    gatewayUrl: textOrNull(entry.gatewayUrl) ?? "",
    encryptedKey: textOrNull(entry.encryptedKey),
    ...("signedInAs" in entry && { signedInAs: parseSignedInAs(entry.signedInAs) }),
  };
}

/**
 * Returns null unless at least one of email and name is left after cleaning.
 */
function parseSignedInAs(stored: unknown): SignedInAccount | null {
  if (!isRecord(stored)) return null;
  // Blank text trims to an empty string, which the last operator turns into null. Longer text is
  // cut to 200 characters.
  const read = (value: unknown) => (isText(value) && value.trim().slice(0, 200)) || null;
  const account = { email: read(stored.email), name: read(stored.name) };
  return account.email === null && account.name === null ? null : account;
}

/**
 * The keys are stored by agent id. An entry is dropped if the id isn't a known one or if either of
 * its two texts is missing.
 */
function sanitizeAgentKeys(stored: unknown): Readonly<Record<string, LocalAgentKeyEntry>> {
  const agents = Object.entries(isRecord(stored) ? stored : {}).flatMap(([id, entry]) => {
    if (!isLocalAgentId(id) || !isRecord(entry) || !isText(entry.encrypted) || !isText(entry.preview))
      return [];
    // Only the preview is shortened. The encrypted text must stay whole, or it could no longer be
    // decrypted.
    return [[id, { encrypted: entry.encrypted, preview: entry.preview.slice(0, 24) }]];
  });
  return Object.fromEntries(agents);
}

/**
 * Needs an id, a name that mcpServerName accepts and a known transport. Any scope other than
 * "project" is read as global, and a server without an enabled field is off.
 */
function readMcpServer(entry: StoredRecord): McpServerEntry | undefined {
  const name = mcpServerName(entry.name);
  // Taking the match from the known list gives the value its exact type without a cast.
  const transport = mcpTransports.find((known) => known === entry.transport);
  if (!isText(entry.id) || name === undefined || !transport) return undefined;
  return {
    id: entry.id,
    name,
    scope: entry.scope === "project" ? "project" : "global",
    transport,
    enabled: Boolean(entry.enabled),
    ...textFields(entry, "projectPath", "command", "url"),
    ...(Array.isArray(entry.args) && { args: texts(entry.args) }),
    secretKeys: texts(entry.secretKeys),
    encryptedSecrets: textOrNull(entry.encryptedSecrets),
    disabledTools: readDisabledTools(entry.disabledTools) ?? [],
    timeoutSec: readTimeout(entry.timeoutSec),
  };
}

/**
 * The validator also accepts a hook without an id, as one that is being created has none. A stored
 * hook must have one, since it is changed and removed by it.
 */
function readHook(entry: StoredRecord): HookEntry | undefined {
  const checked = validateHook(entry);
  return checked.ok && checked.value.id !== undefined
    ? { ...checked.value, id: checked.value.id }
    : undefined;
}

function readSshConnection(entry: StoredRecord): SshConnection | undefined {
  const { id, name, host, port } = entry;
  // The validator returns null when it finds nothing wrong, and a message otherwise.
  if (!isText(id) || validateSshConnection(entry) !== null) return undefined;
  // The record's values are typed as unknown, so String gives the checked ones their type. The
  // port is kept only if it is a number.
  return {
    id,
    name: String(name),
    host: String(host),
    ...textFields(entry, "user", "identityFile"),
    ...(typeof port === "number" && { port }),
  };
}

/**
 * The schedule itself goes through the same validation as a person's input. The state of its runs
 * is then added from the raw entry, field by field.
 */
function readSchedule(entry: StoredRecord): ScheduleEntry | undefined {
  const checked = validateSchedule(entry);
  if (!checked.ok || checked.value.id === undefined) return undefined;
  const { nextRunAt, lastRunAt, history } = entry;
  // Entries that aren't records are dropped before the limit applies, so they don't use up any of
  // the 30 places.
  const runs = Array.isArray(history) ? history.filter(isRecord) : [];
  return {
    ...checked.value,
    id: checked.value.id,
    ...textFields(entry, "dedicatedThreadId"),
    nextRunAt: typeof nextRunAt === "number" ? nextRunAt : null,
    ...(typeof lastRunAt === "number" && { lastRunAt }),
    history: runs.slice(0, maxScheduleHistory) as unknown as readonly ScheduleRun[],
  };
}

/**
 * Both the time and the cost must be numbers. The entry is then passed on as it is, including any
 * further fields.
 */
const readAccountUsage = (entry: StoredRecord): AccountUsageEntry | undefined =>
  typeof entry.at === "number" && typeof entry.cost === "number"
    ? (entry as unknown as AccountUsageEntry)
    : undefined;
