/*
 * Draws the accent palette as a group of radio buttons and saves a choice at once. There is no
 * local state: the mark follows the `accent` setting.
 */
import { CheckIcon } from "../../base/controls/icons.tsx";
import { accentPalette } from "../../base/state/appearance.ts";
import { useSetting, useSettings } from "../settings-context.ts";
import styles from "./accent-swatches.module.css";

/** One round button for each accent. */
export function AccentSwatches({ label }: { readonly label: string }) {
  const { save } = useSettings();
  // Compared with the keys of the palette. A value that is not among them leaves each radio button
  // unchecked. `Object.entries` types those keys as plain strings, hence the cast when saving.
  const chosen = useSetting("accent");
  return (
    <div role="radiogroup" aria-label={label} className={styles.swatches}>
      {Object.entries(accentPalette).map(([accent, { label: name, swatch }]) => (
        <label key={accent} title={name} style={{ background: swatch }}>
          <input
            type="radio"
            name="accent"
            aria-label={name}
            checked={accent === chosen}
            onChange={() => void save("accent", { accent: accent as keyof typeof accentPalette })}
          />
          {accent === chosen && <CheckIcon size={14} />}
        </label>
      ))}
    </div>
  );
}
