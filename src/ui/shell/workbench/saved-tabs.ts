/*
 * Saves the open tabs as JSON and rebuilds them later, checking the stored text as unknown input.
 * `loadSavedTabs` tests the shape of each entry, and `readContent` lets through only targets found
 * in `KnownTargets`, so the caller must know the tasks and folders before loading.
 * `mayRestoreTabs` decides separately whether restoring should be tried.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { type Problem, problemKey } from "../../../shared/system/problems.ts";
import { readStored, writeStored } from "../../base/state/stored-text.ts";
import { isEditorTab, pinnedFirst, type TabContent, type WorkbenchTab } from "./tabs.ts";

const storageKey = "orvane.tabs.v2";

/** What saved tabs may point to. */
export interface KnownTargets {
  readonly threadIds: ReadonlySet<string>;
  readonly raceGroups: ReadonlySet<string>;
  readonly roots: ReadonlySet<string>;
}

const heededHangKey = "orvane.heededHang";

/** Tabs that may have made the window hang are not restored, once for each hang. */
export function mayRestoreTabs(problems: readonly Problem[] = []): boolean {
  const hang = problems.find(({ kind }) => kind === "window-hung");
  if (!hang || readStored(heededHangKey) === problemKey(hang)) return true;
  // Stored along with the refusal, so that the next call with the same hang returns true.
  writeStored(heededHangKey, problemKey(hang));
  return false;
}

export interface SavedTabs {
  readonly tabs: readonly WorkbenchTab[];
  readonly active: string | null;
}

export function saveTabs(tabs: readonly WorkbenchTab[], activeKey: string): void {
  const saved = {
    tabs: tabs.map((tab) => {
      // An editor tab keeps only the fields needed to restore it. Other tabs keep everything but
      // `pinned`, which is saved as a list of keys.
      if (isEditorTab(tab)) return { key: tab.key, root: tab.root, path: tab.path, kind: tab.kind };
      const { pinned, ...rest } = tab;
      return rest;
    }),
    pinned: tabs.filter(({ pinned }) => pinned).map(({ key }) => key),
    active: activeKey,
  };
  writeStored(storageKey, JSON.stringify(saved));
}

/** Tabs whose task, comparison or folder is gone are left out, one by one. */
export function loadSavedTabs(known: KnownTargets): SavedTabs {
  const nothing = { tabs: [], active: null };
  let saved: unknown;
  try {
    // With nothing stored this parses to null, which isn't a record and so ends in `nothing`.
    saved = JSON.parse(readStored(storageKey) ?? "null");
  } catch {
    return nothing;
  }
  if (!isRecord(saved)) return nothing;
  const pinned = new Set<unknown>(Array.isArray(saved.pinned) ? saved.pinned : []);
  const entries: readonly unknown[] = Array.isArray(saved.tabs) ? saved.tabs : [];
  const tabs = entries.flatMap((entry): WorkbenchTab[] => {
    if (!isRecord(entry) || typeof entry.key !== "string") return [];
    const content = readContent(entry, known);
    return content ? [{ key: entry.key, ...content, ...(pinned.has(entry.key) && { pinned: true }) }] : [];
  });
  // `active` is checked only for being a string and may name a tab that was left out above.
  return { tabs: pinnedFirst(tabs), active: typeof saved.active === "string" ? saved.active : null };
}

function readContent(entry: Record<string, unknown>, known: KnownTargets): TabContent | undefined {
  const { kind, threadId, group, root, path } = entry;
  if (kind === "home") return { kind };
  if (kind === "thread" && typeof threadId === "string" && known.threadIds.has(threadId)) {
    return { kind, threadId };
  }
  if (kind === "race" && typeof group === "string" && known.raceGroups.has(group)) return { kind, group };
  if (kind !== "file" && kind !== "diff") return undefined;
  // Only the folder is looked up; whether the file still exists isn't checked here.
  if (typeof root !== "string" || !known.roots.has(root) || typeof path !== "string") return undefined;
  return { kind, root, path };
}
