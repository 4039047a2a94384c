/*
 * Turns requested steps or plain text into a flat list of key, button, move and wait events, and
 * plays them on the X server. Both methods share one queue and read the keyboard tables inside
 * their turn, so the keycodes fit the layout of that moment. Translation is finished before `play`
 * sends its first event, so an unknown key fails with nothing pressed. Whatever `play` still holds
 * at its end, it releases.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { FakeInput, KeyboardExtension } from "x11";
import { createQueue } from "../../../shared/queue.ts";
import type { InputStep, ScreenControl } from "../../computer-facilities.ts";
import { findKeycodes, findPlainKeycode, type KeyboardTables, readKeyboard } from "../keyboard.ts";
import type { X11Display } from "../x11-display.ts";

type Event =
  | { readonly kind: "key" | "button"; readonly code: number; readonly isDown: boolean }
  | Extract<InputStep, { kind: "move" | "wait" }>;

/**
 * X numbers the middle button 2, which is why right is 3. The wheel has no events of its own: a
 * notch is a press and release of buttons 4 to 7.
 */
const buttons = { left: 1, right: 3 };
const wheelButtons = { up: 4, down: 5, left: 6, right: 7 };
/** Each release has the number after its press. */
const eventTypes = { key: 2, button: 4, move: 6 };
/**
 * The bit for Caps Lock in the modifier mask that the server reports.
 */
const capsLock = 2;
const typingPauseMs = 3;

/** Input through the XTEST extension. */
export async function openInput(
  display: X11Display,
): Promise<Pick<ScreenControl, "sendInput" | "typePlain">> {
  const { client, root } = display;
  const xtest = await display.ask<FakeInput>((reply) => client.require("xtest", reply));
  const xkb = await display.ask<KeyboardExtension>((reply) => client.require("xkb", reply));
  const enqueue = createQueue();
  const fake = (type: number, code: number, x = 0, y = 0) =>
    display.post(() => xtest.FakeInput(type, code, 0, root, x, y));

  const play = async (events: readonly Event[], signal: AbortSignal) => {
    // The server keeps a key down for the whole desktop, even after this connection has closed.
    const releases = new Map<string, () => void>();
    try {
      for (const event of events) {
        // Checked before each event, so after an abort only the releases below are still sent. A
        // wait in progress is cut short by the same signal.
        signal.throwIfAborted();
        if (event.kind === "wait") await wait(event.ms, undefined, { signal });
        else if (event.kind === "move") fake(eventTypes.move, 0, event.x, event.y);
        else {
          const [press, name] = [eventTypes[event.kind], `${event.kind} ${event.code}`];
          // A key press is 2 and its release 3; a button press is 4 and its release 5.
          fake(event.isDown ? press : press + 1, event.code);
          // The kind is part of the name because a key and a button can have the same number.
          // Pressing again what is already down still leaves one release.
          if (event.isDown) releases.set(name, () => fake(press + 1, event.code));
          else releases.delete(name);
        }
      }
    } finally {
      // Last pressed, first released, so a modifier such as Control goes up after the key it was
      // held for.
      for (const release of [...releases.values()].reverse()) release();
      // The reply to any request proves that the server has handled the earlier ones.
      await display.ask((reply) => client.GetInputFocus(reply));
    }
  };

  return {
    sendInput: (steps, signal) =>
      enqueue(async () => {
        const keyboard = await readKeyboard(display);
        const events = steps.flatMap((step) => eventsOf(step, keyboard));
        await play(events, signal);
      }),
    typePlain: (text, signal) =>
      enqueue(async () => {
        const keyboard = await readKeyboard(display);
        const { group, mods } = await display.ask<{ group: number; mods: number }>((reply) =>
          xkb.GetState(xkb.UseCoreKbd, reply),
        );
        // Dropping "\r" makes "\r\n" a single Return. Spreading splits by code point, so a sign
        // outside the basic plane stays whole.
        const codes = [...text.replaceAll("\r", "")].map((sign) => findPlainKeycode(keyboard, group, sign));
        // Decided before anything is sent: false means that no part of the text was typed, so the
        // caller can pass on the whole text in another way.
        if (mods & capsLock || !codes.every((code) => code !== undefined)) return false;
        const pause: Event = { kind: "wait", ms: typingPauseMs };
        const events = codes.flatMap((code) => [...tap("key", code), pause]);
        await play(events, signal);
        return true;
      }),
  };
}

const tap = (kind: "key" | "button", code: number): Event[] =>
  [true, false].map((isDown) => ({ kind, code, isDown }));

function eventsOf(step: InputStep, keyboard: KeyboardTables): readonly Event[] {
  switch (step.kind) {
    case "button":
      return [{ kind: "button", code: buttons[step.button], isDown: step.isDown }];
    case "wheel":
      return tap("button", wheelButtons[step.direction]);
    case "key": {
      const codes = findKeycodes(keyboard, step.key);
      if (codes.length === 0) throw new Error(`The keyboard layout has no key "${step.key}".`);
      // A key that needs Shift has several codes: down is Shift then slash, up is slash then
      // Shift.
      const ordered = step.isDown ? codes : codes.toReversed();
      return ordered.map((code) => ({ kind: "key", code, isDown: step.isDown }));
    }
    default:
      return [step];
  }
}
