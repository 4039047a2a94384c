import { useEdits, useSetting, useSettings } from "../settings-context.ts";

/** The switches of a list whose preference holds the keys of the items that are off. */
export function useDisabledKeys(preference: "disabledSkills" | "disabledRules") {
  const { save } = useSettings();
  const keys = useSetting(preference);
  return {
    isDisabled: (key: string) => keys.includes(key),
    setEnabled: (key: string, isEnabled: boolean) =>
      void save(preference, (settings) => {
        const others = settings[preference].filter((other) => other !== key);
        return { [preference]: isEnabled ? others : [...others, key] };
      }),
  };
}

type ListPreference =
  "disabledSkills" | "disabledRules" | "readClaudeSkills" | "readCursorRules" | "projects";

/**
 * Changes with these settings, and again when their save completes: a list that depends on them is stale
 * then.
 */
export const useSettingsStamp = (...keys: readonly ListPreference[]): string =>
  useEdits(({ settings, statuses }) =>
    JSON.stringify(keys.map((key) => [settings[key], statuses[key] === "saving"])),
  );
