/*
 * Holds at most one keep-awake request, and the stored release function doubles as the record that
 * one is held.
 */
import type { Desktop } from "../../../desktop/desktop.ts";
import { translate } from "../../../shared/texts/translate.ts";

/** The computer doesn't go to sleep while tasks run. Its display may. */
export class KeepAwake {
  private readonly keepAwake: Desktop["keepAwake"];
  private readonly log: (line: string) => void;
  private release: (() => void) | undefined;

  constructor(keepAwake: Desktop["keepAwake"], log: (line: string) => void) {
    this.keepAwake = keepAwake;
    this.log = log;
  }

  set(isWanted: boolean): void {
    // A repeated value returns here, so requests don't pile up and the log gets a line only on a
    // real switch.
    if (isWanted === (this.release !== undefined)) return;
    this.release?.();
    this.release = isWanted ? this.keepAwake(translate("menu.tray.runningTasks")) : undefined;
    this.log(isWanted ? "keep-awake on" : "keep-awake off");
  }
}
