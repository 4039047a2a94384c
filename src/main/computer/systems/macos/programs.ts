/** Functions whose text osascript runs. Each uses nothing but its argument and the globals declared here. */

// biome-ignore lint/suspicious/noExplicitAny: the Objective-C bridge makes up its members when they are used.
type Dynamic = any;
declare const $: Dynamic;
declare const ObjC: Dynamic;
declare const Application: (name: string) => Dynamic;
declare const delay: (seconds: number) => void;

interface At {
  readonly x: number;
  readonly y: number;
}

export type MacEventStep =
  | ({ readonly op: "move" | "drag" } & At)
  /** Button 0 is the left one, 1 the right one. */
  | ({ readonly op: "down" | "up"; readonly button: 0 | 1; readonly clicks: number } & At)
  /** In lines. Positive is up and left. */
  | { readonly op: "scroll"; readonly dy: number; readonly dx: number }
  | { readonly op: "key"; readonly code: number; readonly flags: number }
  | { readonly op: "wait"; readonly s: number };

export function postEvents(steps: readonly MacEventStep[]): void {
  ObjC.import("CoreGraphics");
  const [hidTap, clickStateField, lineUnit] = [0, 1, 1];
  const types = { move: [5], drag: [6], down: [1, 3], up: [2, 4] };
  const postMouse = (op: keyof typeof types, { x, y }: At, button = 0, clicks = 0) => {
    const event = $.CGEventCreateMouseEvent(null, types[op][button], { x, y }, button);
    if (clicks > 0) $.CGEventSetIntegerValueField(event, clickStateField, clicks);
    $.CGEventPost(hidTap, event);
  };
  let held: (At & { readonly button: number }) | undefined;
  try {
    for (const step of steps) {
      if (step.op === "wait") delay(step.s);
      else if (step.op === "scroll") {
        $.CGEventPost(hidTap, $.CGEventCreateScrollWheelEvent2(null, lineUnit, 2, step.dy, step.dx, 0));
      } else if (step.op === "key") {
        for (const isDown of [true, false]) {
          const event = $.CGEventCreateKeyboardEvent(null, step.code, isDown);
          $.CGEventSetFlags(event, step.flags);
          $.CGEventPost(hidTap, event);
        }
      } else if (step.op === "down" || step.op === "up") {
        postMouse(step.op, step, step.button, step.clicks);
        held = step.op === "down" ? step : undefined;
      } else postMouse(step.op, step);
    }
  } finally {
    if (held) postMouse("up", held, held.button, 1);
  }
}

export function typeKeys(text: string): void {
  const events = Application("System Events");
  const returnKey = 36;
  text.split("\n").forEach((line, index) => {
    if (index > 0) events.keyCode(returnKey);
    if (line !== "") events.keystroke(line);
  });
}

export function pasteText(text: string): void {
  ObjC.import("AppKit");
  const board = $.NSPasteboard.generalPasteboard;
  const saved = (ObjC.unwrap(board.pasteboardItems) ?? []).map((item: Dynamic) => {
    const copy = $.NSPasteboardItem.alloc.init;
    for (const type of ObjC.unwrap(item.types)) {
      const data = item.dataForType(type);
      if (!data.isNil()) copy.setDataForType(data, type);
    }
    return copy;
  });
  // The bridge calls a method without arguments when it is read.
  const clear = () => Number(board.clearContents);
  try {
    clear();
    board.setStringForType(text, $.NSPasteboardTypeString);
    Application("System Events").keystroke("v", { using: "command down" });
    delay(0.35);
  } finally {
    clear();
    if (saved.length > 0) board.writeObjects($(saved));
  }
}

export function readScreenSize(): { readonly width: number; readonly height: number } {
  ObjC.import("AppKit");
  // The first screen is the main display; `mainScreen` is whichever has the keyboard.
  const { width, height } = $.NSScreen.screens.objectAtIndex(0).frame.size;
  return { width, height };
}

export function isAccessibilityTrusted(shouldPrompt: boolean): boolean {
  ObjC.import("Foundation");
  ObjC.import("ApplicationServices");
  ObjC.bindFunction("AXIsProcessTrustedWithOptions", ["bool", ["id"]]);
  return $.AXIsProcessTrustedWithOptions($({ AXTrustedCheckOptionPrompt: shouldPrompt }));
}

/** Asking also makes macOS list the application under Screen Recording. */
export function hasScreenAccess(shouldAsk: boolean): boolean {
  ObjC.import("CoreGraphics");
  const name = shouldAsk ? "CGRequestScreenCaptureAccess" : "CGPreflightScreenCaptureAccess";
  ObjC.bindFunction(name, ["bool", []]);
  return $[name]();
}

/** Returns an AVAuthorizationStatus. When it asks, it waits for the person to decide. */
export function readMicrophoneAccess(shouldAsk: boolean): number {
  ObjC.import("AVFoundation");
  const [device, audio, undecided] = [$.NSClassFromString("AVCaptureDevice"), "soun", 0];
  const read = () => Number(device.authorizationStatusForMediaType(audio));
  if (shouldAsk && read() === undecided) {
    device.requestAccessForMediaTypeCompletionHandler(audio, () => {});
    while (read() === undecided) delay(0.2);
  }
  return read();
}
