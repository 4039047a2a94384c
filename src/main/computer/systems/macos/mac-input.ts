/*
 * Translates pointer actions, key chords and text into input that osascript programs carry out.
 * Pointer actions and chords become lists of event steps, which postEvents plays in order through
 * the shared `post`, one list per program run. Text takes a separate path, as keystrokes or
 * through the pasteboard. The tables at the end resolve key and modifier names for the chords.
 */
import { chordParts, keyNameOf, type Modifier, modifierOf } from "../../../../shared/system/key-chords.ts";
import type { ComputerSystem, PointerAction } from "../computer-system.ts";
import type { RunProcess } from "../run-process.ts";
import { runAutomation } from "./automation.ts";
import { type MacEventStep, pasteText, postEvents, typeKeys } from "./programs.ts";

/** Stop ends typing at once. The other programs are short and run to their end, which releases and restores. */
export function createMacInput(
  run: RunProcess,
): Pick<ComputerSystem, "sendPointer" | "typeText" | "prepareChord"> {
  // The signal is checked only before the start and isn't handed to the program, since a run cut
  // off in the middle could leave a button pressed.
  const post = async (steps: readonly MacEventStep[], signal: AbortSignal) => {
    signal.throwIfAborted();
    await runAutomation(run, postEvents, steps, { timeoutMs: 30_000, fallback: "Olay gönderilemedi" });
  };
  return {
    sendPointer: (action, signal) => post(pointerSteps(action), signal),
    // The chord is resolved here and not in the returned function, so an unknown key throws before
    // anything is sent.
    prepareChord(chord) {
      const step = keyStep(chord);
      return (signal) => post([step, { op: "wait", s: 0.05 }], signal);
    },
    async typeText(text, signal) {
      signal.throwIfAborted();
      const options = { timeoutMs: 60_000, fallback: "Yazılamadı" };
      // Plain means printable ASCII, newline and tab. Empty text matches too, while "Grüße" or a
      // carriage return sends the whole text to the pasteboard.
      const isPlain = /^[ -~\n\t]*$/.test(text);
      await runAutomation(
        run,
        isPlain ? typeKeys : pasteText,
        text,
        isPlain ? { ...options, signal } : options,
      );
      return isPlain ? "keys" : "paste";
    },
  };
}

function pointerSteps(action: PointerAction): readonly MacEventStep[] {
  switch (action.kind) {
    case "move":
      return [{ op: "move", ...action.to }];
    case "click": {
      const { at, count } = action;
      const button = action.button === "right" ? 1 : 0;
      // Each press and its release carry the number of the click, which is how macOS recognises a
      // double click: count 2 gives down 1, up 1, down 2, up 2.
      const clicks = Array.from({ length: count }, (_, index) =>
        (["down", "up"] as const).map((op): MacEventStep => ({ op, ...at, button, clicks: index + 1 })),
      );
      return [{ op: "move", ...at }, { op: "wait", s: 0.05 }, ...clicks.flat()];
    }
    case "drag": {
      const { from, through } = action;
      // With no points in `through` the button is released where it was pressed.
      return [
        { op: "move", ...from },
        { op: "down", ...from, button: 0, clicks: 1 },
        ...through.flatMap((point): MacEventStep[] => [
          { op: "drag", ...point },
          { op: "wait", s: 0.015 },
        ]),
        { op: "up", ...(through.at(-1) ?? from), button: 0, clicks: 1 },
      ];
    }
    case "scroll": {
      const { at, direction, lines } = action;
      // The axis that the direction doesn't belong to gets 0: "right" with 5 lines gives dy 0 and
      // dx -5.
      const along = (positive: string, negative: string) =>
        direction === positive ? lines : direction === negative ? -lines : 0;
      const scroll: MacEventStep = { op: "scroll", dy: along("up", "down"), dx: along("left", "right") };
      return at ? [{ op: "move", ...at }, scroll] : [scroll];
    }
  }
}

/**
 * Each flag is a single bit, so they can be combined with OR. cmd and win share one.
 */
const modifierFlags: Readonly<Record<Modifier, number>> = {
  shift: 0x20000,
  ctrl: 0x40000,
  alt: 0x80000,
  cmd: 0x100000,
  win: 0x100000,
  fn: 0x800000,
};

/** The character keys in the order of their codes. A blank stands for a code that belongs to none of them. */
const characterKeys = "asdfhgzxcv bqweryt123465=97-80]ou[ip lj'k;\\,/nm.  `";
const functionKeys = [122, 120, 99, 118, 96, 97, 98, 100, 101, 109, 103, 111];
/**
 * The position in `characterKeys` is the code, so inserting or removing a sign there shifts those
 * after it: "a" is 0 and "`" is 50.
 */
const keyCodes = new Map<string, number>([
  ...[...characterKeys].map((sign, code) => [sign, code] as const),
  ...functionKeys.map((code, index) => [`f${index + 1}`, code] as const),
  ...Object.entries({ return: 36, tab: 48, space: 49, delete: 51, backspace: 51, escape: 53, home: 115 }),
  ...Object.entries({ pageup: 116, forwarddelete: 117, end: 119, pagedown: 121 }),
  ...Object.entries({ left: 123, right: 124, down: 125, up: 126 }),
]);

/**
 * The last part is the key and those before it are modifiers. Naming a modifier twice changes
 * nothing.
 */
function keyStep(chord: string): MacEventStep {
  const parts = chordParts(chord);
  let flags = 0;
  for (const part of parts.slice(0, -1)) {
    const modifier = modifierOf(part);
    if (!modifier)
      throw new Error(`Bilinmeyen değiştirici tuş "${part}". cmd, shift, alt/option, ctrl kullanın.`);
    flags |= modifierFlags[modifier];
  }
  const key = parts.at(-1) ?? "";
  const code = keyCodes.get(keyNameOf(key));
  // Compared with undefined because "a" has the code 0, which is falsy.
  if (code === undefined) {
    throw new Error(
      `Bilinmeyen tuş "${key}". Örnek: return, tab, escape, space, delete, up, down, left, right, a–z, 0–9, f1–f12.`,
    );
  }
  return { op: "key", code, flags };
}
