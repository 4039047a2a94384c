/*
 * Holds the state of the application's windows in plain fields, which a test sets or reads
 * directly. Showing, putting away and bringing back work on the same two flags.
 */
import { Emitter } from "../../shared/emitter.ts";
import type { OwnWindows } from "../computer-facilities.ts";
import type { Area } from "../desktop.ts";

/** The test says where the application's windows are, and whether one has the keyboard. */
export class StandInOwnWindows implements OwnWindows {
  areas: readonly Area[] = [];
  areShowing = false;
  isFocused = false;
  private areAway = false;
  private readonly shown = new Emitter();
  readonly onShown = this.shown.subscribe;

  show(): void {
    this.areAway = false;
    this.areShowing = true;
    this.shown.emit();
  }

  putAway(): void {
    // A second call finds nothing showing, but `||=` keeps the earlier true, so `bringBack` still
    // works.
    this.areAway ||= this.areShowing;
    this.areShowing = false;
  }

  bringBack(): void {
    // Windows that weren't showing when put away stay hidden.
    if (this.areAway) this.show();
  }

  async readAreas(): Promise<readonly Area[]> {
    return this.areas;
  }

  async hasKeyboard(): Promise<boolean> {
    return this.isFocused;
  }

  processIds(): readonly number[] {
    return [process.pid];
  }
}
