/*
 * Finds new windows of another program by its process id, then shows, hides, activates and
 * restyles them through Win32. catchNext compares the current top-level windows with those it saw
 * at the start and wraps the first ordinary new one. Reads use the main thread's calls, while
 * changes go through a queue that each window owns and on to callAsync.
 */
import { setTimeout as wait } from "node:timers/promises";
import { createQueue } from "../../shared/queue.ts";
import type { Area } from "../desktop.ts";
import type { SystemWindow, WindowSystem } from "../window-system.ts";
import { toArea } from "./screen.ts";
import type { Win32 } from "./win32/win32.ts";

const fields = { owner: -8, style: -16 };
const styles = { maximiseBox: 0x10000, minimiseBox: 0x20000, systemMenu: 0x80000 };
/**
 * showAsItWas shows a window without activating it, so the focus stays where it is.
 */
const showCommands = { hide: 0, showAsItWas: 8, restore: 9 };
const positionFlags = { keepSizeAndPlace: 0x3, keepOrder: 0x4, keepFocus: 0x10, redrawFrame: 0x20 };

/**
 * Windows offers no way to catch another program's window before it shows, so a new one is on the screen
 * while its page loads. Nor can its size be limited from outside.
 */
export function openWindowSystem(win32: Win32): WindowSystem {
  return {
    async catchNext(processId, signal) {
      // Windows open at this moment are never returned, so the call has to come before the program
      // opens the wanted one.
      const known = new Set(listWindows(processId, win32));
      while (!signal.aborted) {
        // The known set is not extended, so a new window that is still invisible is looked at
        // again in the next round.
        const found = listWindows(processId, win32).find(
          (handle) => !known.has(handle) && isOrdinary(handle, win32),
        );
        if (found) return new Win32Window(found, win32);
        await wait(10);
      }
      return undefined;
    },
  };
}

function listWindows(processId: number, { call }: Win32): number[] {
  const handles: number[] = [];
  const owner = new Uint32Array(1);
  const next = (after: number) => call.FindWindowExW(0, after, null, null);
  for (let handle = next(0); handle !== 0; handle = next(handle)) {
    // The call gives 0 for a window that has closed meanwhile. The owner array then still holds an
    // earlier window's process, so the result is checked first.
    if (call.GetWindowThreadProcessId(handle, owner) && owner[0] === processId) handles.push(handle);
  }
  return handles;
}

/** Menus and tooltips have no system menu, and a browser also keeps windows that never show. */
const isOrdinary = (handle: number, { call }: Win32) =>
  call.IsWindowVisible(handle) !== 0 &&
  (call.GetWindowLongPtrW(handle, fields.style) & styles.systemMenu) !== 0;

/** Changes wait for the window's own program, and so are made off the main thread. */
class Win32Window implements SystemWindow {
  private readonly handle: number;
  private readonly win32: Win32;
  private readonly enqueue = createQueue();

  constructor(handle: number, win32: Win32) {
    this.handle = handle;
    this.win32 = win32;
  }

  show(): Promise<void> {
    return this.change(({ ShowWindow }) => ShowWindow(this.handle, showCommands.showAsItWas));
  }

  hide(): Promise<void> {
    return this.change(({ ShowWindow }) => ShowWindow(this.handle, showCommands.hide));
  }

  /** A hidden window keeps its state anyway. */
  putAway(): Promise<void> {
    return this.hide();
  }

  async readOuterArea(): Promise<Area | undefined> {
    const rectangle = new Int32Array(4);
    return this.win32.call.GetWindowRect(this.handle, rectangle) ? toArea(rectangle) : undefined;
  }

  activate(): Promise<void> {
    return this.change(async ({ ShowWindow, SetForegroundWindow }) => {
      // Restoring is kept to minimised windows, because it would also bring a maximised one back
      // to its normal size.
      if (this.win32.call.IsIconic(this.handle)) await ShowWindow(this.handle, showCommands.restore);
      await SetForegroundWindow(this.handle);
    });
  }

  async hasKeyboard(): Promise<boolean> {
    const { call } = this.win32;
    return call.GetForegroundWindow() === this.handle && call.IsWindowVisible(this.handle) !== 0;
  }

  setAlwaysOnTop(isOnTop: boolean): Promise<void> {
    const [topmost, notTopmost] = [-1, -2];
    return this.change(() => this.reposition(isOnTop ? topmost : notTopmost, 0));
  }

  setActions(actions: { readonly isMinimisable: boolean; readonly canBeFullScreen: boolean }): Promise<void> {
    return this.change(async ({ SetWindowLongPtrW }) => {
      const others =
        this.win32.call.GetWindowLongPtrW(this.handle, fields.style) &
        ~(styles.minimiseBox | styles.maximiseBox);
      // With isMinimisable alone this is 0x20000. The call below replaces the whole style, so the
      // other bits are read from the window and put back.
      const boxes =
        (actions.isMinimisable ? styles.minimiseBox : 0) | (actions.canBeFullScreen ? styles.maximiseBox : 0);
      await SetWindowLongPtrW(this.handle, fields.style, others | boxes);
      // Windows goes on using the old frame until it is told that the frame has changed. The 0
      // would mean the top of the order if keepOrder did not make Windows ignore it.
      await this.reposition(0, positionFlags.keepOrder | positionFlags.redrawFrame);
    });
  }

  setOwner(owner: SystemWindow): Promise<void> {
    return this.change(async ({ SetWindowLongPtrW }) => {
      // An owner of another class has no handle to set, so it is passed over without an error.
      if (owner instanceof Win32Window) await SetWindowLongPtrW(this.handle, fields.owner, owner.handle);
    });
  }

  private reposition(after: number, flags: number): Promise<number> {
    // With these flags Windows ignores the four zeros for place and size. setAlwaysOnTop sends
    // 0x13 in all, setActions 0x37.
    const keep = positionFlags.keepSizeAndPlace | positionFlags.keepFocus;
    return this.win32.callAsync.SetWindowPos(this.handle, after, 0, 0, 0, 0, keep | flags);
  }

  private async change(step: (call: Win32["callAsync"]) => Promise<unknown>): Promise<void> {
    await this.enqueue(() => step(this.win32.callAsync));
  }
}
