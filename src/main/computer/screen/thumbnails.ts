import { encodePicture } from "./pictures.ts";

/** A small copy of the last picture that an agent saw, for the step that took it. */
export class Thumbnails {
  private last: { readonly at: number; readonly thumb: string } | undefined;

  /** Takes a JPEG or PNG in base64. One that can't be read leaves the previous thumbnail in place. */
  async remember(base64: string): Promise<void> {
    try {
      const { bytes } = await encodePicture(Buffer.from(base64, "base64"), 320, {
        format: "jpeg",
        quality: 60,
      });
      this.last = { at: performance.now(), thumb: `data:image/jpeg;base64,${bytes.toString("base64")}` };
    } catch (error) {
      console.error("A thumbnail could not be made.", error);
    }
  }

  /** The time is one of `performance.now`. */
  since(time: number): string | undefined {
    return this.last && this.last.at >= time ? this.last.thumb : undefined;
  }
}
