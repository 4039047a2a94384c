/*
 * Combines message boxes and file dialogs into one object, creating the message function first
 * because the file dialogs use it to ask before a file is replaced.
 */
import type { Desktop } from "../../desktop.ts";
import type { ChromiumShell } from "../chromium-shell.ts";
import { createFileDialogs } from "./file-dialogs.ts";
import { createMessageBoxes } from "./message-boxes.ts";

export type Dialogs = Pick<Desktop, "showMessage" | "pickPaths" | "pickSavePath">;

/** Loaded at first use, since start-up rarely needs a dialog. */
export function openDialogs(shell: ChromiumShell, home: string): Dialogs {
  const showMessage = createMessageBoxes(shell);
  return { showMessage, ...createFileDialogs(shell, home, showMessage) };
}
