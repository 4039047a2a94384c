/** For each of the two system-wide shortcuts, why it could not be registered, or null. */
export interface ShortcutStatus {
  readonly global: GlobalShortcutConflict | null;
  readonly quick: GlobalShortcutConflict | null;
}

export interface GlobalShortcutConflict {
  /** The one that was asked for. */
  readonly accelerator: string;
  readonly reason: "same_as_global_shortcut" | "os_registration_failed";
  /** The one that stays registered in its place. */
  readonly kept: string | null;
}
