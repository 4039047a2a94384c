import type { KeyboardEvent } from "react";
import { detectPlatform } from "../../../shared/system/platform.ts";
import { Button, type ButtonProps } from "../../base/controls/button.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { type RecordedPress, readKeyPress } from "./read-key-press.ts";
import styles from "./shortcuts.module.css";

export interface RecorderButtonProps extends Omit<ButtonProps, "onKeyDown" | "onBlur"> {
  readonly isRecording: boolean;
  /** Losing the focus is reported as a cancel. */
  onPress(press: RecordedPress): void;
}

/** While it records, it takes every key press: no command runs and Escape leaves the dialog open. */
export function RecorderButton({ isRecording, onPress, className, ...rest }: RecorderButtonProps) {
  const record = (event: KeyboardEvent) => {
    event.preventDefault();
    event.stopPropagation();
    // The key that started the recording may still be held.
    if (!event.repeat) onPress(readKeyPress(event, detectPlatform()));
  };
  return (
    <Button
      {...rest}
      className={joinClasses(isRecording && styles.recording, className)}
      {...(isRecording && {
        "data-shortcut-recording": "true",
        onKeyDown: record,
        onBlur: () => onPress({ kind: "cancel" }),
      })}
    />
  );
}
