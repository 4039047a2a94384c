/*
 * Decodes a picture with sharp, whether an encoded file or raw RGB pixels, and gives back its size
 * or a smaller PNG or JPEG copy.
 */
import type { Picture } from "../systems/computer-system.ts";

export interface EncodedPicture {
  readonly bytes: Buffer;
  readonly width: number;
  readonly height: number;
}

/** The widest picture that a model gets. */
export const maxPictureWidth = 1366;

/** Scales the picture down to the width, never up. The work happens off the main thread. */
export async function encodePicture(
  picture: Picture,
  maxWidth: number,
  encoding: { readonly format: "png" } | { readonly format: "jpeg"; readonly quality: number },
): Promise<EncodedPicture> {
  // The height follows the width: 2732×1536 with a limit of 1366 becomes 1366×768, while a picture
  // 800 wide stays 800.
  const scaled = (await load(picture)).resize({ width: maxWidth, withoutEnlargement: true });
  const encoder = encoding.format === "png" ? scaled.png() : scaled.jpeg({ quality: encoding.quality });
  // The size in info is the one after scaling, which coordinate mapping depends on.
  const { data, info } = await encoder.toBuffer({ resolveWithObject: true });
  return { bytes: data, width: info.width, height: info.height };
}

export const pictureSize = async (picture: Picture): Promise<{ width: number; height: number }> =>
  (await load(picture)).metadata();

async function load(picture: Picture) {
  const { default: sharp } = await import("sharp");
  if (picture instanceof Uint8Array) return sharp(picture);
  const { rgb, width, height } = picture;
  // Raw pixels carry no header, so sharp must be told their layout: three bytes a pixel.
  return sharp(rgb, { raw: { width, height, channels: 3 } });
}
