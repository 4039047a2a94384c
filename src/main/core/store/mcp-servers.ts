/*
 * Manages the MCP servers in the settings document, with the secrets of each server encrypted
 * together as one text. Input is unchecked: `readServer` throws a message for unusable main
 * fields, while unusable secrets and arguments are dropped. An upsert validates first, merges the
 * secret changes into the decrypted old ones, has the result encrypted, and writes the entry last.
 * Servers are handed out without the encrypted text.
 */
import { randomUUID } from "node:crypto";
import { isRecord } from "../../../shared/is-record.ts";
import { mcpServerName } from "../../../shared/settings/mcp-names.ts";
import type { McpServer, McpServerEntry, McpTransport } from "../../../shared/settings/mcp-servers.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { KeptSecrets } from "./kept-secrets.ts";
import { isToolName, mcpTransports, readDisabledTools, readTimeout } from "./mcp-fields.ts";
import { replaceEntry } from "./replace-entry.ts";
import type { SettingsDocument } from "./settings-document.ts";

export interface McpServerStore {
  mcpServers(): readonly McpServer[];
  getMcpServer(id: string): McpServer | undefined;
  /** By name. None when they can't be read. */
  mcpSecrets(id: string): Readonly<Record<string, string>>;
  /** Throws what `upsertMcpServer` would throw for its fields, and stores nothing. */
  validateMcpServer(input: Readonly<Record<string, unknown>>): void;
  /**
   * Throws a message for the person if the server is invalid. "Not persisted" means that its secrets are held
   * in memory only.
   */
  upsertMcpServer(input: unknown): Promise<{ readonly id: string; readonly persistedSecrets: boolean }>;
  /** These three return false when there is no such server. */
  removeMcpServer(id: string): Promise<boolean>;
  toggleMcpServer(id: string, enabled: boolean): Promise<boolean>;
  toggleMcpTool(id: string, toolName: string, enabled: boolean): Promise<boolean>;
}

/**
 * A script or a whole configuration can be one argument, and a key file one secret. What is longer is left out, and
 * then another command runs than the person has confirmed.
 */
const maxValueLength = 32_000;

type Secrets = ReadonlyMap<string, string>;

export function createMcpServerStore(document: SettingsDocument, kept: KeptSecrets): McpServerStore {
  // Looked up at each call, because a list remembered across an await could miss later changes.
  const entries = () => document.current.mcpServers;
  const getEntry = (id: unknown) => entries().find((entry) => entry.id === id);
  // The list is read and the new one handed to the document without an await in between, so no
  // other change is lost. Resolves to false for an unknown id.
  const change = async (id: string, fields: (entry: McpServerEntry) => Partial<McpServerEntry>) => {
    const entry = getEntry(id);
    if (entry) await document.change({ mcpServers: replaceEntry(entries(), { ...entry, ...fields(entry) }) });
    return entry !== undefined;
  };

  const nameOf = (id: string) => `secrets of MCP server ${id}`;
  /** Returns undefined if there are secrets that can't be decrypted, as with a locked keychain. */
  const readSecrets = ({ id, encryptedSecrets }: McpServerEntry): Secrets | undefined => {
    const text = kept.read(nameOf(id), encryptedSecrets);
    // Null means that nothing encrypted is stored. That includes secrets held in memory only,
    // which read as an empty map once the application has restarted.
    return text === undefined ? (encryptedSecrets === null ? new Map() : undefined) : parseSecrets(text);
  };
  // Null is returned both when there are no secrets and when they are in memory only. The caller
  // tells these apart by `secretKeys`.
  const keepSecrets = async (id: string, secrets: Secrets): Promise<string | null> => {
    if (secrets.size > 0) return kept.keep(nameOf(id), JSON.stringify(Object.fromEntries(secrets)));
    kept.forget(nameOf(id));
    return null;
  };

  return {
    mcpServers: () => entries().map(withoutSecrets),
    getMcpServer: (id) => {
      const entry = getEntry(id);
      return entry && withoutSecrets(entry);
    },
    mcpSecrets(id) {
      const entry = getEntry(id);
      return Object.fromEntries((entry && readSecrets(entry)) ?? []);
    },
    // The known entry is passed along so that a server being edited doesn't clash with its own
    // name.
    validateMcpServer: (input) => void readServer(input, document, getEntry(input.id)),
    async upsertMcpServer(input) {
      const fields = isRecord(input) ? input : {};
      const known = getEntry(fields.id);
      const settings = readServer(fields, document, known);
      // An id that isn't in the list is not adopted; the server gets a new one.
      const id = known?.id ?? randomUUID();
      // A new server starts with an empty map, whereas undefined means that the old secrets exist
      // but can't be read.
      const before = known ? readSecrets(known) : new Map<string, string>();
      const changes = readSecretChanges(fields.secrets);
      // All secrets of a server share one encrypted text, so storing the changes alone would
      // overwrite the unreadable ones.
      if (!before && changes.size > 0) throw new Error(translate("core.mcp.errors.secretsUnreadable"));
      const secrets = before && applyChanges(before, changes);
      // The names are stored beside the encrypted text, so that they can be listed without the
      // keychain. If the old secrets are unreadable, both are carried over as they are.
      const stored = secrets
        ? { secretKeys: [...secrets.keys()], encryptedSecrets: await keepSecrets(id, secrets) }
        : { secretKeys: known?.secretKeys ?? [], encryptedSecrets: known?.encryptedSecrets ?? null };
      // The list is read again here, since the keychain may have kept this call waiting while
      // other servers changed.
      await document.change({ mcpServers: replaceEntry(entries(), { id, ...settings, ...stored }) });
      // Two secrets without a keychain give two names and null, hence false. A server without
      // secrets counts as persisted.
      return { id, persistedSecrets: stored.secretKeys.length === 0 || stored.encryptedSecrets !== null };
    },
    async removeMcpServer(id) {
      // Done before the lookup, so that memory is cleared even if the entry is already gone.
      kept.forget(nameOf(id));
      if (!getEntry(id)) return false;
      await document.change({ mcpServers: entries().filter((entry) => entry.id !== id) });
      return true;
    },
    toggleMcpServer: (id, enabled) => change(id, () => ({ enabled })),
    async toggleMcpTool(id, toolName, enabled) {
      if (!isToolName(toolName)) return false;
      return change(id, ({ disabledTools }) => {
        // Taking the name out first prevents a duplicate when a tool is disabled twice.
        const others = disabledTools.filter((name) => name !== toolName);
        return { disabledTools: enabled ? others : [...others, toolName] };
      });
    },
  };
}

