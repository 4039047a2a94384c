import type { GlobalShortcuts } from "../../../desktop/desktop.ts";
import type { GlobalShortcutConflict, ShortcutStatus } from "../../../shared/system/global-shortcuts.ts";

const off = "off";

interface AcceleratorChange {
  readonly current: string | undefined;
  readonly wanted: string;
  /** What the application's other shortcut is set to. */
  readonly other: string;
  register(accelerator: string): Promise<boolean>;
  unregister(accelerator: string): void;
}

interface SyncedAccelerator {
  /** The one that is registered now. */
  readonly active: string | undefined;
  readonly reason?: GlobalShortcutConflict["reason"];
}

/** Changes a system-wide shortcut. If the new one can't be registered, the current one stays. */
async function syncAccelerator({
  current,
  wanted,
  other,
  register,
  unregister,
}: AcceleratorChange): Promise<SyncedAccelerator> {
  if (wanted === current) return { active: current };
  const isOff = wanted === "" || wanted === off;
  if (!isOff && wanted === other) return { active: current, reason: "same_as_global_shortcut" };
  if (!isOff && !(await register(wanted))) return { active: current, reason: "os_registration_failed" };
  if (current) unregister(current);
  return { active: isOff ? undefined : wanted };
}

export interface SystemShortcutsOptions {
  readonly shortcuts: GlobalShortcuts;
  showWindow(): void;
  toggleQuickWindow(): void;
  /** Tells windows that the person's choice could not be registered. */
  reportFailed(command: "shortcut-failed" | "quick-shortcut-failed"): void;
  log(line: string): void;
}

/** The shortcuts that work while another application has the keyboard. */
export class SystemShortcuts {
  private readonly options: SystemShortcutsOptions;
  private readonly active: { global?: string | undefined; quick?: string | undefined } = {};
  private conflicts: ShortcutStatus = { global: null, quick: null };
  /** Registration is asynchronous, so changes are serialised. */
  private latest: Promise<unknown> = Promise.resolve();

  constructor(options: SystemShortcutsOptions) {
    this.options = options;
  }

  status(): ShortcutStatus {
    return this.conflicts;
  }

  async apply(globalShortcut: string, quickChatShortcut: string): Promise<void> {
    const earlier = Promise.allSettled([this.latest]);
    const change = earlier.then(async () => {
      // The system takes it for that of another application as long as the quick chat has it.
      if (this.active.quick === globalShortcut) await this.change("quick", off, off);
      await this.change("global", globalShortcut, off);
      await this.change("quick", quickChatShortcut, globalShortcut);
    });
    this.latest = change;
    await change;
  }

  dispose(): void {
    this.options.shortcuts.unregisterAll();
  }

  private async change(which: keyof ShortcutStatus, wanted: string, other: string): Promise<void> {
    const { shortcuts, log, reportFailed, showWindow, toggleQuickWindow } = this.options;
    const { active, reason } = await syncAccelerator({
      current: this.active[which],
      wanted,
      other,
      register: (accelerator) =>
        shortcuts.register(accelerator, () => (which === "quick" ? toggleQuickWindow() : showWindow())),
      unregister: (accelerator) => shortcuts.unregister(accelerator),
    });
    this.active[which] = active;
    const conflict = reason ? { accelerator: wanted, reason, kept: active ?? null } : null;
    this.conflicts = { ...this.conflicts, [which]: conflict };

    const name = which === "quick" ? "quick-shortcut" : "shortcut";
    if (reason) {
      log(`${name} failed ${wanted}${which === "quick" ? ` (${reason})` : ""}`);
      reportFailed(`${name}-failed`);
    } else if (active) log(`${name} on ${wanted}`);
  }
}
