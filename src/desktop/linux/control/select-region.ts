/*
 * Lets the person drag out a rectangle and returns it, or undefined when they cancel. Event
 * handlers are set up first, then keyboard and pointer are grabbed, and the function waits on one
 * promise that the handlers or the abort signal settle. During the drag, four thin windows serve
 * as the outline. However it ends, the handlers, grabs, cursor and windows are given up again.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { Point } from "../../computer-facilities.ts";
import type { Area } from "../../desktop.ts";
import { findKeycodes, readKeyboard } from "../keyboard.ts";
import type { X11Display } from "../x11-display.ts";

/**
 * Button press, button release and pointer motion: the pointer events that the handlers below rely
 * on.
 */
const pointerEvents = (1 << 2) | (1 << 3) | (1 << 6);
const asynchronous = 1;
const leftButton = 1;
const crosshairGlyph = 34;
const outline = { colour: 0x2f6df6, width: 2 };

/** Takes over pointer and keyboard while the person drags a rectangle. Escape and the other buttons cancel. */
export async function selectRegion(display: X11Display, signal: AbortSignal): Promise<Area | undefined> {
  const { client, root } = display;
  const [escapeKey] = findKeycodes(await readKeyboard(display), "Escape");
  const cursor = createCrosshair(display);
  // One window for each side. They are created unmapped, so nothing shows until the first motion
  // with the left button down.
  const edges = [0, 1, 2, 3].map(() => client.AllocID());
  const look = { overrideRedirect: 1, backgroundPixel: outline.colour };
  for (const edge of edges) client.CreateWindow(edge, root, 0, 0, 1, 1, 0, 0, 0, 0, look);
  const draw = (area: Area) =>
    edgesAround(area).forEach((place, index) => {
      const edge = edges[index] ?? 0;
      client.ConfigureWindow(edge, place);
      client.MapWindow(edge);
    });

  const subscriptions: (() => void)[] = [];
  // The first call of `resolve` decides; later ones have no effect, so the handlers needn't check
  // whether the selection is over.
  const selected = new Promise<Area | undefined>((resolve) => {
    let start: Point | undefined;
    const cancel = () => resolve(undefined);
    // A signal that was aborted earlier fires no event any more, so it has to be asked.
    if (signal.aborted) cancel();
    signal.addEventListener("abort", cancel);
    subscriptions.push(
      () => signal.removeEventListener("abort", cancel),
      display.onEvent("KeyPress", ({ keycode }) => keycode === escapeKey && cancel()),
      display.onEvent("ButtonPress", ({ keycode, rootx, rooty }) => {
        // The drag starts here. Buttons above 3 are the wheel and are ignored, so scrolling by
        // accident cancels nothing.
        if (keycode === leftButton) start = { x: rootx, y: rooty };
        else if (keycode <= 3) cancel();
      }),
      display.onEvent("MotionNotify", ({ rootx, rooty }) => start && draw(between(start, rootx, rooty))),
      display.onEvent("ButtonRelease", ({ keycode, rootx, rooty }) => {
        // A release without a start belongs to a press from before the grab, such as the click
        // that opened the selection.
        if (keycode !== leftButton || !start) return;
        const area = between(start, rootx, rooty);
        // A click without a drag has no width or height and counts as cancelled.
        resolve(area.width > 0 && area.height > 0 ? area : undefined);
      }),
    );
  });
  // The grabs are inside the block too: if the second one fails, the keyboard is still released.
  try {
    await grab(() =>
      display.ask((reply) => client.GrabKeyboard(root, 0, 0, asynchronous, asynchronous, reply)),
    );
    await grab(() =>
      display.ask((reply) =>
        client.GrabPointer(root, 0, pointerEvents, asynchronous, asynchronous, 0, cursor, 0, reply),
      ),
    );
    return await selected;
  } finally {
    for (const unsubscribe of subscriptions) unsubscribe();
    display.post(() => {
      // Time 0 means the current time to the server.
      client.UngrabPointer(0);
      client.UngrabKeyboard(0);
      client.FreeCursor(cursor);
      for (const edge of edges) client.DestroyWindow(edge);
    });
  }
}

/** The click or the shortcut that started the selection may still hold a grab. */
async function grab(attempt: () => Promise<number>): Promise<void> {
  const success = 0;
  // 100 tries with 20 ms between them: gives up after about two seconds, plus the time for the
  // replies.
  for (let tries = 0; tries < 100; tries++) {
    if ((await attempt()) === success) return;
    await wait(20);
  }
  throw new Error("Another program holds the mouse or the keyboard");
}

function createCrosshair({ client }: X11Display): number {
  const [font, cursor] = [client.AllocID(), client.AllocID()];
  const grey = (level: number) => ({ R: level, G: level, B: level });
  client.OpenFont(font, "cursor");
  // In the cursor font each shape is followed by its mask, hence the + 1. The cross is black with
  // a white rim, to show on dark and light.
  client.CreateGlyphCursor(cursor, font, font, crosshairGlyph, crosshairGlyph + 1, grey(0), grey(0xffff));
  // The cursor stays valid without the font.
  client.CloseFont(font);
  return cursor;
}

/**
 * Works for a drag in any direction: from (50, 40) to (10, 60) gives x 10, y 40, width 40 and
 * height 20.
 */
const between = (start: Point, x: number, y: number): Area => ({
  x: Math.min(start.x, x),
  y: Math.min(start.y, y),
  width: Math.abs(start.x - x),
  height: Math.abs(start.y - y),
});

/** Outside the area, so that they never end up in its picture. */
function edgesAround({ x, y, width, height }: Area): readonly Area[] {
  // For an area at (100, 100) of 50 by 30, the top edge is at (98, 98) and 54 wide, the bottom one
  // at y 130, and the right one at x 150. The extra 4 fill the corners.
  const line = outline.width;
  const across = { x: x - line, width: width + 2 * line, height: line };
  const down = { y: y - line, width: line, height: height + 2 * line };
  return [
    { ...across, y: y - line },
    { ...across, y: y + height },
    { ...down, x: x - line },
    { ...down, x: x + width },
  ];
}
