/*
 * Keeps one boolean, whether the desktop prefers dark, and tells listeners when it flips. The
 * portal's change signal and a single initial read both end in `update`, which holds the state
 * they share. Opening waits for the read only briefly, so a caller may see light at first and hear
 * of dark afterwards.
 */
import { setTimeout as wait } from "node:timers/promises";
import { Emitter } from "../../shared/emitter.ts";
import type { Desktop } from "../desktop.ts";
import { type Bus, unwrapVariant } from "./bus.ts";
import { BusError } from "./bus-error.ts";

const portal = {
  destination: "org.freedesktop.portal.Desktop",
  path: "/org/freedesktop/portal/desktop",
  interface: "org.freedesktop.portal.Settings",
};
const setting = ["org.freedesktop.appearance", "color-scheme"] as const;
const prefersDark = 1;

/**
 * Follows the desktop's choice of light or dark. Without one it is light.
 * https://flatpak.github.io/xdg-desktop-portal/docs/doc-org.freedesktop.portal.Settings.html
 */
export async function openColourScheme(bus: Bus | undefined): Promise<Desktop["colourScheme"]> {
  const listeners = new Emitter();
  let isDark = false;
  const update = (value: unknown) => {
    // Whatever isn't exactly 1 counts as light, so a move between two other values notifies
    // nobody.
    const isNowDark = unwrapVariant(value) === prefersDark;
    if (isNowDark === isDark) return;
    isDark = isNowDark;
    listeners.emit();
  };
  if (bus !== undefined) {
    // Subscribed before the read, so that a change during the read can still arrive. The match
    // narrows by namespace, hence the check of the key.
    bus.onSignal({ ...portal, member: "SettingChanged", arg0: setting[0] }, ([, key, value]) => {
      if (key === setting[1]) update(value);
    });
    const read = { ...portal, member: "Read", takes: "ss", args: setting, answers: "v" };
    const reading = bus.call<[unknown]>(read).then(
      ([value]) => update(value),
      (error: unknown) => {
        // A refusal on the bus leaves the scheme light; other errors reject `reading`.
        if (!(error instanceof BusError)) throw error;
      },
    );
    // A portal that is still starting replies late; its value is then reported as a change.
    await Promise.race([reading, wait(300, undefined, { ref: false })]);
  }
  return {
    get isDark() {
      return isDark;
    },
    onChange: listeners.subscribe,
  };
}
