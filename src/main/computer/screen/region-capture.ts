/*
 * Lets the person select part of the screen and returns it as a PNG data URL with its byte count
 * and a file name. The system's captureRegion decides when the selection starts, through the
 * select callback, and the window in the way is hidden just before that. An outcome without a
 * picture goes back to the caller unchanged.
 */
import { setTimeout as wait } from "node:timers/promises";
import type { DesktopWindow } from "../../../desktop/desktop.ts";
import type { RegionCaptureResult } from "../../../shared/system/computer.ts";
import { translate } from "../../../shared/texts/translate.ts";
import type { ComputerSystem } from "../systems/computer-system.ts";
import { encodePicture, maxPictureWidth } from "./pictures.ts";

const hidingMs = 180;

/** A window that stands in the way is hidden while the person selects. */
export type CaptureRegion = (
  inTheWay?: Pick<DesktopWindow, "isVisible" | "hide" | "focus">,
) => Promise<RegionCaptureResult>;

/** One selection at a time. */
export function createRegionCapture(system: Pick<ComputerSystem, "captureRegion">): CaptureRegion {
  // Checked and set before the first await, so a second call rejects at once instead of starting
  // another selection.
  let isBusy = false;
  return async (inTheWay) => {
    if (isBusy) throw new Error(translate("core.computer.regionBusy"));
    isBusy = true;
    try {
      // The UTC time of the call, not of the finished selection: 14:03:27 becomes 14-03-27.
      const time = new Date().toISOString().slice(11, 19).replaceAll(":", "-");
      const outcome = await system.captureRegion(async (select) => {
        if (!inTheWay?.isVisible) return select();
        inTheWay.hide();
        await wait(hidingMs);
        // The window gets the focus again even when the selection fails.
        return select().finally(() => inTheWay.focus());
      });
      if (!("picture" in outcome)) return outcome;
      const { bytes } = await encodePicture(outcome.picture, maxPictureWidth, { format: "png" });
      const dataUrl = `data:image/png;base64,${bytes.toString("base64")}`;
      return { dataUrl, bytes: bytes.length, name: `ekran-alani-${time}.png` };
    } finally {
      isBusy = false;
    }
  };
}
