/*
 * Drives `explainCrashes` with a small hand-made desktop: the test emits the page crashes, and the
 * message box answers with a preset button. The window is a Proxy that records the name of each
 * method called on it, so the order of the steps can be compared.
 */
import { expect, test, vi } from "vitest";
import type { Desktop, DesktopWindow } from "../../desktop/desktop.ts";
import { Emitter } from "../../shared/emitter.ts";
import { explainCrashes } from "./explain-crashes.ts";
import { Problems } from "./problems.ts";

test.each([
  [0, ["hide", "reload", "focus"]],
  [1, ["hide", "destroy"]],
])(
  "after a second crash the browser's error page is hidden, and button %i decides",
  async (choice, expected) => {
    const pageGone = new Emitter<[DesktopWindow, string]>();
    const desktop = { onPageGone: pageGone.subscribe, onBrowserFailed() {}, showMessage: async () => choice };
    const steps: unknown[] = [];
    const window = new Proxy({} as DesktopWindow, { get: (_, name) => () => steps.push(name) });
    const problems = new Problems();
    explainCrashes(desktop as unknown as Desktop, problems);

    pageGone.emit(window, "crashed");
    expect(problems.list()).toMatchObject([{ kind: "window-crashed" }]);
    pageGone.emit(window, "crashed-again");
    // Only `hide` runs synchronously; the rest follows the answer of the message box.
    await vi.waitFor(() => expect(steps).toEqual(expected));
  },
);
