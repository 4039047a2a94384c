/** The one reading of key chords such as "Cmd + Shift+T", for the keyboards and for the guard that judges them. */

/** "cmd" is Command on a Mac and Control elsewhere. "win" is the system key, which is Command on a Mac. */
export type Modifier = "cmd" | "ctrl" | "shift" | "alt" | "win" | "fn";

const modifierNames = new Map<string, Modifier>([
  ["cmd", "cmd"],
  ["command", "cmd"],
  ["ctrl", "ctrl"],
  ["control", "ctrl"],
  ["shift", "shift"],
  ["alt", "alt"],
  ["option", "alt"],
  ["opt", "alt"],
  ["win", "win"],
  ["windows", "win"],
  ["super", "win"],
  ["meta", "win"],
  ["fn", "fn"],
]);

const keyAliases = new Map([
  ["enter", "return"],
  ["kp_enter", "return"],
  ["esc", "escape"],
  ["page_up", "pageup"],
  ["page_down", "pagedown"],
  ["arrowleft", "left"],
  ["arrowright", "right"],
  ["arrowup", "up"],
  ["arrowdown", "down"],
]);

export interface Chord {
  readonly modifiers: ReadonlySet<Modifier>;
  /** The parts that are no modifiers, each under one name. A well-formed chord has one. */
  readonly keys: readonly string[];
}

export function readChord(text: string): Chord {
  const parts = chordParts(text);
  return {
    modifiers: new Set(parts.flatMap((part) => modifierOf(part) ?? [])),
    keys: parts.filter((part) => !modifierOf(part)).map(keyNameOf),
  };
}

/** In lower case, and without the "_l" and "_r" that name the side of a key. */
export function chordParts(text: string): readonly string[] {
  const parts = text.toLowerCase().split(/[+\s]+/);
  return parts.map(withoutSides).filter(Boolean);
}

function withoutSides(part: string): string {
  const kept: string[] = [];
  for (const sign of part) {
    if (kept.at(-1) === "_" && (sign === "l" || sign === "r")) kept.pop();
    else kept.push(sign);
  }
  return kept.join("");
}

/** The chords of a list such as "cmd+a, delete". */
export const splitChords = (keys: string): readonly string[] =>
  keys
    .split(",")
    .map((chord) => chord.trim())
    .filter(Boolean);

export const modifierOf = (part: string): Modifier | undefined => modifierNames.get(part);
export const keyNameOf = (part: string): string => keyAliases.get(part) ?? part;
