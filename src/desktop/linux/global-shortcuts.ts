import { parseAccelerator } from "../../shared/settings/accelerators.ts";
import type { GlobalShortcuts } from "../desktop.ts";
import { withoutShortcuts } from "../unavailable.ts";
import { findKeyPress, type KeyboardTables, type KeyPress, readKeyboard } from "./keyboard.ts";
import { ignoreRefusal, isWaylandSession, type X11Display } from "./x11-display.ts";

/**
 * Shortcuts that work whichever window has focus. A Wayland session has an X11 display too, but that receives
 * only the keys meant for its own windows.
 */
export function openGlobalShortcuts(
  display: X11Display | undefined,
  env: NodeJS.ProcessEnv,
): GlobalShortcuts {
  return display === undefined || isWaylandSession(env) ? withoutShortcuts : new GrabbedKeys(display);
}

interface Shortcut {
  press: KeyPress;
  readonly action: () => void;
}

class GrabbedKeys implements GlobalShortcuts {
  readonly isAvailable = true;
  private readonly display: X11Display;
  private readonly shortcuts = new Map<string, Shortcut>();
  private keyboard: Promise<KeyboardTables | undefined>;

  constructor(display: X11Display) {
    this.display = display;
    this.keyboard = readKeyboard(display).catch(ignoreRefusal);
    let lastRelease = "";
    display.onEvent("KeyRelease", ({ keycode, time }) => {
      lastRelease = `${keycode} ${time}`;
    });
    display.onEvent("KeyPress", ({ keycode, buttons, time }) => {
      // A key that is held down is reported as released and pressed again at the same moment.
      if (lastRelease === `${keycode} ${time}`) return;
      const held = buttons & allModifiers;
      const shortcuts = [...this.shortcuts.values()];
      shortcuts.find(({ press }) => press.keycode === keycode && press.modifiers.includes(held))?.action();
    });
    display.onEvent("MappingNotify", () => this.followKeyboard());
  }

  async register(accelerator: string, action: () => void): Promise<boolean> {
    const press = await this.find(accelerator);
    const isTaken = [...this.shortcuts.values()].some((other) => isSame(other.press, press));
    if (press === undefined || isTaken) return false;
    const shortcut = { press, action };
    this.shortcuts.set(accelerator, shortcut);
    if (await this.grab(press)) return true;
    if (this.shortcuts.get(accelerator) === shortcut) this.shortcuts.delete(accelerator);
    return false;
  }

  unregister(accelerator: string): void {
    const shortcut = this.shortcuts.get(accelerator);
    this.shortcuts.delete(accelerator);
    if (shortcut !== undefined) this.release(shortcut.press);
  }

  unregisterAll(): void {
    for (const accelerator of [...this.shortcuts.keys()]) this.unregister(accelerator);
  }

  private async find(accelerator: string): Promise<KeyPress | undefined> {
    const wanted = parseAccelerator(accelerator);
    const keyboard = await this.keyboard;
    return wanted && keyboard && findKeyPress(keyboard, wanted);
  }

  /** The server refuses keys that another program has grabbed, but reports that asynchronously. */
  private async grab({ keycode, modifiers }: KeyPress): Promise<boolean> {
    const { client, root } = this.display;
    const grabs = modifiers.map((held) =>
      this.display.ask<undefined>((reply) => client.GrabKey(root, 1, held, keycode, 1, 1, reply)),
    );
    const results = await Promise.all(grabs.map((grab) => grab.then(() => true, ignoreRefusal)));
    if (results.every(Boolean)) return true;
    this.release({ keycode, modifiers });
    return false;
  }

  private release({ keycode, modifiers }: KeyPress): void {
    const { client, root } = this.display;
    this.display.post(() => {
      for (const held of modifiers) client.UngrabKey(root, keycode, held);
    });
  }

  /** Another layout may have the same letters on other keys. */
  private async followKeyboard(): Promise<void> {
    this.keyboard = readKeyboard(this.display).catch(ignoreRefusal);
    for (const [accelerator, shortcut] of this.shortcuts) {
      const press = await this.find(accelerator);
      if (press === undefined || isSame(press, shortcut.press)) continue;
      this.release(shortcut.press);
      shortcut.press = press;
      await this.grab(press);
    }
  }
}

const allModifiers = 0xff;

const isSame = (one: KeyPress, other: KeyPress | undefined) =>
  one.keycode === other?.keycode && one.modifiers[0] === other.modifiers[0];
