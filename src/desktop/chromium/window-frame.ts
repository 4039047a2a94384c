import { setTimeout as wait } from "node:timers/promises";
import type { Protocol } from "devtools-protocol";
import type { Area, WindowOptions } from "../desktop.ts";
import type { SystemWindow } from "../window-system.ts";
import { type DevToolsSession, ignoreRefusal } from "./devtools-pipe.ts";

export interface FrameState extends Area {
  readonly state: Protocol.Browser.WindowState;
}

type FrameOptions = Pick<
  WindowOptions,
  | "width"
  | "height"
  | "minWidth"
  | "minHeight"
  | "maxWidth"
  | "maxHeight"
  | "isAlwaysOnTop"
  | "isMinimisable"
  | "canBeFullScreen"
>;

/** A window manager focuses a window some time after restoring it. */
const keyboardMs = 100;

/**
 * The native window around a page. Some operations go to the browser, others to the window system; they run
 * one at a time, in call order.
 */
export class WindowFrame {
  private readonly session: DevToolsSession;
  private readonly system: Promise<SystemWindow | undefined>;
  private readonly owner: WindowFrame | undefined;
  private readonly screen: Promise<ScreenFacts>;
  private browserWindow: Promise<number>;
  private last: Promise<void>;
  /** Where the system offers no way to hide a window, it is minimised instead. */
  isHiddenByMinimising = false;

  /**
   * Call it while the page is still paused: it is measured before it runs. A window with an owner is centred
   * over the owner and stays in front of it.
   */
  constructor(
    session: DevToolsSession,
    system: Promise<SystemWindow | undefined>,
    options: FrameOptions,
    owner?: WindowFrame,
  ) {
    this.session = session;
    this.system = system;
    this.owner = owner;
    this.screen = readScreen(session);
    this.browserWindow = session.send("Browser.getWindowForTarget").then(({ windowId }) => windowId);
    this.last = this.place(options).catch(ignoreRefusal);
  }

  show(): void {
    void this.enqueue(async () => {
      this.isHiddenByMinimising = false;
      const system = await this.system;
      await (system ? system.show() : this.setBounds({ windowState: "normal" }));
    });
  }

  hide(): void {
    void this.enqueue(async () => {
      const system = await this.system;
      await (system ? system.hide() : this.hideByMinimising());
    });
  }

  putAway(): void {
    void this.enqueue(async () => {
      const system = await this.system;
      await (system ? system.putAway() : this.hideByMinimising());
    });
  }

  /** Returns undefined where the system can't report it. */
  async hasKeyboard(): Promise<boolean | undefined> {
    return (await this.system)?.hasKeyboard();
  }

  /** Returns undefined when the window has closed. */
  async readOuterArea(): Promise<Area | undefined> {
    const system = await this.system;
    return (system ? await system.readOuterArea() : await this.readState().catch(ignoreRefusal)) ?? undefined;
  }

  /** Returns whether the window then has keyboard focus. A window manager can refuse it. */
  async activate(): Promise<boolean> {
    let hasKeyboard = false;
    await this.enqueue(async () => {
      const system = await this.system;
      await system?.activate();
      for (let tries = 0; system && tries < 50 && !hasKeyboard; tries++) {
        await wait(10);
        hasKeyboard = await system.hasKeyboard();
      }
      // Not earlier: from here on the browser assumes that the window has keyboard focus.
      await this.session.send("Page.bringToFront");
    });
    return hasKeyboard;
  }

  /**
   * Under some window managers the browser misses that a restored window has focus again, and ignores typing:
   * Chromium 150 does under Openbox 3.6.
   */
  noticeKeyboard(): void {
    void this.enqueue(async () => {
      await wait(keyboardMs);
      if (await (await this.system)?.hasKeyboard()) await this.session.send("Page.bringToFront");
    });
  }

  moveTo(left: number, top: number): void {
    void this.enqueue(() => this.setBounds({ left, top }));
  }

