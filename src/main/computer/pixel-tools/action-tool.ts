/*
 * Turns one model call into a mouse or keyboard action on the desktop and answers with text, or
 * with text and a fresh picture. normalize settles the action name, then execute picks a handler
 * from the actions table and runs it inside guard.actWhileHidden. The handler converts its fields
 * to screen points, text or chords and hands them to the ComputerSystem. Coordinates arrive in
 * pixels of the latest screenshot, so one must have been taken before a point can be used.
 * Handlers keep no state of their own: what they need comes in through the Call.
 */
import { setTimeout as wait } from "node:timers/promises";
import { z } from "zod";
import type { AgentTool } from "../../../agent/tool.ts";
import { firstPart } from "../../../agent/tools/cut-text.ts";
import { defineTool } from "../../../agent/tools/define-tool.ts";
import type { Point } from "../../../desktop/computer-facilities.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { splitChords } from "../../../shared/system/key-chords.ts";
import type { Platform } from "../../../shared/system/platform.ts";
import { toolNames } from "../../../shared/threads/tool-names.ts";
import { platformWord } from "../platform-word.ts";
import type { OwnWindowGuard } from "../screen/own-window-guard.ts";
import type { Screenshots } from "../screen/screenshots.ts";
import type { ComputerSystem } from "../systems/computer-system.ts";

/**
 * Shared by all calls of one tool. What differs per call, the id and the signal, is added in Call.
 */
export interface ActionParts {
  readonly platform: Platform;
  readonly system: ComputerSystem;
  readonly screenshots: Screenshots;
  readonly guard: OwnWindowGuard;
  /** Whether the person has looked at this very call and agreed to it. */
  isApproved(toolCallId: string): boolean;
}

/**
 * One flat object serves all actions, so nothing but action is required here. Each handler checks
 * the fields it needs and names them in its error, and the defaults for seconds, direction, amount
 * and keys are set where they are read.
 */
const inputSchema = z.object({
  action: z.enum(["click", "double_click", "right_click", "move", "drag", "scroll", "type", "key", "wait"]),
  x: z.number().optional(),
  y: z.number().optional(),
  to_x: z.number().optional(),
  to_y: z.number().optional(),
  text: z.string().optional(),
  keys: z.string().optional(),
  direction: z.enum(["up", "down", "left", "right"]).optional(),
  amount: z.number().optional(),
  seconds: z.number().optional(),
  screenshot: z.boolean().optional(),
});
type Input = z.infer<typeof inputSchema>;

/**
 * The signal is not the tool call's own but the one that guard.actWhileHidden passes on, so a
 * handler must give this one to every system call it makes.
 */
interface Call extends ActionParts {
  readonly toolCallId: string;
  readonly signal: AbortSignal;
}

/** The program has to show what the action did before the picture is taken. */
const reactionMs = 450;

/**
 * The description is built once per platform, so the key examples match the modifier that the
 * person's keyboard has.
 */
export function actionTool(parts: ActionParts): AgentTool {
  const { platform, system, screenshots, guard } = parts;
  const keyExamples =
    platform === "darwin" ? '"cmd+c", "return", "cmd+shift+4"' : '"ctrl+c", "return", "win+r"';
  return defineTool({
    name: toolNames.computerAction,
    description:
      `Control the user's ${platformWord(platform)} with the mouse and keyboard, like a person. Actions: click, ` +
      "double_click, right_click, move, drag (x,y → to_x,to_y), scroll (direction up/down/left/right, amount in " +
      `lines), type (text), key (keys such as ${keyExamples}), wait (seconds). Coordinates are pixels of the latest ` +
      "computer_screenshot. After the action a new screenshot is returned unless screenshot is false. Never use it " +
      "on CAPTCHAs, password or payment fields, or to confirm purchases, payments, sends or deletions: call " +
      "request_user_takeover instead.",
    input: inputSchema,
    // An input that is not an object becomes {} and fails like one without an action, with an
    // empty name in the message. Only action is judged here; the other fields pass through
    // unchanged.
    normalize(input) {
      const fields = isRecord(input) ? input : {};
      const isKnown = inputSchema.shape.action.safeParse(fields.action).success;
      if (!isKnown) throw new Error(`Bilinmeyen işlem "${fields.action ?? ""}".`);
      return fields;
    },
    // The order matters: control of the system is required before the windows are hidden, and the
    // picture comes after the handler has finished. An error in a handler skips the picture.
    async execute(input, { toolCallId, signal }) {
      let result: string;
      // Waiting touches neither mouse nor keyboard, so it needs no control and hides no windows.
      // It also has no entry in actions.
      if (input.action === "wait") result = await pause(input, signal);
      else {
        const act = actions[input.action];
        await system.requireControl();
        // The handler gets the guard's signal, so the action can be cut short for the guard's
        // reasons too. The steps after it go back to the call's own signal.
        result = await guard.actWhileHidden(signal, (hidden) =>
          act(input, { ...parts, toolCallId, signal: hidden }),
        );
      }
      // Only an explicit false skips the picture; a missing field counts as true.
      if (input.screenshot === false) return result;
      await wait(reactionMs, undefined, { signal });
      return screenshots.take(result, signal);
    },
  });
}

const clamp = (value: number, least: number, most: number) => Math.min(most, Math.max(least, value));

