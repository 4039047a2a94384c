/*
 * Shows one command with its keys and lets the person record new ones, cancel, or return to the
 * default. A press goes from the recorder button to onPress, and an accelerator goes on to apply,
 * which refuses keys that are taken or else saves the override. The reset button goes through the
 * same apply. The row's own state covers only the recording; the shortcuts themselves come from
 * the settings.
 */
import { useRef, useState } from "react";
import { formatAccelerator } from "../../../shared/settings/accelerators.ts";
import {
  effectiveShortcut,
  findShortcutConflict,
  type ShortcutCommand,
  setShortcutOverride,
} from "../../../shared/settings/shortcuts.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { CloseIcon, UndoIcon } from "../../base/controls/icons.tsx";
import { KeyCombo } from "../../base/controls/key-combo.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import type { RecordedPress } from "./read-key-press.ts";
import { RecorderButton } from "./recorder-button.tsx";
import { refuseTakenKeys } from "./refuse-taken-keys.ts";
import styles from "./shortcuts.module.css";

const platform = detectPlatform();

export interface ShortcutRowProps {
  readonly command: ShortcutCommand;
  readonly statusKey: string;
}

/** One command. "Change" turns into the recorder, so the focus stays on one button throughout. */
export function ShortcutRow({ command, statusKey }: ShortcutRowProps) {
  const { id, title } = command;
  const { t } = useLocale();
  const { store, save } = useSettings();
  const overrides = useSetting("shortcuts");
  const recorder = useRef<HTMLButtonElement>(null);
  // Undefined means not recording, an empty object means waiting for keys, and an object with an
  // error means still waiting after a refused press.
  const [recording, setRecording] = useState<{ readonly error?: string }>();
  // When this is empty, the row shows the text for an unbound command instead of keys.
  const shortcut = formatAccelerator(effectiveShortcut(id, overrides), platform);

  const apply = (accelerator: string) => {
    // Read from the store at the moment of the press, not from the render, so the new map is built
    // on the latest overrides and does not drop another change.
    const { shortcuts } = store.get().settings;
    const error = refuseTakenKeys(accelerator, shortcuts, id);
    // The recorder stays open with the reason, so the next press is a new try and nothing is
    // saved.
    if (error) return setRecording({ error });
    setRecording(undefined);
    void save(statusKey, { shortcuts: setShortcutOverride(shortcuts, id, accelerator) });
  };

  // A press of a modifier alone matches no branch and changes nothing: someone who wants Ctrl+K
  // presses Ctrl first, and the recorder waits for K. A cancel also comes from losing the focus,
  // so the cancel button keeps its mouse down from taking it; otherwise the recording would end,
  // and the button disappear, before the click.
  const onPress = (press: RecordedPress) => {
    if (press.kind === "accelerator") apply(press.accelerator);
    else if (press.kind === "cancel") setRecording(undefined);
    else if (press.kind === "modifier-missing")
      setRecording({ error: t("settings.shortcuts.modifierRequired") });
  };

  return (
    <li>
      <span className={styles.title}>{title}</span>
      {!recording &&
        (shortcut ? (
          <KeyCombo combination={shortcut} />
        ) : (
          <span className={styles.unbound}>{t("settings.shortcuts.unbound")}</span>
        ))}
      <span className={styles.buttons}>
        <RecorderButton
          ref={recorder}
          isSmall
          look="quiet"
          isRecording={recording !== undefined}
          aria-label={t(`settings.shortcuts.${recording ? "pressNewKeysAria" : "changeAria"}`, { title })}
          onClick={() => setRecording({})}
          onPress={onPress}
        >
          {t(`settings.shortcuts.${recording ? "pressKeys" : "change"}`)}
          {recording && <small>{t("settings.shortcuts.pressKeysHint")}</small>}
        </RecorderButton>
        {recording ? (
          <IconButton
            isSmall
            label={t("settings.shortcuts.cancel")}
            onMouseDown={(event) => event.preventDefault()}
            onClick={() => setRecording(undefined)}
          >
            <CloseIcon size={13} />
          </IconButton>
        ) : (
          Object.hasOwn(overrides, id) && (
            <ResetButton
              command={command}
              onReset={() => {
                // The reset button is drawn only while the command has an override and no
                // recording is on, so it can disappear through apply. The focus moves first, and
                // if the keys are refused it is already on the recorder.
                recorder.current?.focus();
                apply(command.defaultShortcut);
              }}
            />
          )
        )}
      </span>
      {recording?.error && (
        <p role="alert" className={styles.error}>
          {recording.error}
        </p>
      )}
    </li>
  );
}

function ResetButton({ command, onReset }: { readonly command: ShortcutCommand; onReset(): void }) {
  const { t } = useLocale();
  const { id, title, defaultShortcut } = command;
  // Another command may have taken the default keys in the meantime. The button is then disabled,
  // and its hint names the holder.
  const holder = findShortcutConflict(id, defaultShortcut, useSetting("shortcuts"), platform);
  const shortcut = formatAccelerator(defaultShortcut, platform);
  return (
    <IconButton
      isSmall
      label={t("settings.shortcuts.resetOneAria", { title })}
      hint={
        holder
          ? t("settings.shortcuts.defaultInUse", { shortcut, title: holder.title })
          : t("settings.shortcuts.resetOne")
      }
      disabled={holder !== null}
      onClick={onReset}
    >
      <UndoIcon size={13} />
    </IconButton>
  );
}
