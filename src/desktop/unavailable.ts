/** Placeholders for facilities that a desktop lacks. */
import type { Clipboard, GlobalShortcuts } from "./desktop.ts";

export const withoutShortcuts: GlobalShortcuts = {
  isAvailable: false,
  // The same answer as for an accelerator that is already taken.
  register: async () => false,
  unregister() {},
  unregisterAll() {},
};

export const withoutClipboard: Clipboard = { readText: refuse, writeText: refuse, lendText: refuse };

/**
 * Being async, it rejects instead of throwing at the call, and `never` fits all three signatures.
 */
async function refuse(): Promise<never> {
  throw new Error("This desktop has no clipboard");
}
