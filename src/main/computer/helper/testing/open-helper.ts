/*
 * Builds a private desktop for tests, made of a display, a message bus, accessibility and a
 * clipboard, and creates helpers on it. The native sources are read from disk once, when the
 * module loads, and are handed to each helper. Helpers are remembered as they are created, so that
 * closing the desktop can stop them before the display and bus they depend on go away.
 */
import { readdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { startAccessibility } from "../../../../../tests/support/accessible-desktop.ts";
import { openPrivateBus } from "../../../../../tests/support/private-bus.ts";
import { openPrivateDisplay } from "../../../../../tests/support/private-display.ts";
import { openClipboard } from "../../../../desktop/linux/clipboard.ts";
import { X11Display } from "../../../../desktop/linux/x11-display.ts";
import { ComputerHelper, type ComputerHelperOptions } from "../computer-helper.ts";
import type { NativeFiles } from "../native-sources.ts";

const nativeFolder = join(import.meta.dirname, "../../../../../native/helper");

/** Read from the disk, so that this also serves where nothing is bundled. Includes those for tests. */
export const nativeFiles: NativeFiles = Object.fromEntries(
  readdirSync(nativeFolder, { recursive: true, encoding: "utf8" })
    .filter((path) => /\.(?:cs|sh|ps1)$/.test(path))
    .map((path) => [path, readFileSync(join(nativeFolder, path), "utf8")]),
);

export type HelperDesktop = Awaited<ReturnType<typeof openHelperDesktop>>;

/** A private desktop on which real helpers can run. Closing it stops them. */
export async function openHelperDesktop(size?: string) {
  const [display, bus] = await Promise.all([openPrivateDisplay(size), openPrivateBus()]);
  const desktop = await startAccessibility(bus, display.name);
  const x11 = await X11Display.open({ DISPLAY: display.name });
  const clipboard = openClipboard(x11);
  const helpers: ComputerHelper[] = [];
  return {
    ...desktop,
    folder: bus.folder,
    clipboard,
    // Given options come last and replace the defaults, so a test can swap the environment or the
    // clipboard and keep the rest.
    createHelper(options: Partial<ComputerHelperOptions> = {}): ComputerHelper {
      const helper = new ComputerHelper({
        platform: "linux",
        release: "",
        env: desktop.env,
        userData: bus.folder,
        bundleFolders: [],
        ownProcessIds: () => [process.pid],
        hasX11: async () => true,
        clipboard,
        loadFiles: async () => nativeFiles,
        ...options,
      });
      helpers.push(helper);
      return helper;
    },
    async close() {
      // Helpers stop first, while the display and the bus still exist for them to shut down on.
      await Promise.all(helpers.map((helper) => helper.stop()));
      x11?.close();
      await bus.close();
      await display.close();
    },
  };
}
