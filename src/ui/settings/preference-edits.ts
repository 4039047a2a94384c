import type { PreferenceKey, Preferences } from "../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { createStore, type Store } from "../base/state/store.ts";

type SaveStatus = "saving" | "saved" | "error";
export type PreferencePatch = Partial<Preferences>;

export interface EditsState {
  /** As the main process last told them, with the changes that it has not answered yet. */
  readonly settings: PublicSettings;
  /** How the last change of a row went; by the row's preference, as a rule. */
  readonly statuses: Readonly<Record<string, SaveStatus | undefined>>;
  /** What stands in fields and is not saved. It outlives the field, which may go while the person searches. */
  readonly drafts: { readonly [Key in PreferenceKey]?: Draft | undefined };
}

interface Draft {
  readonly text: string;
  /** Why it can't be saved; empty until that was tried. */
  readonly error: string;
}

export interface PreferenceEdits {
  readonly store: Store<EditsState>;
  /**
   * Resolves when the status says how it went. A change that builds on what holds already, such as one more
   * entry of a list, is a function: it gets the settings of the moment, so that two quick clicks both count.
   */
  save(
    statusKey: string,
    change: PreferencePatch | ((settings: PublicSettings) => PreferencePatch),
  ): Promise<void>;
  setDraft(key: PreferenceKey, draft: Draft | undefined): void;
  /** Takes over settings that the main process has told. */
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
  /** The changes without an answer, the oldest first. */
  const underWay = new Set<Save>();
  let known = initial;

  const show = () =>
    store.set((before) => {
      const patches = [...underWay].map(({ patch }) => patch);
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
      // What this one changes again is no longer what earlier ones are measured by.
      for (const earlier of underWay) earlier.patch = omitKeys(earlier.patch, patch);
      const save: Save = { statusKey, patch };
      underWay.add(save);
      setStatus(statusKey, "saving");
      show();

      const answer = await options.setPreferences(patch).catch(() => undefined);
      underWay.delete(save);
      if (answer) {
        known = answer;
        options.onSaved(answer);
      }
      show();
      const isLast = ![...underWay].some((other) => other.statusKey === statusKey);
      if (isLast) setStatus(statusKey, answer && isTaken(save.patch, answer) ? "saved" : "error");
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

/** The organisation may hold a value, and the person may decline what has to be confirmed. */
const isTaken = (patch: PreferencePatch, settings: PublicSettings): boolean =>
  Object.entries(patch).every(([key, value]) => isSame(settings[key as PreferenceKey], value));

/** A field shows what holds again as soon as that has changed. */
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
