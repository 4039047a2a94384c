import type { ParsedAccelerator } from "../../shared/settings/accelerators.ts";
import type { X11Display } from "./x11-display.ts";

/** An X11 server's keyboard mapping. */
export interface KeyboardTables {
  readonly firstKeycode: number;
  /** The keysyms of each key: plain, with Shift, and the same two of a second layout. */
  readonly symbols: readonly (readonly number[])[];
  /** The keycodes of each of the eight modifiers. */
  readonly modifiers: readonly (readonly number[])[];
}

/** A key with its modifier mask. */
export interface KeyPress {
  readonly keycode: number;
  /** One mask for each combination of the lock keys CapsLock and NumLock. */
  readonly modifiers: readonly number[];
}

const [shift, capsLock, control] = [1, 2, 4];
const [altSymbol, numLockSymbol] = [0xffe9, 0xff7f];
const firstFunctionKey = 0xffbe;

/** The keysym of a letter, digit or sign is its character code; these are the others. */
const namedSymbols: Readonly<Record<string, number>> = {
  Space: 0x20,
  Plus: 0x2b,
  Backspace: 0xff08,
  Tab: 0xff09,
  Enter: 0xff0d,
  Escape: 0xff1b,
  Home: 0xff50,
  Left: 0xff51,
  Up: 0xff52,
  Right: 0xff53,
  Down: 0xff54,
  PageUp: 0xff55,
  PageDown: 0xff56,
  End: 0xff57,
  Delete: 0xffff,
  Insert: 0xff63,
  PrintScreen: 0xff61,
  CapsLock: 0xffe5,
  Shift: 0xffe1,
  Control: 0xffe3,
  Alt: altSymbol,
  Super: 0xffeb,
};

export async function readKeyboard(display: X11Display): Promise<KeyboardTables> {
  const { client, keycodes } = display;
  const [symbols, modifiers] = await Promise.all([
    display.ask<readonly (readonly number[])[]>((reply) =>
      client.GetKeyboardMapping(keycodes.first, keycodes.count, reply),
    ),
    display.ask<readonly (readonly number[])[]>((reply) => client.GetModifierMapping(reply)),
  ]);
  return { firstKeycode: keycodes.first, symbols, modifiers };
}

/** The keys to hold, in order: Shift comes first for a sign that needs it. Empty when there is no such key. */
export function findKeycodes(keyboard: KeyboardTables, key: string): readonly number[] {
  const symbol = symbolOf(key);
  const plain = findKey(keyboard, symbol);
  if (plain !== undefined) return [plain];
  const index = keyboard.symbols.findIndex((written) => written[1] === symbol);
  return index < 0 || key === "Shift"
    ? []
    : [...findKeycodes(keyboard, "Shift"), keyboard.firstKeycode + index];
}

/** The key that writes the character without any modifier in the active layout, which is counted from 0. */
export function findPlainKeycode(keyboard: KeyboardTables, layout: number, sign: string): number | undefined {
  if (sign === "\n" || sign === "\t") return findKey(keyboard, symbolOf(sign === "\n" ? "Enter" : "Tab"));
  const code = sign.codePointAt(0) ?? 0;
  // The tables have fixed places only for the first two layouts.
  if (layout > 1 || code < 0x20) return undefined;
  const symbol = code <= 0xff ? code : 0x1000000 + code;
  const index = keyboard.symbols.findIndex((written) => written[2 * layout] === symbol);
  return index < 0 ? undefined : keyboard.firstKeycode + index;
}

/** Returns undefined when the keyboard has no such key. */
export function findKeyPress(keyboard: KeyboardTables, wanted: ParsedAccelerator): KeyPress | undefined {
  const keycode = findKey(keyboard, symbolOf(wanted.key));
  if (keycode === undefined) return undefined;
  const held =
    (wanted.shift ? shift : 0) |
    (wanted.ctrl || wanted.cmdOrCtrl ? control : 0) |
    (wanted.alt ? modifierOf(keyboard, altSymbol) : 0);
  const numLock = modifierOf(keyboard, numLockSymbol);
  const lockStates = new Set([0, capsLock, numLock, capsLock | numLock]);
  return { keycode, modifiers: [...lockStates].map((locks) => held | locks) };
}

function symbolOf(key: string): number {
  if (key.length === 1) return key.toLowerCase().charCodeAt(0);
  return namedSymbols[key] ?? firstFunctionKey + Number(key.slice(1)) - 1;
}

function findKey({ firstKeycode, symbols }: KeyboardTables, symbol: number): number | undefined {
  const index = symbols.findIndex((written) => written[0] === symbol || written[2] === symbol);
  return index < 0 ? undefined : firstKeycode + index;
}

function modifierOf(keyboard: KeyboardTables, symbol: number): number {
  const keycode = findKey(keyboard, symbol);
  const index = keyboard.modifiers.findIndex((keys) => keycode !== undefined && keys.includes(keycode));
  return index < 0 ? 0 : 1 << index;
}
