import type { Protocol } from "devtools-protocol";
import type { Modifier } from "../../web-pages.ts";

/** A key as a page sees it. */
export interface KeyStroke {
  readonly key: string;
  readonly code: string;
  /** The legacy key code, without which keys such as Backspace do nothing. */
  readonly keyCode: number;
  readonly modifiers: readonly Modifier[];
  readonly location?: number;
  readonly isRepeat?: boolean;
  /** AltGr is held, which Windows reports as Ctrl and Alt although it writes characters. */
  readonly hasAltGraph?: boolean;
}

const modifierBits = { alt: 1, control: 2, meta: 4, shift: 8 } as const;

export const modifierMask = (modifiers: readonly Modifier[]): number =>
  modifiers.reduce((mask, modifier) => mask | modifierBits[modifier], 0);

const namedKeys: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Shift: 16,
  Control: 17,
  Alt: 18,
  Escape: 27,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  ArrowLeft: 37,
  ArrowUp: 38,
  ArrowRight: 39,
  ArrowDown: 40,
  Insert: 45,
  Delete: 46,
  Meta: 91,
  ...Object.fromEntries(Array.from({ length: 12 }, (_, index) => [`F${index + 1}`, 112 + index])),
};

const otherNames: Readonly<Record<string, string>> = { esc: "escape", return: "enter", del: "delete" };

/** Where a US keyboard has its punctuation. */
const punctuation: Readonly<Record<string, readonly [code: string, keyCode: number]>> = {
  " ": ["Space", 32],
  ";": ["Semicolon", 186],
  "=": ["Equal", 187],
  ",": ["Comma", 188],
  "-": ["Minus", 189],
  ".": ["Period", 190],
  "/": ["Slash", 191],
  "`": ["Backquote", 192],
  "[": ["BracketLeft", 219],
  "\\": ["Backslash", 220],
  "]": ["BracketRight", 221],
  "'": ["Quote", 222],
};

const isCharacter = (key: string): boolean => [...key].length === 1;

/** Returns the stroke for a character or for a key's name in any case; undefined for an unknown name. */
export function findKeyStroke(name: string, modifiers: readonly Modifier[]): KeyStroke | undefined {
  const lower = name.toLowerCase();
  if (lower === "space") return findKeyStroke(" ", modifiers);
  if (/^[a-z\d]$/i.test(name)) {
    const upper = name.toUpperCase();
    const isShortcut = modifiers.includes("control") || modifiers.includes("meta");
    // Shortcuts are written "Control+A", but pages expect the letter that the keyboard would give.
    const key = modifiers.includes("shift") ? upper : isShortcut ? lower : name;
    return {
      key,
      code: `${/\d/.test(name) ? "Digit" : "Key"}${upper}`,
      keyCode: upper.charCodeAt(0),
      modifiers,
    };
  }
  if (isCharacter(name)) {
    const [code, keyCode] = punctuation[name] ?? ["", 0];
    return { key: name, code, keyCode, modifiers };
  }
  const wanted = [otherNames[lower], lower, `arrow${lower}`];
  const found = Object.entries(namedKeys).find(([key]) => wanted.includes(key.toLowerCase()));
  return found && { key: found[0], code: found[0], keyCode: found[1], modifiers };
}

/**
 * On macOS these keys are the system's business, so the browser must be told what they do. They work on the
 * other systems too, where the Meta key has no meaning in a text field.
 */
const metaCommands: Readonly<Record<string, string>> = {
  KeyA: "selectAll",
  KeyC: "copy",
  KeyX: "cut",
  KeyV: "paste",
  KeyZ: "undo",
  Backspace: "deleteToBeginningOfLine",
  ArrowLeft: "moveToLeftEndOfLine",
  ArrowRight: "moveToRightEndOfLine",
  ArrowUp: "moveToBeginningOfDocument",
  ArrowDown: "moveToEndOfDocument",
};
const macAltCommands: Readonly<Record<string, string>> = {
  Backspace: "deleteWordBackward",
  Delete: "deleteWordForward",
  ArrowLeft: "moveWordLeft",
  ArrowRight: "moveWordRight",
};

/** The window's menu sends these keys, which few keyboards have. */
const keyCommands: Readonly<Record<string, string>> = { Undo: "undo", Redo: "redo", Select: "selectAll" };

function editingCommands({ key, code, modifiers }: KeyStroke, platform: NodeJS.Platform): string[] {
  const named = keyCommands[key];
  if (named) return [named];
  const isMacAlt = platform === "darwin" && modifiers.includes("alt");
  const command = modifiers.includes("meta")
    ? metaCommands[code]
    : isMacAlt
      ? macAltCommands[code]
      : undefined;
  if (command === undefined || !modifiers.includes("shift")) return command ? [command] : [];
  if (command === "undo") return ["redo"];
  return [command.startsWith("move") ? `${command}AndModifySelection` : command];
}

export function keyEvent(
  direction: "down" | "up",
  stroke: KeyStroke,
  platform: NodeJS.Platform = process.platform,
): Protocol.Input.DispatchKeyEventRequest {
  const { key, code, keyCode, location, isRepeat, hasAltGraph } = stroke;
  const modifiers = hasAltGraph ? stroke.modifiers.filter((one) => one === "shift") : stroke.modifiers;
  // No native key code: with one, the browser would act on its own shortcuts.
  const event = { key, code, windowsVirtualKeyCode: keyCode, location, modifiers: modifierMask(modifiers) };
  if (direction === "up") return { ...event, type: "keyUp" };
  const isShortcut = modifiers.includes("control") || modifiers.includes("meta");
  const text = isShortcut ? undefined : key === "Enter" ? "\r" : isCharacter(key) ? key : undefined;
  return {
    ...event,
    type: text === undefined ? "rawKeyDown" : "keyDown",
    text,
    autoRepeat: isRepeat,
    commands: editingCommands(stroke, platform),
  };
}
