/** Input in the terms of Win32's SendInput. */
import type { InputStep, Point } from "../../../desktop/computer-facilities.ts";
import type { Area } from "../../../desktop/desktop.ts";

export type InputHelperStep =
  | {
      readonly op: "mouse";
      readonly x: number;
      readonly y: number;
      readonly flags: number;
      readonly data: number;
    }
  | { readonly op: "key"; readonly vk: number; readonly up: boolean; readonly ext: boolean }
  | { readonly op: "type"; readonly text: string }
  | { readonly op: "wait"; readonly ms: number };

/** The client of the Windows input helper. */
export interface WindowsInput {
  /** Returns false when the text of a "type" step has a character without a plain key, and was not typed. */
  send(steps: readonly InputHelperStep[], signal: AbortSignal, timeoutMs?: number): Promise<boolean>;
  preStart(): void;
}

const mouseFlags = { move: 0x1, left: 0x2, right: 0x8, wheel: 0x800, hwheel: 0x1000, absolute: 0x8000 };
const wheelNotch = 120;

const virtualKeys: Readonly<Record<string, number>> = {
  Backspace: 8,
  Tab: 9,
  Enter: 13,
  Shift: 16,
  Control: 17,
  Alt: 18,
  CapsLock: 20,
  Escape: 27,
  Space: 32,
  PageUp: 33,
  PageDown: 34,
  End: 35,
  Home: 36,
  Left: 37,
  Up: 38,
  Right: 39,
  Down: 40,
  PrintScreen: 44,
  Insert: 45,
  Delete: 46,
  Super: 91,
  ";": 186,
  "=": 187,
  ",": 188,
  "-": 189,
  ".": 190,
  "/": 191,
  "`": 192,
  "[": 219,
  "\\": 220,
  "]": 221,
  "'": 222,
};
const extendedKeys = new Set([33, 34, 35, 36, 37, 38, 39, 40, 45, 46, 91]);

/** Letters and digits have the code of their capital, and F1 is 112. */
const virtualKeyOf = (key: string): number =>
  virtualKeys[key] ?? (key.length === 1 ? key.toUpperCase().charCodeAt(0) : 111 + Number(key.slice(1)));

export function toHelperSteps(steps: readonly InputStep[], display: Area): readonly InputHelperStep[] {
  let position: Point = { x: 0, y: 0 };
  const atPosition = (flag: number) =>
    ({ op: "mouse", ...position, flags: flag | mouseFlags.absolute, data: 0 }) as const;
  return steps.map((step) => {
    switch (step.kind) {
      case "move":
        position = {
          x: absolute(step.x - display.x, display.width),
          y: absolute(step.y - display.y, display.height),
        };
        return atPosition(mouseFlags.move);
      case "button":
        // The flag of a release is the bit after that of its press.
        return atPosition(mouseFlags[step.button] << (step.isDown ? 0 : 1));
      case "wheel": {
        const { direction } = step;
        const flags = direction === "up" || direction === "down" ? mouseFlags.wheel : mouseFlags.hwheel;
        const data = direction === "up" || direction === "right" ? wheelNotch : -wheelNotch;
        return { op: "mouse", x: 0, y: 0, flags, data };
      }
      case "key": {
        const vk = virtualKeyOf(step.key);
        return { op: "key", vk, up: !step.isDown, ext: extendedKeys.has(vk) };
      }
      default:
        return { op: "wait", ms: step.ms };
    }
  });
}

const absolute = (offset: number, size: number): number =>
  Math.min(65535, Math.max(0, Math.round((offset * 65535) / Math.max(1, size - 1))));
