/** The facilities of a desktop that lacks them. */
import type { Clipboard, GlobalShortcuts } from "./desktop.ts";

export const withoutShortcuts: GlobalShortcuts = {
  isAvailable: false,
  register: async () => false,
  unregister() {},
  unregisterAll() {},
};

export const withoutClipboard: Clipboard = { readText: refuse, writeText: refuse, lendText: refuse };

async function refuse(): Promise<never> {
  throw new Error("This desktop has no clipboard");
}
