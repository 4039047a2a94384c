/*
 * Turns a preference key and its texts into a page entry with a finished row. Each builder hands a
 * drawing function to one shared helper, which resolves the texts and puts the resulting element
 * into the entry. The builders call no hooks themselves; the row components read the value and the
 * lock when React renders them. Switches and selects save under the preference's own key, the one
 * whose status the row's label shows.
 */
import type { ComponentType, ReactNode } from "react";
import type { PreferenceKey, Preferences } from "../../../shared/settings/preferences.ts";
import type { DropdownOption } from "../../base/controls/dropdown.tsx";
import { Switch } from "../../base/controls/switch.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import { entryTexts, type RowTexts, type SettingsEntry } from "../settings-page.ts";
import { NumberField, type NumberFieldProps } from "./number-field.tsx";
import { RowDropdown } from "./row-dropdown.tsx";
import styles from "./rows.module.css";
import { ManagedFieldset, SettingLabel, useIsLocked } from "./setting-label.tsx";
import { TextAreaField, type TextAreaFieldProps } from "./text-area-field.tsx";

/* These helpers each build a page's whole entry for one preference. */

interface RowProps<Key extends PreferenceKey = PreferenceKey> {
  /**
   * Carries the exact key, so that the on and off values of a switch are checked against that
   * preference's type.
   */
  readonly setting: Key;
  readonly title: string;
  readonly description?: string;
}

interface SwitchOptions<Key extends PreferenceKey> {
  /** Fine print below the description. */
  readonly note?: string;
  /** For a preference with two values that are not booleans. */
  readonly valueAs?: { readonly on: Preferences[Key]; readonly off: Preferences[Key] };
  /**
   * Adds to the lock and cannot lift it: either one disables the switch.
   */
  readonly isDisabled?: boolean;
  /** Stored with every change of the switch. */
  readonly alsoSaves?: Partial<Preferences>;
}

export const switchSetting = <Key extends PreferenceKey>(
  setting: Key,
  texts: RowTexts,
  options: SwitchOptions<Key> = {},
): SettingsEntry => entry(setting, texts, (row) => <SwitchRow {...row} {...options} />);

function SwitchRow<Key extends PreferenceKey>({
  note,
  valueAs,
  isDisabled,
  alsoSaves,
  ...row
}: RowProps<Key> & SwitchOptions<Key>) {
  const { save } = useSettings();
  const isLocked = useIsLocked(row.setting);
  // A strict comparison: with valueAs, anything but the on value shows as off, and without it only
  // true shows as on.
  const isOn = useSetting(row.setting) === (valueAs ? valueAs.on : true);
  // In the saved object the switch's own key comes after alsoSaves, so its value wins if both name
  // the same preference. With { on: "a", off: "b" }, switching off saves "b".
  return (
    <SettingRow
      {...row}
      note={note}
      control={
        <Switch
          label={row.title}
          checked={isOn}
          disabled={isDisabled || isLocked}
          onChange={(next) =>
            void save(row.setting, {
              ...alsoSaves,
              [row.setting]: valueAs ? valueAs[next ? "on" : "off"] : next,
            })
          }
        />
      }
    />
  );
}

interface SelectOptions {
  readonly options: readonly DropdownOption[];
  readonly icon?: ReactNode;
  readonly isSearchable?: boolean;
  /** The option with the empty value stands for null. */
  readonly isNullable?: boolean;
  /**
   * Options carry strings, so this converts the chosen one before saving: "30" is stored as 30.
   */
  readonly isNumber?: boolean;
}

export const selectSetting = (
  setting: PreferenceKey,
  texts: RowTexts,
  options: SelectOptions,
): SettingsEntry => entry(setting, texts, (row) => <SelectRow {...row} {...options} />);

function SelectRow({
  options,
  icon,
  isSearchable = false,
  isNullable,
  isNumber,
  ...row
}: RowProps & SelectOptions) {
  const { save } = useSettings();
  const isLocked = useIsLocked(row.setting);
  // Null becomes the empty string, which selects the option that stands for null.
  const value = String(useSetting(row.setting) ?? "");
  const choose = (chosen: string) => {
    // The null case must come first, since Number("") is 0 and would be saved as a real value.
    const converted = isNullable && chosen === "" ? null : isNumber ? Number(chosen) : chosen;
    // Compares the strings from before the conversion, so choosing the current option again saves
    // nothing.
    if (chosen !== value) void save(row.setting, { [row.setting]: converted });
  };
  // While locked, the dropdown itself is not disabled, only the options other than the current
  // one.
  return (
    <SettingRow
      {...row}
      control={
        <RowDropdown
          label={row.title}
          icon={icon}
          searchable={isSearchable}
          value={value}
          options={options.map((option) => ({
            ...option,
            disabled: option.disabled || (isLocked && option.value !== value),
          }))}
          onChange={choose}
        />
      }
    />
  );
}

/**
 * The builder supplies the key and the label itself, so the field's accessible name matches the
 * visible title.
 */
type NumberOptions = Omit<NumberFieldProps, "setting" | "label">;

export const numberSetting = (
  setting: PreferenceKey,
  texts: RowTexts,
  options: NumberOptions = {},
): SettingsEntry =>
  entry(setting, texts, (row) => (
    <SettingRow {...row} control={<NumberField setting={setting} label={row.title} {...options} />} />
  ));

type TextAreaOptions = Omit<TextAreaFieldProps, "setting" | "label">;

/**
 * Does not use SettingRow: the field follows the label in a block of its own instead of taking the
 * control's place in a row.
 */
export const textareaSetting = (
  setting: PreferenceKey,
  texts: RowTexts,
  options: TextAreaOptions = {},
): SettingsEntry =>
  entry(setting, texts, (row) => (
    <div className={styles.tall}>
      <SettingLabel {...row} />
      <TextAreaField setting={setting} label={row.title} {...options} />
    </div>
  ));

function entry<Key extends PreferenceKey>(
  setting: Key,
  texts: RowTexts,
  draw: (row: RowProps<Key>) => ReactNode,
): SettingsEntry {
  // The keywords go only into the entry; the drawn row never receives them.
  const { title, description, keywords } = entryTexts(texts);
  const node = draw({ setting, title, description });
  // The preference key doubles as the entry's id.
  return { id: setting, title, description, keywords, isSelfTitled: true, node };
}

/** For a preference with a control of its own kind, which gets the row's title as its name. */
export const preferenceEntry = (
  setting: PreferenceKey,
  texts: RowTexts,
  Control: ComponentType<{ readonly label: string }>,
): SettingsEntry =>
  entry(setting, texts, (row) => (
    <SettingRow
      {...row}
      control={
        <ManagedFieldset setting={setting}>
          <Control label={row.title} />
        </ManagedFieldset>
      }
    />
  ));

/** A preference's title and description, and the control that changes it. */
function SettingRow({
  note,
  control,
  ...label
}: RowProps & { readonly note?: string | undefined; readonly control: ReactNode }) {
  // The note is passed as a child of the label, which places it after the description and before
  // the lock badge.
  return (
    <div className={styles.row}>
      <SettingLabel {...label}>{note && <p className={styles.note}>{note}</p>}</SettingLabel>
      {control}
    </div>
  );
}
