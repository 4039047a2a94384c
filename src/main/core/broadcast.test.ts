/*
 * Checks to whom messages go and when, with windows and a desktop that are plain objects. The
 * desktop notes each push as the windows followed by the message, in one list. Where a test puts
 * its own notes into that list as well, the order between windows and services can be read from
 * it.
 */
import { expect, test } from "vitest";
import type { DesktopWindow } from "../../desktop/desktop.ts";
import { createUpdates, sendCommand, sendMenuCommand } from "./broadcast.ts";

/**
 * The caller fires the listeners by `listen`, which stands for the page starting to listen.
 */
function openWindow(state: Partial<DesktopWindow> = {}) {
  const listeners = new Set<() => void>();
  const window = {
    isListening: true,
    isFocused: false,
    // The name of the event is ignored, so each listener runs on `listen`, whatever it was
    // registered for. The returned function removes it again.
    on: (_: string, listener: () => void) => {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
    ...state,
  } as DesktopWindow;
  // The copy lets a listener remove itself during the run without disturbing the loop.
  return { window, listen: () => [...listeners].map((listener) => listener()) };
}

function openDesktop() {
  const pushed: unknown[] = [];
  // The windows are spread into the entry, so a push to no window would leave the message alone in
  // it.
  const push = (windows: Iterable<DesktopWindow>, message: unknown) => pushed.push([...windows, message]);
  return { desktop: { push: (...args: Parameters<typeof push>) => void push(...args) }, pushed };
}

test("a window that is just opening gets its command once, when its page listens", () => {
  const { desktop, pushed } = openDesktop();
  const { window, listen } = openWindow({ isListening: false });
  sendCommand(desktop, window, "open-thread-a");
  // Nothing may be pushed yet, since the page could not receive it.
  expect(pushed).toEqual([]);
  listen();
  // The second call shows that the listener was removed after the first, or the command would
  // arrive twice.
  listen();
  expect(pushed).toEqual([[window, { type: "command", name: "open-thread-a" }]]);
});

test("a menu command goes to the focused window, or to the main one", () => {
  const { desktop, pushed } = openDesktop();
  const main = openWindow().window;
  const focused = openWindow({ isFocused: true }).window;
  // The focused window wins although the main one comes first in the set.
  sendMenuCommand(desktop, { all: new Set([main, focused]), main, quick: undefined }, "new-tab");
  // Here no window has the focus, so the main one is the fallback.
  sendMenuCommand(desktop, { all: new Set([main]), main, quick: undefined }, "new-tab");
  expect(pushed).toEqual([
    [focused, { type: "command", name: "new-tab" }],
    [main, { type: "command", name: "new-tab" }],
  ]);
});

test("every open window gets a message before the services that follow it", () => {
  const { desktop, pushed } = openDesktop();
  const main = openWindow({ isOpen: true }).window;
  const closed = openWindow({ isOpen: false }).window;
  const { broadcast, onUpdate } = createUpdates(desktop, {
    all: new Set([main, closed]),
    main,
    quick: undefined,
  });
  // The listener notes the bare type in the same list, so its place after the push proves the
  // order.
  onUpdate(({ type }) => pushed.push(type));
  const request = { approvalId: "a", threadId: "t", toolCallId: "c", toolName: "run", input: {} };
  // The closed window is in the set too, but must not appear in the pushes.
  broadcast({ type: "approval", request });
  broadcast({ type: "threads", threads: [] });
  expect(pushed).toEqual([
    [main, { type: "approval", request }],
    "approval",
    [main, { type: "threads", threads: [] }],
    "threads",
  ]);
});
