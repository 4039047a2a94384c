import {
  cpSync,
  lstatSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from "node:fs";
import { basename, dirname, join, relative } from "node:path";
import { errorCode, errorMessage } from "../../shared/errors.ts";
import { isRecord } from "../../shared/is-record.ts";
import { writeFileAtomicSync } from "../../shared/node/write-file.ts";

/** Earlier names of the application; the first one that has data counts. */
const legacyNames = ["Orvane", "OrvaneAI"];
const marker = ".migrated-from-legacy";

/** The browser's caches and lock files. */
const skippedNames: ReadonlySet<string> = new Set([
  "Cache",
  "Code Cache",
  "GPUCache",
  "GPUPersistentCache",
  "DawnGraphiteCache",
  "DawnWebGPUCache",
  "GraphiteDawnCache",
  "ShaderCache",
  "Crashpad",
  "SingletonLock",
  "SingletonSocket",
  "SingletonCookie",
  "DevToolsActivePort",
]);

export interface MigrationResult {
  /** The folder of the earlier application, if there is one and it is needed. */
  readonly from?: string;
  readonly copied: boolean;
  /** Why the copy failed. The start goes on without the old data, and the next one tries again. */
  readonly error?: string;
}

/**
 * Copies the data of the application's earlier names. Only the process that holds the folder's lock may call
 * it, before anything is written there. The old folder is left unchanged. It is synchronous: nothing can
 * start without the data, and asynchronous copying is several times slower.
 */
export function migrateLegacyDataFolder(applicationData: string, userData: string): MigrationResult {
  if (hasUserData(userData)) return { copied: false };
  const from = findLegacyFolder(applicationData, userData);
  if (from === undefined) return { copied: false };

  const temporaryPrefix = `.${basename(userData)}-migrating-`;
  const copy = join(applicationData, `${temporaryPrefix}${process.pid}`);
  try {
    removeOldCopies(applicationData, temporaryPrefix);
    cpSync(from, copy, {
      recursive: true,
      verbatimSymlinks: true,
      preserveTimestamps: true,
      filter: (path) => !isSkippedLegacyEntry(from, path) && canBeCopied(path),
    });
    clearMigratedSecrets(join(copy, "settings.json"));
    writeFileSync(join(copy, marker), `${from}\n`, { mode: 0o600 });
    // Copying can take minutes, in which the person may have put data there by hand.
    if (hasUserData(userData)) {
      rmSync(copy, { recursive: true });
      return { copied: false };
    }
    if (isThere(userData)) renameSync(userData, `${userData}.before-migration-${Date.now()}`);
    renameSync(copy, userData);
    return { from, copied: true };
  } catch (error) {
    try {
      rmSync(copy, { recursive: true, force: true });
    } catch {
      // The next migration removes it.
    }
    return { from, copied: false, error: errorMessage(error) };
  }
}

/** Whether the folder is in use already. Empty folders that a start has made don't count. */
export function hasUserData(folder: string): boolean {
  if (isThere(join(folder, marker)) || isThere(join(folder, "settings.json"))) return true;
  return namesIn(join(folder, "threads")).length > 0;
}

function findLegacyFolder(applicationData: string, userData: string): string | undefined {
  for (const name of legacyNames) {
    const folder = join(applicationData, name);
    const isFolder = statSync(folder, { throwIfNoEntry: false })?.isDirectory();
    if (folder !== userData && isFolder) return folder;
  }
  return undefined;
}

/** At the top of the folder and of each of its partitions; elsewhere the same name may be a person's own. */
export function isSkippedLegacyEntry(legacyFolder: string, path: string): boolean {
  const parent = dirname(relative(legacyFolder, path));
  const isBrowserFolder = parent === "." || /^Partitions[\\/][^\\/]+$/.test(parent);
  return isBrowserFolder && skippedNames.has(basename(path));
}

/** A socket that an earlier process left behind would otherwise end the whole copy. */
function canBeCopied(path: string): boolean {
  const entry = lstatSync(path);
  return entry.isFile() || entry.isDirectory() || entry.isSymbolicLink();
}

/** The copied secrets were sealed for the earlier application and can't be opened by this one. */
function clearMigratedSecrets(settingsFile: string): void {
  let settings: unknown;
  try {
    settings = JSON.parse(readFileSync(settingsFile, "utf8"));
  } catch (error) {
    if (error instanceof SyntaxError || errorCode(error) === "ENOENT") return;
    throw error;
  }
  if (!isRecord(settings)) return;
  const cleared = { ...settings, encryptedKey: null };
  for (const key of ["profiles", "mcpServers"]) {
    const entries = settings[key];
    if (Array.isArray(entries)) Object.assign(cleared, { [key]: entries.map(withoutSecrets) });
  }
  writeFileAtomicSync(settingsFile, JSON.stringify(cleared, null, 2));
}

const withoutSecrets = (entry: unknown): unknown =>
  isRecord(entry)
    ? {
        ...entry,
        ...("encryptedKey" in entry && { encryptedKey: null }),
        ...("encryptedSecrets" in entry && { encryptedSecrets: null }),
      }
    : entry;

/** Removes the leftovers of a migration that was killed. */
function removeOldCopies(applicationData: string, prefix: string): void {
  const names = namesIn(applicationData).filter((name) => name.startsWith(prefix));
  for (const name of names) rmSync(join(applicationData, name), { recursive: true });
}

const isThere = (path: string): boolean => lstatSync(path, { throwIfNoEntry: false }) !== undefined;

function namesIn(folder: string): readonly string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}