const withoutSecrets = ({ encryptedSecrets: _, ...server }: McpServerEntry): McpServer => server;

/**
 * Text that isn't JSON counts as unreadable, like a failed decryption. JSON that isn't a record
 * gives an empty map.
 */
function parseSecrets(text: string): Secrets | undefined {
  try {
    const values: unknown = JSON.parse(text);
    return new Map(Object.entries(isRecord(values) ? values : {}).filter(isTextEntry));
  } catch {
    return undefined;
  }
}

const isTextEntry = (entry: [string, unknown]): entry is [string, string] => typeof entry[1] === "string";

/** Null forgets a secret. */
function readSecretChanges(input: unknown): ReadonlyMap<string, string | null> {
  // Names are trimmed, so " A " and "A" are one secret and the later value wins.
  const changes = new Map<string, string | null>();
  for (const [givenName, value] of Object.entries(isRecord(input) ? input : {})) {
    const name = givenName.trim();
    if (name !== "" && isPlainText(name, 120) && (value === null || isPlainText(value, maxValueLength))) {
      changes.set(name, value);
    }
  }
  return changes;
}

function applyChanges(secrets: Secrets, changes: ReadonlyMap<string, string | null>): Secrets {
  const changed = new Map(secrets);
  for (const [name, value] of changes) {
    if (value === null) changed.delete(name);
    else changed.set(name, value);
  }
  return changed;
}

/**
 * The length is in UTF-16 units. NUL is refused because a process argument can't contain it.
 */
const isPlainText = (value: unknown, maxLength: number): value is string =>
  typeof value === "string" && value.length <= maxLength && !value.includes("\0");

/**
 * What the input decides; `upsertMcpServer` adds the id and the secret fields.
 */
type ServerSettings = Omit<McpServerEntry, "id" | "secretKeys" | "encryptedSecrets">;

function readServer(
  input: Readonly<Record<string, unknown>>,
  { current }: SettingsDocument,
  known: McpServerEntry | undefined,
): ServerSettings {
  const name = mcpServerName(input.name);
  if (name === undefined) throw new Error(translate("core.mcp.errors.invalidName"));
  const transport = mcpTransports.find((each) => each === input.transport);
  if (!transport) throw new Error(translate("core.mcp.errors.invalidTransport"));
  const scope = input.scope === "project" ? "project" : "global";
  // False for the global scope, undefined if the project isn't known, else the project. Only
  // undefined is an error.
  const project = scope === "project" && current.projects.find(({ path }) => path === input.projectPath);
  if (project === undefined) throw new Error(translate("core.main.errors.selectValidProject"));
  const projectPath = project ? project.path : undefined;
  // `known` is excluded by identity, so it must come from this same list. "Docs" and "docs" clash
  // only within the same scope and project.
  const isTaken = current.mcpServers.some(
    (other) =>
      other !== known &&
      other.scope === scope &&
      other.projectPath === projectPath &&
      other.name.toLowerCase() === name.toLowerCase(),
  );
  if (isTaken) throw new Error(translate("core.mcp.errors.duplicateName", { name }));
  // A missing `enabled` means false, but missing tools and timeout are taken from the known
  // server, or get their defaults if it is new.
  return {
    name,
    scope,
    ...(projectPath !== undefined && { projectPath }),
    transport,
    enabled: Boolean(input.enabled),
    ...readEndpoint(transport, input),
    disabledTools: readDisabledTools(input.disabledTools) ?? known?.disabledTools ?? [],
    timeoutSec: readTimeout(input.timeoutSec, known?.timeoutSec),
  };
}

function readEndpoint(
  transport: McpTransport,
  input: Readonly<Record<string, unknown>>,
): Pick<McpServerEntry, "command" | "args" | "url"> {
  if (transport === "stdio") {
    const command = typeof input.command === "string" ? input.command.trim() : "";
    if (command === "" || !isPlainText(command, 500))
      throw new Error(translate("core.mcp.errors.emptyCommand"));
    const args = Array.isArray(input.args) ? input.args : [];
    // Unusable arguments are removed before the cut, so they don't count towards the 64.
    return { command, args: args.filter((arg) => isPlainText(arg, maxValueLength)).slice(0, 64) };
  }
  const url = typeof input.url === "string" ? input.url.trim() : "";
  if (!/^https?:\/\/\S+$/i.test(url) || url.length > 1000)
    throw new Error(translate("core.mcp.errors.invalidUrl"));
  return { url };
}
