/** What a key chord does in most programs. */
import { type Chord, type Modifier, readChord, splitChords } from "../../../../shared/system/key-chords.ts";

/** A step of "computer_act" has one `key`, a "computer_action" a list of `keys`. */
export function chordsOf({ key, keys }: Readonly<Record<string, unknown>>): readonly Chord[] {
  const listed = typeof keys === "string" ? splitChords(keys) : [];
  return [...(typeof key === "string" ? [key] : []), ...listed].map(readChord);
}

const holds = ({ modifiers }: Chord, ...names: Modifier[]) => names.some((name) => modifiers.has(name));
const presses = ({ keys }: Chord, ...names: string[]) => names.some((name) => keys.includes(name));
const pressesDelete = (chord: Chord) => presses(chord, "delete", "forwarddelete");

/** As on a Mac, where it moves what is selected to the trash. */
export const deletes = (chord: Chord): boolean =>
  holds(chord, "cmd", "win") && (pressesDelete(chord) || presses(chord, "backspace"));

export const deletesForGood = (chord: Chord): boolean => deletes(chord) && holds(chord, "shift", "alt");

export const closesOrDeletes = (chord: Chord): boolean =>
  deletes(chord) ||
  (holds(chord, "cmd", "win", "ctrl") && presses(chord, "q", "w")) ||
  (holds(chord, "alt") && presses(chord, "f4")) ||
  (holds(chord, "shift") && pressesDelete(chord));

export const pressesReturn = (chord: Chord): boolean => presses(chord, "return");

export const isPlainReturn = (chord: Chord): boolean =>
  pressesReturn(chord) && chord.keys.length === 1 && chord.modifiers.size === 0;

/** Control with M or J is Return in a terminal. Off a Mac, "cmd" is Control too. */
export const isTerminalReturn = (chord: Chord, isMac: boolean): boolean =>
  presses(chord, "m", "j") && (holds(chord, "ctrl") || (!isMac && holds(chord, "cmd")));

export const opensAddressBar = (chord: Chord): boolean =>
  chord.keys.join() === "l" && chord.modifiers.size === 1 && holds(chord, "cmd", "ctrl");