  /** The window stays centred on its owner or screen. */
  resize(size: Size): void {
    void this.enqueue(() => this.setSize(size));
  }

  setState(windowState: Protocol.Browser.WindowState): void {
    void this.enqueue(() => this.setBounds({ windowState }));
  }

  setBackground(colour: string): void {
    void this.enqueue(async () => (await this.system)?.setBackground?.(colour));
  }

  async readState(): Promise<FrameState> {
    const windowId = await this.browserWindow;
    const { bounds } = await this.session.send("Browser.getWindowBounds", { windowId });
    const { left = 0, top = 0, width = 0, height = 0, windowState = "normal" } = bounds;
    return { x: left, y: top, width, height, state: windowState };
  }

  private enqueue(action: () => Promise<void>): Promise<void> {
    // A refusal means that the window has closed meanwhile, or that its state does not allow it.
    this.last = this.last.then(action).catch(ignoreRefusal);
    return this.last;
  }

  private async setBounds(bounds: Protocol.Browser.Bounds): Promise<void> {
    await this.session.send("Browser.setWindowBounds", { windowId: await this.browserWindow, bounds });
  }

  private async hideByMinimising(): Promise<void> {
    await this.setBounds({ windowState: "minimized" });
    this.isHiddenByMinimising = true;
  }

  private async setSize(size: Size): Promise<void> {
    await this.setBounds(centred(size, await this.screen, await this.owner?.readState()));
  }

  private async place(options: FrameOptions): Promise<void> {
    await this.setSize(options);
    const system = await this.system;
    if (!system) return;
    const { scale, width, height } = await this.screen;
    const ownerWindow = await this.owner?.system;
    if (ownerWindow) await system.setOwner(ownerWindow);
    const { maxWidth, maxHeight } = options;
    // Part of a window that can't be made as small as the screen could never be seen.
    const minWidth = options.minWidth && Math.min(options.minWidth, width);
    const minHeight = options.minHeight && Math.min(options.minHeight, height - titleBarHeight);
    const limits = Object.entries({ minWidth, minHeight, maxWidth, maxHeight }).map(([name, size]) => [
      name,
      size === undefined ? undefined : Math.round(size * scale),
    ]);
    await system.setSizeLimits?.(Object.fromEntries(limits));
    const { isMinimisable = true, canBeFullScreen = true, isAlwaysOnTop } = options;
    if (!isMinimisable || !canBeFullScreen) await system.setActions({ isMinimisable, canBeFullScreen });
    if (isAlwaysOnTop) await system.setAlwaysOnTop(true);
  }
}

interface Size {
  readonly width: number;
  readonly height: number;
}

interface ScreenFacts extends Area {
  /** Screen pixels per CSS pixel. */
  readonly scale: number;
}

async function readScreen(session: DevToolsSession): Promise<ScreenFacts> {
  const expression = `({
    x: screen.availLeft, y: screen.availTop, width: screen.availWidth, height: screen.availHeight,
    scale: devicePixelRatio,
  })`;
  const { result } = await session.send("Runtime.evaluate", { expression, returnByValue: true });
  return result.value;
}

/** A window manager of X11 draws it above the place that a window has asked for. */
const titleBarHeight = process.platform === "linux" ? 36 : 0;

/** Centres the window on its owner, or else on the screen, and limits it to the screen's size. */
function centred(size: Size, screen: Area, around: Area = screen): Protocol.Browser.Bounds {
  const width = Math.min(size.width, screen.width);
  const height = Math.min(size.height, screen.height - titleBarHeight);
  const left = around.x + (around.width - width) / 2;
  const top = around.y + (around.height - height) / 2;
  const within = (value: number, from: number, to: number) => Math.round(Math.max(from, Math.min(value, to)));
  return {
    left: within(left, screen.x, screen.x + screen.width - width),
    top: within(top, screen.y + titleBarHeight, screen.y + screen.height - height),
    width,
    height,
  };
}
