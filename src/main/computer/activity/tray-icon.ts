import { PNG } from "pngjs";

const [width, height] = [64, 40];
const blue = [47, 109, 246];

/** A PNG: a blue badge with the white outline of a monitor on its stand. */
export function drawComputerTrayIcon(): Uint8Array {
  const picture = new PNG({ width, height });
  for (let row = 0; row < height; row++) {
    for (let column = 0; column < width; column++) {
      /** How much of the pixel a rounded box covers whose middle lies on the picture's middle column. */
      const box = (middleY: number, halfWidth: number, halfHeight: number, radius: number) => {
        const x = Math.abs(column + 0.5 - width / 2) - (halfWidth - radius);
        const y = Math.abs(row + 0.5 - middleY) - (halfHeight - radius);
        const distance = Math.hypot(Math.max(x, 0), Math.max(y, 0)) + Math.min(Math.max(x, y), 0) - radius;
        return Math.min(1, Math.max(0, 0.5 - distance));
      };
      const badge = box(20, 31.5, 19.5, 10.8);
      const outline = Math.min(box(17.4, 20, 11.4, 3), 1 - box(17.4, 16.72, 8.12, 1.2));
      const white = Math.max(outline, box(32, 7.6, 1.6, 1.4));
      const colour = [...blue.map((level) => level * (1 - white) + 255 * white), 255 * badge];
      picture.data.set(colour.map(Math.round), 4 * (row * width + column));
    }
  }
  return PNG.sync.write(picture);
}
