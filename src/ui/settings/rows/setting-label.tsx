/*
 * Draws the text side of a settings row, with its reset button, save status and lock badge. The
 * parts read the shared edits by the preference's key, so a control that saves under that key
 * needs no props to make its status appear here. The lock rule behind the badge and the reset
 * button is also offered as a hook and as a fieldset, so that controls can follow the same rule.
 */
import type { ReactNode } from "react";
import type { PreferenceKey } from "../../../shared/settings/preferences.ts";
import { CheckIcon, ShieldIcon, UndoIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useCurrentKeys } from "../../base/state/use-with-shortcut.ts";
import { keepFocusNearby } from "../keep-focus-nearby.ts";
import { effectiveDefault, isAtDefault, isPrefLocked } from "../managed-preferences.ts";
import { useEdits, useSettings } from "../settings-context.ts";
import styles from "./rows.module.css";

export interface SettingLabelProps {
  /** Its status shows beside the title, and its lock below. */
  readonly setting: PreferenceKey;
  readonly title: string;
  readonly description?: string | undefined;
  /** The preferences that are reset together, when there is more than this one. */
  readonly resetKeys?: readonly PreferenceKey[];
  readonly children?: ReactNode;
}

/** A row's title and description, its save status, and its reset button. */
export function SettingLabel({
  setting,
  title,
  description,
  resetKeys = [setting],
  children,
}: SettingLabelProps) {
  // Hooks may not be called conditionally, so a missing description is passed as empty text and
  // its paragraph is left out below.
  const descriptionWithKeys = useCurrentKeys(description ?? "");
  return (
    <div className={styles.label}>
      <div className={styles.titleLine}>
        <span className={styles.title}>{title}</span>
        <ResetButton setting={setting} resetKeys={resetKeys} />
        <SaveStatusText statusKey={setting} />
      </div>
      {description && <p className={styles.description}>{descriptionWithKeys}</p>}
      {children}
      <ManagedBadge setting={setting} />
    </div>
  );
}

function ResetButton({ setting, resetKeys }: Required<Pick<SettingLabelProps, "setting" | "resetKeys">>) {
  const { t } = useLocale();
  const { save } = useSettings();
  // Offered when at least one key is off its default and none is locked. With two keys, one
  // changed and the other locked, there is no button, because the reset covers all keys or
  // nothing.
  const isOffered = useEdits(
    ({ settings }) =>
      !resetKeys.every((key) => isAtDefault(settings, key)) &&
      !resetKeys.some((key) => isPrefLocked(settings, key)),
  );
  if (!isOffered) return null;
  const label = t("settings.controls.resetDefault");
  // The defaults are worked out from the settings that save hands to the callback, not from those
  // of the last render. All keys go into one save under the row's own key, so the title shows a
  // single outcome.
  const reset = () =>
    save(setting, (settings) =>
      Object.fromEntries(resetKeys.map((key) => [key, effectiveDefault(settings, key)])),
    );
  // A reset makes this button disappear, and its focus with it, which is why the click goes
  // through keepFocusNearby.
  return (
    <button
      type="button"
      className={styles.reset}
      title={label}
      aria-label={label}
      onClick={() => keepFocusNearby(() => void reset())}
    >
      <UndoIcon size={13} />
      <span>{label}</span>
    </button>
  );
}

/**
 * The element is there even without a status, because screen readers announce changes reliably
 * only in a live region that already exists.
 */
export function SaveStatusText({ statusKey }: { readonly statusKey: string }) {
  const { t } = useLocale();
  const status = useEdits(({ statuses }) => statuses[statusKey]);
  return (
    <span role="status" className={styles.status}>
      {status === "saving" && (
        <>
          <Spinner size={11} />
          {t("settings.controls.saving")}
        </>
      )}
      {status === "saved" && (
        <>
          <CheckIcon size={13} />
          {t("settings.controls.saved")}
        </>
      )}
      {status === "error" && <span className={styles.failed}>{t("settings.controls.saveFailed")}</span>}
    </span>
  );
}

/** Says who has locked the preference, if anybody has. */
function ManagedBadge({ setting }: { readonly setting: PreferenceKey }) {
  const { t } = useLocale();
  // Undefined while the preference is not locked, which leaves out the badge.
  const source = useEdits(({ settings }) =>
    isPrefLocked(settings, setting)
      ? (settings.managed.locked as Record<string, string>)[setting]
      : undefined,
  );
  if (!source) return null;
  // Any source other than "device" is shown as the admin, so a new kind of source would need its
  // own case here and in the hint.
  const by = source === "device" ? "Device" : "Admin";
  const hint = t(source === "device" ? "settings.managed.deviceTitle" : "settings.managed.adminTitle");
  return (
    <span className={styles.managed} title={hint}>
      <ShieldIcon size={12} />
      {t(`settings.managed.by${by}`)}
      <span className="spoken">{hint}</span>
    </span>
  );
}

/** Wraps the controls of a custom row, and disables them while the preference is locked. */
export function ManagedFieldset({
  setting,
  children,
}: {
  readonly setting: PreferenceKey;
  readonly children: ReactNode;
}) {
  // A disabled fieldset disables the native form controls inside it, so the children need not know
  // about the lock.
  const isLocked = useIsLocked(setting);
  return (
    <fieldset disabled={isLocked} className={styles.fieldset}>
      {children}
    </fieldset>
  );
}

export const useIsLocked = (setting: PreferenceKey): boolean =>
  useEdits(({ settings }) => isPrefLocked(settings, setting));
