/** Mouse and keyboard as single presses and releases, which is how Windows and Linux take them. */
import type { InputStep, ScreenControl } from "../../../desktop/computer-facilities.ts";
import type { Clipboard } from "../../../desktop/desktop.ts";
import { chordParts, keyNameOf, type Modifier, modifierOf } from "../../../shared/system/key-chords.ts";
import type { ComputerSystem, PointerAction } from "./computer-system.ts";

/**
 * Counted in UTF-16 units: 200 are still typed, 201 are pasted.
 */
const longestTypedText = 200;

export function createStepInput(
  input: Pick<ScreenControl, "sendInput" | "typePlain">,
  clipboard: Pick<Clipboard, "lendText">,
): Pick<ComputerSystem, "sendPointer" | "typeText" | "prepareChord"> {
  return {
    sendPointer: (action, signal) => input.sendInput(pointerSteps(action), signal),
    prepareChord(chord) {
      // Built before the function is returned, so that a wrong chord throws before any input is
      // sent.
      const steps = [...chordSteps(chord), pause(50)];
      return (signal) => input.sendInput(steps, signal);
    },
    async typeText(text, signal) {
      // A false from `typePlain` falls through to pasting. It must then have typed nothing, or the
      // text would arrive twice.
      if (text.length <= longestTypedText && (await input.typePlain(text, signal))) return "keys";
      await clipboard.lendText(text, async () => {
        await input.sendInput(chordSteps("ctrl+v"), signal);
        // Not cut short by Stop: the program would paste what the person had copied.
        await input.sendInput([pause(350)], new AbortController().signal);
      });
      return "paste";
    },
  };
}

const pause = (ms: number): InputStep => ({ kind: "wait", ms });
/**
 * The copies share the same step objects, which is fine as long as nobody changes a step.
 */
const repeat = (count: number, steps: readonly InputStep[]) =>
  Array.from({ length: count }, () => steps).flat();
const button = (name: "left" | "right", isDown: boolean): InputStep => ({
  kind: "button",
  button: name,
  isDown,
});

function pointerSteps(action: PointerAction): readonly InputStep[] {
  switch (action.kind) {
    case "move":
      return [{ kind: "move", ...action.to }];
    case "click": {
      // Unlike on macOS no click number is sent. A double click is two clicks close together, with
      // 40 ms after each release.
      const click = [button(action.button, true), button(action.button, false), pause(40)];
      return [{ kind: "move", ...action.at }, pause(50), ...repeat(action.count, click)];
    }
    case "drag": {
      // Button steps carry no position and act where the last move left the pointer, so the order
      // of these steps matters.
      const way = action.through.flatMap((point): InputStep[] => [{ kind: "move", ...point }, pause(15)]);
      return [{ kind: "move", ...action.from }, button("left", true), ...way, button("left", false)];
    }
    case "scroll": {
      const { at, direction, lines } = action;
      // Three lines make one notch, and there is at least one: 5 lines give 2 notches, 1 line
      // gives 1.
      const notches = repeat(Math.max(1, Math.round(lines / 3)), [{ kind: "wheel", direction }, pause(20)]);
      return at ? [{ kind: "move", ...at }, ...notches] : notches;
    }
  }
}

/**
 * cmd becomes Control, so that shortcuts written for a Mac work here. fn has no entry and is
 * refused as unknown.
 */
const modifierKeys: { readonly [Name in Modifier]?: string } = {
  cmd: "Control",
  ctrl: "Control",
  shift: "Shift",
  alt: "Alt",
  win: "Super",
};

const namedKeys = new Map([
  ["return", "Enter"],
  ["forwarddelete", "Delete"],
  ..."Tab Space Backspace Delete Escape Home End PageUp PageDown Left Up Right Down Insert PrintScreen CapsLock"
    .split(" ")
    .map((name) => [name.toLowerCase(), name] as const),
]);

function modifierKeyOf(part: string): string | undefined {
  const modifier = modifierOf(part);
  return modifier && modifierKeys[modifier];
}

/**
 * The patterns match lower case only. A modifier is tried last, which lets "win" alone be pressed
 * as a key.
 */
function keyOf(part: string): string | undefined {
  if (/^[a-z\d;=,\-./`[\\\]']$/.test(part)) return part;
  if (/^f(?:[1-9]|1[0-2])$/.test(part)) return part.toUpperCase();
  return namedKeys.get(keyNameOf(part)) ?? modifierKeyOf(part);
}

function chordSteps(chord: string): readonly InputStep[] {
  const parts = chordParts(chord);
  const modifiers = parts.slice(0, -1).map((part) => {
    const modifier = modifierKeyOf(part);
    if (!modifier) throw new Error(`Unknown modifier "${part}". Use ctrl, shift, alt or win.`);
    return modifier;
  });
  const last = parts.at(-1) ?? "";
  const key = keyOf(last);
  if (!key) {
    throw new Error(
      `Unknown key "${last}". Examples: return, tab, escape, space, backspace, up, down, left, right, a–z, 0–9, f1–f12, win.`,
    );
  }
  // ctrl and cmd both become Control, and the set keeps it from being pressed twice:
  // "ctrl+cmd+shift+t" holds Control, then Shift.
  const held = [...new Set(modifiers)];
  const press = (name: string): InputStep => ({ kind: "key", key: name, isDown: true });
  const release = (name: string): InputStep => ({ kind: "key", key: name, isDown: false });
  // Gives the program time to notice the modifiers. A key without any needs no pause.
  const settle = held.length > 0 ? [pause(30)] : [];
  // Modifiers are released in the opposite order. `reverse` changes `held` itself, which does no
  // harm because the presses were already mapped.
  return [...held.map(press), ...settle, press(key), release(key), ...settle, ...held.reverse().map(release)];
}
