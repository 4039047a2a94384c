import type { Secrets } from "../../../desktop/desktop.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import { describeDiskError } from "../describe-disk-error.ts";
import type { Problems } from "../problems.ts";
import { type ConnectionStore, createConnectionStore } from "./connection.ts";
import { createDataFolders, type DataFolders } from "./data-folders.ts";
import { createHookStore, type HookStore } from "./hooks.ts";
import { createKeptSecrets } from "./kept-secrets.ts";
import { createLocalAgentKeyStore, type LocalAgentKeyStore } from "./local-agent-keys.ts";
import { createMcpServerStore, type McpServerStore } from "./mcp-servers.ts";
import { createPreferenceStore, type PreferenceStore } from "./preferences.ts";
import { createProjectStore, type ProjectStore } from "./projects.ts";
import { readPublicSettings } from "./public-settings.ts";
import { createScheduleStore, type ScheduleStore } from "./schedules.ts";
import { openSettingsDocument } from "./settings-document.ts";
import { createSshConnectionStore, type SshConnectionStore } from "./ssh-connections.ts";
import { openThreadFiles, type ThreadFiles } from "./thread-files.ts";
import { createUsageLogStore, type UsageLogStore } from "./usage-log.ts";

/**
 * The single owner of the settings, the threads' files, the secrets and the data folder. Reads are
 * synchronous. A change takes effect at once; its promise resolves when it is on disk, and rejects if it
 * can't be written.
 *
 * A service that needs one topic takes that topic's interface, not the whole store.
 */
export interface SettingsStore
  extends DataFolders,
    ThreadFiles,
    PreferenceStore,
    ConnectionStore,
    ProjectStore,
    SshConnectionStore,
    McpServerStore,
    HookStore,
    ScheduleStore,
    LocalAgentKeyStore,
    UsageLogStore {
  /** For windows: never with a secret. */
  publicSettings(): Promise<PublicSettings>;
  /** Resolves when everything up to now is on the disk. */
  save(): Promise<void>;
}

export interface SettingsOptions {
  /** The application's data folder. Only one process may have it open. */
  readonly userData: string;
  readonly secrets: Secrets;
  readonly appVersion: string;
  readonly isPackaged: boolean;
  /** Where people without settings connect to. */
  readonly defaultGatewayUrl: string;
  readonly platform: Platform;
  /** Receives reports of files that can't be read or written. */
  readonly problems: Problems;
}

export async function openSettings(options: SettingsOptions): Promise<SettingsStore> {
  const { userData, secrets, appVersion, platform, defaultGatewayUrl, problems } = options;
  const folders = createDataFolders(userData);
  const threads = await openThreadFiles(await folders.threadsFolder(), (path) =>
    problems.report({ kind: "unreadable-task", path }),
  );
  const document = await openSettingsDocument(userData, defaultGatewayUrl, {
    onUnreadable: (path) => problems.report({ kind: "unreadable-settings", path }),
    onWritten: reportWrites(problems),
  });
  const kept = createKeptSecrets(secrets);
  const topics = {
    ...createPreferenceStore(document, appVersion, platform),
    ...createConnectionStore(document, kept),
    ...createMcpServerStore(document, kept),
  };
  return {
    ...folders,
    ...threads,
    ...topics,
    ...createProjectStore(document),
    ...createSshConnectionStore(document),
    ...createHookStore(document),
    ...createScheduleStore(document),
    ...createLocalAgentKeyStore(document, kept),
    ...createUsageLogStore(document),
    publicSettings: () => readPublicSettings(document, topics, options),
    save: document.save,
  };
}

/**
 * Failed writes are one problem until a write succeeds, so that it doesn't come back to a window which has
 * dismissed it.
 */
function reportWrites(problems: Problems): (error?: unknown) => void {
  const kind = "unsaved-settings";
  let at: number | undefined;
  return (error) => {
    if (error === undefined) {
      at = undefined;
      problems.replace(kind);
      return;
    }
    at ??= Date.now();
    problems.replace(kind, { kind, at, error: describeDiskError(error) });
  };
}
