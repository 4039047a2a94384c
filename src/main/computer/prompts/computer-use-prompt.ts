/*
 * Joins the general rules with the notes for one platform, chosen by whether the helper is in use.
 */
import type { Platform } from "../../../shared/system/platform.ts";
import { linuxComputerNotes, linuxHelperGuide } from "./linux.ts";
import { macHelperGuide, macKeyboardGuide, macPixelNotes } from "./macos.ts";
import { computerUseRules } from "./rules.ts";
import { windowsHelperGuide, windowsKeyboardGuide, windowsPixelNotes } from "./windows.ts";

/**
 * The Linux notes stand in both lists because they hold with and without the helper.
 */
const platformTexts: { readonly [Name in Platform]?: { pixels: string[]; helper: string[] } } = {
  darwin: { pixels: [macPixelNotes], helper: [macHelperGuide, macKeyboardGuide] },
  win32: { pixels: [windowsPixelNotes], helper: [windowsHelperGuide, windowsKeyboardGuide] },
  linux: { pixels: [linuxComputerNotes], helper: [linuxComputerNotes, linuxHelperGuide] },
};

/** Tells the model how to work on this system, with or without the computer helper. */
export function computerUsePrompt(platform: Platform, { helper = false } = {}): string {
  // A platform without an entry gets the general rules alone. The empty line between blocks keeps
  // the sections apart.
  return [computerUseRules, ...(platformTexts[platform]?.[helper ? "helper" : "pixels"] ?? [])].join("\n\n");
}
