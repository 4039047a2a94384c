import type { Platform } from "../../shared/system/platform.ts";

/** What descriptions of tools call the person's computer. */
export const platformWord = (platform: Platform): string =>
  platform === "win32" ? "Windows PC" : platform === "darwin" ? "Mac" : "Linux computer";
