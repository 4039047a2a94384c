/*
 * Edits one project action: its name, its command and an optional shortcut. The row keeps no copy
 * of the action; each change goes to the parent as a complete new action, and the parent passes
 * the result back in. Its own state covers just the recording of keys, which ends when an
 * accelerator is accepted or the recording is cancelled. Keys that are taken are refused while
 * recording, and a conflict that arises afterwards is shown as a hint.
 */
import { useState } from "react";
import type { ProjectAction } from "../../../shared/projects/project.ts";
import { formatAccelerator } from "../../../shared/settings/accelerators.ts";
import { findShortcutConflict } from "../../../shared/settings/shortcuts.ts";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { KeyboardIcon } from "../../base/controls/icons.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { RemoveButton } from "../lists/card-list.tsx";
import { FieldNote } from "../rows/field-note.tsx";
import { useSetting } from "../settings-context.ts";
import type { RecordedPress } from "../shortcuts/read-key-press.ts";
import { RecorderButton } from "../shortcuts/recorder-button.tsx";
import { refuseTakenKeys } from "../shortcuts/refuse-taken-keys.ts";
import styles from "./projects.module.css";

export interface ProjectActionRowProps {
  readonly action: ProjectAction;
  onChange(action: ProjectAction): void;
  onRemove(): void;
}

export function ProjectActionRow({ action, onChange, onRemove }: ProjectActionRowProps) {
  const { t } = useLocale();
  // The shortcut is split off so that clearing it removes the property instead of leaving an empty
  // one behind.
  const { shortcut, ...withoutShortcut } = action;
  const overrides = useSetting("shortcuts");
  // Undefined means not recording, an empty object means waiting for keys, and an object with an
  // error means that the last keys were refused and recording goes on.
  const [recording, setRecording] = useState<{ readonly error?: string }>();
  const isRecording = recording !== undefined;

  // Handles what the recorder reports. Kinds other than "accelerator" and "cancel" change nothing,
  // and the recorder keeps listening.
  const onPress = (press: RecordedPress) => {
    if (press.kind === "accelerator") {
      const error = refuseTakenKeys(press.accelerator, overrides);
      // Returning here skips the reset at the end, so the person can try other keys right away.
      if (error) return setRecording({ error });
      // An empty accelerator spreads nothing, so the action is passed on without a shortcut.
      onChange({ ...withoutShortcut, ...(press.accelerator && { shortcut: press.accelerator }) });
    }
    if (press.kind === "accelerator" || press.kind === "cancel") setRecording(undefined);
  };
  const platform = detectPlatform();
  // The same text labels the button and fills in the conflict hint below, so both name the keys in
  // the form used on this platform.
  const keys = shortcut ? formatAccelerator(shortcut, platform) : t("settings.projects.noShortcut");
  // A command may have got the keys later.
  const owner = findShortcutConflict(undefined, shortcut ?? "", overrides, platform);

  return (
    <div className={styles.action}>
      <TextField
        // Only an action that has just been added has no name.
        autoFocus={action.name === ""}
        aria-label={t("settings.projects.actionNameAria")}
        placeholder={t("settings.projects.actionNamePlaceholder")}
        value={action.name}
        onChange={(event) => onChange({ ...action, name: event.currentTarget.value })}
      />
      <TextField
        isCode
        spellCheck={false}
        aria-label={t("settings.projects.actionCommandAria")}
        placeholder={t("settings.projects.actionCommandPlaceholder")}
        value={action.command}
        onChange={(event) => onChange({ ...action, command: event.currentTarget.value })}
      />
      <RecorderButton
        className={styles.shortcut}
        icon={<KeyboardIcon size={14} />}
        title={t("settings.projects.assignShortcutTitle")}
        isRecording={isRecording}
        onClick={() => setRecording(isRecording ? undefined : {})}
        onPress={onPress}
      >
        {isRecording ? t("settings.projects.pressKeys") : keys}
      </RecorderButton>
      <RemoveButton
        label={t("settings.projects.deleteActionAria")}
        hint={t("settings.projects.removeActionTitle")}
        onClick={onRemove}
      />
      <FieldNote
        error={recording?.error ?? ""}
        hint={owner && t("settings.fixes.projects.shortcutTaken", { shortcut: keys, title: owner.title })}
      />
    </div>
  );
}
