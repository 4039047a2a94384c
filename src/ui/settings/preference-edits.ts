import type { PreferenceKey, Preferences } from "../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { createStore, type Store } from "../base/state/store.ts";

type SaveStatus = "saving" | "saved" | "error";
export type PreferencePatch = Partial<Preferences>;

export interface EditsState {
  /** The last settings from the main process, with the pending changes applied optimistically. */
  readonly settings: PublicSettings;
  /** The outcome of each row's last change, usually keyed by the row's preference. */
  readonly statuses: Readonly<Record<string, SaveStatus | undefined>>;
  /** Unsaved field contents. They outlive the field, which may unmount during a search. */
  readonly drafts: { readonly [Key in PreferenceKey]?: Draft | undefined };
}

interface Draft {
  readonly text: string;
  /** Why it can't be saved; empty until a save was attempted. */
  readonly error: string;
}

export interface PreferenceEdits {
  readonly store: Store<EditsState>;
  /**
   * Resolves once the status holds the outcome. A change that depends on the current value, such as adding to
   * a list, is passed as a function of the current settings, so that two quick clicks both count.
   */
  save(
    statusKey: string,
    change: PreferencePatch | ((settings: PublicSettings) => PreferencePatch),
  ): Promise<void>;
  setDraft(key: PreferenceKey, draft: Draft | undefined): void;
  /** Applies settings received from the main process. */
  take(settings: PublicSettings): void;
  dispose(): void;
}

export interface EditsOptions {
  setPreferences(patch: PreferencePatch): Promise<PublicSettings>;
  onSaved(settings: PublicSettings): void;
}

const statusMs = { saved: 1600, error: 4000 };

/** The preferences as the settings dialog shows and changes them. */
export function createPreferenceEdits(initial: PublicSettings, options: EditsOptions): PreferenceEdits {
  const store = createStore<EditsState>({ settings: initial, statuses: {}, drafts: {} });
  const timers = new Map<string, ReturnType<typeof setTimeout>>();
  /** Pending saves, oldest first. */
  const pendingSaves = new Set<Save>();
  let known = initial;

  const show = () =>
    store.set((before) => {
      const patches = [...pendingSaves].map(({ patch }) => patch);
      const settings = patches.length > 0 ? Object.assign({}, known, ...patches) : known;
      return { settings, drafts: withoutOutdated(before.drafts, before.settings, settings) };
    });

  const setStatus = (key: string, status: SaveStatus | undefined) => {
    clearTimeout(timers.get(key));
    store.set(({ statuses }) => ({ statuses: { ...statuses, [key]: status } }));
    if (status === "saved" || status === "error") {
      timers.set(
        key,
        setTimeout(() => setStatus(key, undefined), statusMs[status]),
      );
    }
  };

  return {
    store,

    async save(statusKey, change) {
      const patch = typeof change === "function" ? change(store.get().settings) : change;
      // Earlier saves are no longer checked against the keys that this one changes.
      for (const earlier of pendingSaves) earlier.patch = omitKeys(earlier.patch, patch);
      const save: Save = { statusKey, patch };
      pendingSaves.add(save);
      setStatus(statusKey, "saving");
      show();

      const answer = await options.setPreferences(patch).catch(() => undefined);
      pendingSaves.delete(save);
      if (answer) {
        known = answer;
        options.onSaved(answer);
      }
      show();
      const isLast = ![...pendingSaves].some((other) => other.statusKey === statusKey);
      if (isLast) setStatus(statusKey, answer && wasApplied(save.patch, answer) ? "saved" : "error");
    },

    setDraft: (key, draft) => store.set(({ drafts }) => ({ drafts: { ...drafts, [key]: draft } })),

    take(settings) {
      known = settings;
      show();
    },

    dispose() {
      for (const timer of timers.values()) clearTimeout(timer);
    },
  };
}

interface Save {
  readonly statusKey: string;
  patch: PreferencePatch;
}

const omitKeys = (patch: PreferencePatch, changed: PreferencePatch): PreferencePatch =>
  Object.fromEntries(Object.entries(patch).filter(([key]) => !(key in changed)));

/** The organisation may lock a value, and the person may decline a confirmation. */
const wasApplied = (patch: PreferencePatch, settings: PublicSettings): boolean =>
  Object.entries(patch).every(([key, value]) => isSame(settings[key as PreferenceKey], value));

/** A draft is dropped as soon as its stored value changes. */
function withoutOutdated(
  drafts: EditsState["drafts"],
  before: PublicSettings,
  now: PublicSettings,
): EditsState["drafts"] {
  const entries = Object.entries(drafts);
  const kept = entries.filter(([key]) => isSame(before[key as PreferenceKey], now[key as PreferenceKey]));
  return kept.length === entries.length ? drafts : Object.fromEntries(kept);
}

export const isSame = (one: unknown, other: unknown): boolean =>
  JSON.stringify(one) === JSON.stringify(other);
