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

/** A window manager gives a window the keyboard some time after it has brought it back. */
const keyboardMs = 100;

/**
 * The window on the screen around a page. Some operations are the browser's, others the system's; they
 * are carried out one after the other, in call order.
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
   * To be called while the page still waits: it is measured before it runs. A window with an owner opens
   * over the middle of that, and stays in front of it.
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

  /** Returns undefined where the system doesn't tell. */
  async hasKeyboard(): Promise<boolean | undefined> {
    return (await this.system)?.hasKeyboard();
  }

  /** Returns undefined when the window has closed. */
  async readOuterArea(): Promise<Area | undefined> {
    const system = await this.system;
    return (system ? await system.readOuterArea() : await this.readState().catch(ignoreRefusal)) ?? undefined;
  }

  /** Answers whether the window has the keyboard then. A window manager can refuse it. */
  async activate(): Promise<boolean> {
    let hasKeyboard = false;
    await this.enqueue(async () => {
      const system = await this.system;
      await system?.activate();
      for (let tries = 0; system && tries < 50 && !hasKeyboard; tries++) {
        await wait(10);
        hasKeyboard = await system.hasKeyboard();
      }
      // Not before: from then on the browser takes it for the window with the keyboard.
      await this.session.send("Page.bringToFront");
    });
    return hasKeyboard;
  }

  /**
   * Under some window managers the browser misses that a window which was minimised has the keyboard
   * again, and the person types in vain.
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

  /** It stays over the middle of its owner or screen. */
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
    const { scale } = await this.screen;
    const ownerWindow = await this.owner?.system;
    if (ownerWindow) await system.setOwner(ownerWindow);
    const { minWidth, minHeight, maxWidth, maxHeight } = options;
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
  /** Pixels of the screen for each one of a page. */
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

/** The middle of the owner or else of the screen, of which the window never takes more than there is. */
function centred(size: Size, screen: Area, around: Area = screen): Protocol.Browser.Bounds {
  const width = Math.min(size.width, screen.width);
  const height = Math.min(size.height, screen.height);
  const left = around.x + (around.width - width) / 2;
  const top = around.y + (around.height - height) / 2;
  const within = (value: number, from: number, to: number) => Math.round(Math.max(from, Math.min(value, to)));
  return {
    left: within(left, screen.x, screen.x + screen.width - width),
    top: within(top, screen.y, screen.y + screen.height - height),
    width,
    height,
  };
}
