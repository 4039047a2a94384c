/*
 * Takes screenshots for the model and turns the pixel positions it answers with back into screen
 * points. A capture goes through the guard, is scaled and encoded, and its area and final size are
 * kept for screenPoint, so take has to succeed once before screenPoint can work. A later
 * screenshot by another task replaces that mapping.
 */
import type { ToolContentBlock } from "../../../agent/tool.ts";
import type { Point } from "../../../desktop/computer-facilities.ts";
import type { Area } from "../../../desktop/desktop.ts";
import type { ComputerSystem } from "../systems/computer-system.ts";
import type { OwnWindowGuard } from "./own-window-guard.ts";
import { encodePicture, maxPictureWidth } from "./pictures.ts";
import type { Thumbnails } from "./thumbnails.ts";

export interface ScreenshotParts {
  readonly system: Pick<ComputerSystem, "captureScreen">;
  readonly guard: OwnWindowGuard;
  readonly thumbnails: Thumbnails;
}

/** Pictures of the main display for the model. All tasks share the mapping of the latest one. */
export class Screenshots {
  private readonly parts: ScreenshotParts;
  private latest: { readonly area: Area; readonly width: number; readonly height: number } | undefined;

  constructor(parts: ScreenshotParts) {
    this.parts = parts;
  }

  async take(label: string, signal: AbortSignal): Promise<readonly ToolContentBlock[]> {
    const { system, guard, thumbnails } = this.parts;
    const { picture, area } = await guard.lookWhileHidden(signal, () => system.captureScreen());
    // Limits the picture to one pixel per point: a 2560-pixel capture of an area 1280 wide is sent
    // at 1280, and an area 1920 wide at 1366.
    const maxWidth = Math.min(maxPictureWidth, Math.round(area.width));
    const { bytes, width, height } = await encodePicture(picture, maxWidth, { format: "jpeg", quality: 80 });
    // Set only once encoding has succeeded, so a failed attempt leaves the earlier mapping in
    // force.
    this.latest = { area, width, height };
    const data = bytes.toString("base64");
    await thumbnails.remember(data);
    return [
      {
        type: "text",
        text: `${label}\nEkran görüntüsü ${width}×${height}. Koordinatları bu görüntüye göre verin.`,
      },
      { type: "image", data, mediaType: "image/jpeg" },
    ];
  }

  /** The point on the screen for a pixel of the latest picture. */
  screenPoint({ x, y }: Point): Point {
    if (!this.latest)
      throw new Error("Önce computer_screenshot ile ekranı görün; koordinatlar o görüntüye göredir.");
    const { area, width, height } = this.latest;
    // The far edges are let through, as x equal to width is still accepted and pulled back inside
    // below.
    if (x < 0 || y < 0 || x > width || y > height) {
      throw new Error(`Koordinat görüntünün dışında (görüntü ${width}×${height}).`);
    }
    // One point further lies on the neighbouring display.
    const along = (share: number, size: number) => Math.min(Math.round(share * size), size - 1);
    // With a 1366-pixel picture of an area 1920 wide that starts at 0, x = 683 gives 960, and x =
    // 1366 gives 1919 rather than 1920.
    return { x: area.x + along(x / width, area.width), y: area.y + along(y / height, area.height) };
  }
}
