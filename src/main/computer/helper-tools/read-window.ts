/*
 * Asks the helper for the state of a window and turns the reply into text and picture blocks, or
 * into elements with their frames. Both reads go through getWindowState, which notes the scale of
 * a picture in the shared WindowScales as soon as one arrives. Coordinates from a later step are
 * converted with that scale, so reads and steps must share one WindowScales. Until a picture has
 * been read, the scale is 1 and coordinates count as window points.
 */
import type { ToolContentBlock } from "../../../agent/tool.ts";
import type { Message } from "../helper/connection.ts";
import {
  type HelperAppSummary,
  type HelperElement,
  type WindowPicture,
  type WindowStateReply,
  type WindowTarget,
  windowState,
} from "./helper-records.ts";
import type { HelperUse } from "./running-apps.ts";

/** For each window, the picture pixels per window point of the last picture that a model has seen of it. */
export class WindowScales {
  private readonly scales = new Map<string, number>();

  remember(target: WindowTarget, { id, screenshot }: WindowStateReply): void {
    // A reply without a scale, or with one that is zero or negative, is stored as 1, so that
    // scaling can't collapse coordinates to zero or mirror them.
    const { scale = 1 } = screenshot ?? {};
    this.scales.set(windowKey(target, id), scale > 0 ? scale : 1);
  }

  /** `id` is that of the window which the target stands for at present. */
  of(target: WindowTarget, id: string | undefined): number {
    return this.scales.get(windowKey(target, id)) ?? 1;
  }

  /** For a target in an app whose windows have just been listed. */
  in({ windows }: HelperAppSummary, target: WindowTarget): number {
    // The target's own id comes first. Window 0 has none, so the id comes from the list: the entry
    // at that position, or else the first.
    return this.of(target, target.window_id ?? (windows[target.window] ?? windows[0])?.id);
  }
}

/**
 * With an id, the scale follows the window when its place in the list changes. Without one,
 * process 412 and window 0 give "412:0".
 */
const windowKey = ({ pid, window }: WindowTarget, id: string | undefined) => id ?? `${pid}:${window}`;

export interface WindowUse extends HelperUse {
  readonly scales: WindowScales;
  rememberThumbnail(base64: string): Promise<void>;
}

export interface ReadOptions {
  readonly screenshot?: boolean;
  readonly maxElements?: number;
  readonly diff?: boolean;
}

/** A picture in the reply becomes the one that the window's coordinates refer to. */
export async function getWindowState(
  use: WindowUse,
  target: WindowTarget,
  params: Message,
): Promise<WindowStateReply> {
  const options = { timeoutMs: 30_000, signal: use.signal };
  const state = windowState.parse(
    await use.helper.call("get_window_state", { ...target, ...params }, options),
  );
  // A reply without a picture leaves the earlier scale alone, because the model still counts in
  // pixels of the picture it saw last.
  if (state.screenshot) {
    use.scales.remember(target, state);
    await use.rememberThumbnail(state.screenshot.data);
  }
  return state;
}

export async function readWindowState(
  use: WindowUse,
  target: WindowTarget,
  { screenshot = false, maxElements, diff = true }: ReadOptions,
): Promise<readonly ToolContentBlock[]> {
  // A limit that is undefined or 0 is left out of the request altogether.
  const params = { tree: true, screenshot, diff, ...(maxElements && { max_elements: maxElements }) };
  const state = await getWindowState(use, target, params);
  const text = `${headerOf(state, target)}\n${state.tree}`;
  return [{ type: "text", text }, ...(state.screenshot ? [imageBlock(state.screenshot)] : [])];
}

/** With frames in the pixels of the window's last picture. */
export async function readElements(
  use: WindowUse,
  target: WindowTarget,
  maxElements: number,
): Promise<readonly HelperElement[]> {
  const { id, items } = await getWindowState(use, target, {
    tree: true,
    structured: true,
    max_elements: maxElements,
  });
  // The id comes from this reply, since window 0 may be another window than at the last read. With
  // a scale of 2, the frame [10, 20, 100, 30] becomes [20, 40, 200, 60].
  const scale = use.scales.of(target, id);
  if (scale === 1) return items;
  return items.map((item) =>
    item.frame ? { ...item, frame: item.frame.map((side) => Math.round(side * scale)) } : item,
  );
}

export const imageBlock = ({ data, mediaType }: WindowPicture): ToolContentBlock => ({
  type: "image",
  data,
  mediaType,
});

export const textsOf = (blocks: readonly ToolContentBlock[]): string =>
  blocks.flatMap((block) => (block.type === "text" ? [block.text] : [])).join("\n");

function headerOf(state: WindowStateReply, target: WindowTarget): string {
  const { window = target.window, title, size, elements, truncated, screenshot, diff } = state;
  return [
    `Window ${window} "${title}"`,
    size && ` (${size.join("×")} points; coordinates are relative to the window's top-left)`,
    ` · ${elements} elements`,
    truncated && " (more not shown)",
    screenshot && ` · screenshot ${screenshot.width}×${screenshot.height} px: give x/y in screenshot pixels`,
    diff && " · changes only (computer_state with full: true shows everything)",
  ]
    .filter(Boolean)
    .join("");
}