/**
 * Seconds are held between 0.1 and 30, so 0 waits 100 ms and 100 waits half a minute. The answer
 * gives the clamped time, which tells the model when its wish was cut.
 */
async function pause({ seconds = 1 }: Input, signal: AbortSignal): Promise<string> {
  const waited = clamp(seconds, 0.1, 30);
  await wait(waited * 1000, undefined, { signal });
  return `${waited} sn beklendi.`;
}

/**
 * Compares with undefined because 0 is a valid coordinate at the left or top edge. screenPoint
 * also refuses points outside the picture.
 */
function pointOf({ action, x, y }: Input, { screenshots }: Call): Point {
  if (x === undefined || y === undefined) throw new Error(`${action} için x ve y gerekli.`);
  return screenshots.screenPoint({ x, y });
}

/** Returns what the model is told. */
type Action = (input: Input, call: Call) => Promise<string>;

/**
 * Builds the three click handlers. The point is converted first and then judged by the guard,
 * which works in screen coordinates, while the answer repeats the picture coordinates that the
 * model sent.
 */
const click =
  (done: string, button: "left" | "right", count: number): Action =>
  async (input, call) => {
    const at = await call.guard.requireOutside(pointOf(input, call));
    await call.system.sendPointer({ kind: "click", at, button, count }, call.signal);
    return `${done} (${input.x}, ${input.y}).`;
  };

/**
 * The Record type makes the compiler demand a handler for each action in the schema except wait.
 */
const actions: Readonly<Record<Exclude<Input["action"], "wait">, Action>> = {
  click: click("Tıklandı", "left", 1),
  double_click: click("Çift tıklandı", "left", 2),
  right_click: click("Sağ tıklandı", "right", 1),

  async move(input, call) {
    await call.system.sendPointer({ kind: "move", to: pointOf(input, call) }, call.signal);
    return `Fare (${input.x}, ${input.y}) noktasına taşındı.`;
  },

  // Both ends are converted and pass the guard before anything is sent, so a refused end point
  // never leaves a button held down halfway.
  async drag(input, call) {
    const { guard, screenshots, system, signal } = call;
    const { x, y, to_x: toX, to_y: toY } = input;
    const from = await guard.requireOutside(pointOf(input, call));
    if (toX === undefined || toY === undefined) throw new Error("drag için to_x ve to_y gerekli.");
    const to = await guard.requireOutside(screenshots.screenPoint({ x: toX, y: toY }));
    const count = 12;
    // Twelve evenly spaced points, without the start and with the exact end. From (0, 0) to (120,
    // 60) the first is (10, 5) and the last (120, 60).
    const through = Array.from({ length: count }, (_, index) => ({
      x: Math.round(from.x + ((to.x - from.x) * (index + 1)) / count),
      y: Math.round(from.y + ((to.y - from.y) * (index + 1)) / count),
    }));
    await system.sendPointer({ kind: "drag", from, through }, signal);
    return `Sürüklendi (${x}, ${y}) → (${toX}, ${toY}).`;
  },

  // Without both x and y the point stays undefined, so a lone x is ignored rather than refused.
  // Lines are rounded and then clamped: 0 becomes 1 and 100 becomes 50.
  async scroll({ x, y, direction = "down", amount = 5 }, { screenshots, system, signal }) {
    const lines = clamp(Math.round(amount), 1, 50);
    const at = x === undefined || y === undefined ? undefined : screenshots.screenPoint({ x, y });
    await system.sendPointer({ kind: "scroll", at, direction, lines }, signal);
    return `Kaydırıldı: ${direction} ${lines} satır.`;
  },

  // The text is cut and checked before the guard is asked, so an empty call disturbs no window.
  // The guard's note, empty in the usual case, ends the answer so that the model learns what was
  // done to let the keys through.
  async type(input, { guard, system, isApproved, toolCallId, signal }) {
    const text = firstPart(input.text ?? "", 5_000);
    if (text === "") throw new Error("type için text gerekli.");
    const note = await guard.requireKeyboardElsewhere(isApproved(toolCallId), signal);
    const isPasted = (await system.typeText(text, signal)) === "paste";
    // Counts the text after the cut, so 6000 characters sent are reported as 5000 and the model
    // can tell that the rest is missing.
    return `${text.length} karakter yazıldı${isPasted ? " (pano ile; panonun önceki içeriği geri yüklendi)" : ""}.${note}`;
  },

  // At most 20 chords are pressed per call, and the answer lists just those.
  async key({ keys = "" }, { guard, system, isApproved, toolCallId, signal }) {
    const chords = splitChords(keys).slice(0, 20);
    if (chords.length === 0) throw new Error('key için keys gerekli, örnek "cmd+s" ya da "return".');
    const note = await guard.requireKeyboardElsewhere(isApproved(toolCallId), signal);
    // map prepares all chords before the loop presses the first. In "ctrl+a, hyper+a" the unknown
    // modifier therefore throws while nothing has been pressed yet. The check inside the loop
    // passes false, so approval counts only for the guard call above it.
    for (const press of chords.map((chord) => system.prepareChord(chord))) {
      // The previous chord may have switched to one of our windows.
      await guard.requireKeyboardElsewhere(false, signal);
      await press(signal);
    }
    return `Basıldı: ${chords.join(", ")}.${note}`;
  },
};
