import { Emitter, type Unsubscribe } from "../../../shared/emitter.ts";
import {
  applyPolicyToPrefs,
  dropLockedPrefs,
  emptyPolicy,
  type ManagedPolicy,
  type PolicyBlock,
  type PolicyStatus,
  policyBlock,
} from "../../../shared/settings/policy.ts";
import {
  type PreferenceKey,
  type Preferences,
  pickPreferences,
  preferenceKeys,
  validatePrefs,
} from "../../../shared/settings/preferences.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import type { SettingsDocument } from "./settings-document.ts";

export interface PreferenceStore {
  /** The effective preferences: the person's own choices, limited by the organisation's policy. */
  prefs(): Preferences;
  ownPrefs(): Preferences;
  /**
   * Stores the valid preferences that the policy doesn't lock. Returns the keys whose effective value
   * changed.
   */
  setPreferences(change: unknown): Promise<readonly PreferenceKey[]>;
  managedPolicy(): ManagedPolicy;
  /** Why no new work may start, if so. */
  managedBlock(): PolicyBlock | null;
  policyStatus(): PolicyStatus;
  /** `status` reports the policy's state, and is called each time it is needed. */
  setManagedPolicy(policy: ManagedPolicy, status: () => PolicyStatus): readonly PreferenceKey[];
  /** Called with the keys whose effective value has changed, whether by the person or by the policy. */
  onPreferences(listener: (changed: readonly PreferenceKey[]) => void): Unsubscribe;
}

export function createPreferenceStore(
  document: SettingsDocument,
  appVersion: string,
  platform: Platform,
): PreferenceStore {
  let policy = emptyPolicy;
  let policyStatus = (): PolicyStatus => ({ fetchedAt: null, stale: false, device: false });
  const changes = new Emitter<[readonly PreferenceKey[]]>();

  const ownPrefs = () => pickPreferences(document.current);
  const compute = () => applyPolicyToPrefs(ownPrefs(), policy, new Set(document.current.prefsSetByUser));
  let effective = compute();

  const update = (): readonly PreferenceKey[] => {
    const before = effective;
    effective = compute();
    const changed = preferenceKeys.filter((key) => !isSame(before[key], effective[key]));
    if (changed.length > 0) changes.emit(changed);
    return changed;
  };

  return {
    prefs: () => effective,
    ownPrefs,
    async setPreferences(change) {
      const own = ownPrefs();
      const valid = validatePrefs(change, { platform, current: own.shortcuts });
      const accepted = dropLockedPrefs(valid, policy);
      const chosen = preferenceKeys.filter(
        (key) =>
          key in accepted && !(isSame(accepted[key], effective[key]) && isSame(accepted[key], own[key])),
      );
      const prefsSetByUser = [...new Set([...document.current.prefsSetByUser, ...chosen])];
      const saved = document.change({ ...accepted, prefsSetByUser });
      const changed = update();
      await saved;
      return changed;
    },
    managedPolicy: () => policy,
    managedBlock: () => policyBlock(policy, appVersion),
    policyStatus: () => policyStatus(),
    setManagedPolicy(newPolicy, status) {
      policy = newPolicy;
      policyStatus = status;
      return update();
    },
    onPreferences: changes.subscribe,
  };
}

const isSame = (one: unknown, other: unknown): boolean => JSON.stringify(one) === JSON.stringify(other);
