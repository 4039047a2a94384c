import { setTimeout as wait } from "node:timers/promises";
import type { Area } from "../desktop.ts";
import type { SizeLimits, SystemWindow } from "../window-system.ts";
import { type AtomName, ignoreRefusal, type X11Display } from "./x11-display.ts";

interface Place {
  readonly x: number;
  readonly y: number;
}

const substructure = (1 << 19) | (1 << 20);

/** Only a window manager that has hung takes longer to forget a hidden window. */
const forgettingMaxMs = 10_000;

/** The flags in the first field of WM_NORMAL_HINTS. The size limits are in the fields 5 to 8. */
const hintFlags = { personsPosition: 1, programsPosition: 4, minSize: 16, maxSize: 32 };

/** What may be done with a window, in the second field of _MOTIF_WM_HINTS, which all window managers read. */
const functions = { resize: 2, move: 4, minimise: 8, maximise: 16, close: 32 };

/**
 * A window of another program, arranged with the window manager on its behalf:
 * https://specifications.freedesktop.org/wm-spec/latest/
 */
export class X11Window implements SystemWindow {
  private readonly display: X11Display;
  private readonly id: number;
  private readonly createdAt: Place;
  private isShown = false;
  private wasShown = false;
  /**
   * Requested settings are applied whenever the window is mapped: its program writes its own properties some
   * time after creating it, and a window manager forgets the state of hidden windows.
   */
  private readonly requestedSettings = new Map<string, () => Promise<void> | void>();
  /** Restores the window manager state that the window had before `putAway`. */
  private restoreState: (() => void) | undefined;
  private lastStep: Promise<void> = Promise.resolve();

  constructor(display: X11Display, created: Place & { readonly wid: number }) {
    this.display = display;
    this.id = created.wid;
    this.createdAt = created;
  }

  show(): Promise<void> {
    return this.do(async () => {
      if (this.isShown) return;
      const { client, root } = this.display;
      this.set("_NET_WM_STATE", "ATOM", []);
      for (const apply of this.requestedSettings.values()) await apply();
      this.restoreState?.();
      this.restoreState = undefined;
      const place = await this.readPlace();
      // Unless somebody has moved it, a new window is placed by the window manager.
      const isPlaced = this.wasShown || place.x !== this.createdAt.x || place.y !== this.createdAt.y;
      await this.changeHints((hints) => {
        const flags = (hints[0] ?? 0) & ~(hintFlags.personsPosition | hintFlags.programsPosition);
        hints[0] = isPlaced ? flags | hintFlags.personsPosition : flags;
      });
      if (!this.wasShown) client.ReparentWindow(this.id, root, place.x, place.y);
      client.MapWindow(this.id);
      this.isShown = true;
      this.wasShown = true;
    });
  }

  hide(): Promise<void> {
    return this.do(() => (this.isShown ? this.withdraw() : undefined));
  }

  putAway(): Promise<void> {
    return this.do(async () => {
      if (!this.isShown) return;
      const states = (await this.display.readNumbers(this.id, "_NET_WM_STATE", 16)).filter(Boolean);
      const workspace = await this.display.readNumbers(this.id, "_NET_WM_DESKTOP", 1);
      this.restoreState = () => {
        this.set("_NET_WM_STATE", "ATOM", states);
        this.set("_NET_WM_DESKTOP", "CARDINAL", workspace);
      };
      await this.withdraw();
    });
  }

  readOuterArea(): Promise<Area | undefined> {
    const { display, id } = this;
    return Promise.all([
      display.ask<{ destX: number; destY: number }>((reply) =>
        display.client.TranslateCoordinates(id, display.root, 0, 0, reply),
      ),
      display.readGeometry(id),
      display.readNumbers(id, "_NET_FRAME_EXTENTS", 4),
    ]).then(
      ([{ destX, destY }, { width, height }, [left = 0, right = 0, top = 0, bottom = 0]]) => ({
        x: destX - left,
        y: destY - top,
        width: left + width + right,
        height: top + height + bottom,
      }),
      ignoreRefusal,
    );
  }

  /**
   * The window manager has reparented the window into a frame. If it should be hidden, we lost a race: the
   * window was caught late, or hidden again at once.
   */
  noticeFrame(): void {
    void this.do(() => (this.isShown ? undefined : this.withdraw()));
  }

  activate(): Promise<void> {
    const onBehalfOfPerson = 2;
    return this.do(() => this.askManager("_NET_ACTIVE_WINDOW", [onBehalfOfPerson, 0, 0]));
  }

  async hasKeyboard(): Promise<boolean> {
    const { client } = this.display;
    const asked = this.display.ask<{ readonly focus: number }>((reply) => client.GetInputFocus(reply));
    return (await asked.catch(ignoreRefusal))?.focus === this.id;
  }

  setAlwaysOnTop(isOnTop: boolean): Promise<void> {
    return this.wish("always on top", () => {
      const above = this.display.atom("_NET_WM_STATE_ABOVE");
      if (this.isShown) this.askManager("_NET_WM_STATE", [isOnTop ? 1 : 0, above, 0, 1]);
      else this.set("_NET_WM_STATE", "ATOM", isOnTop ? [above] : []);
    });
  }

  setSizeLimits({
    minWidth = 1,
    minHeight = 1,
    maxWidth = 32767,
    maxHeight = 32767,
  }: SizeLimits): Promise<void> {
    return this.wish("size limits", () =>
      this.changeHints((hints) => {
        hints[0] = (hints[0] ?? 0) | hintFlags.minSize | hintFlags.maxSize;
        hints.splice(5, 4, minWidth, minHeight, maxWidth, maxHeight);
      }),
    );
  }

  setActions(actions: { readonly isMinimisable: boolean; readonly canBeFullScreen: boolean }): Promise<void> {
    return this.wish("actions", async () => {
      const hints = await this.display.readNumbers(this.id, "_MOTIF_WM_HINTS", 5);
      const hasFunctions = 1;
      hints[0] = (hints[0] ?? 0) | hasFunctions;
      hints[1] = functions.resize | functions.move | functions.close;
      if (actions.isMinimisable) hints[1] |= functions.minimise;
      if (actions.canBeFullScreen) hints[1] |= functions.maximise;
      this.set("_MOTIF_WM_HINTS", "_MOTIF_WM_HINTS", hints);
    });
  }

  setOwner(owner: SystemWindow): Promise<void> {
    return this.wish("owner", () => {
      if (!(owner instanceof X11Window)) return;
      this.set("WM_TRANSIENT_FOR", "WINDOW", [owner.id]);
      this.set("_NET_WM_WINDOW_TYPE", "ATOM", [this.display.atom("_NET_WM_WINDOW_TYPE_DIALOG")]);
    });
  }

  setBackground(colour: string): Promise<void> {
    const opaque = 0xff000000;
    const backgroundPixel = opaque + Number.parseInt(colour.slice(1), 16);
    return this.do(() => this.display.client.ChangeWindowAttributes(this.id, { backgroundPixel }));
  }

  private async withdraw(): Promise<void> {
    const { client, root } = this.display;
    // Chromium 150 misses the focus loss of an unmapped window, so the focus is moved away first.
    if (await this.hasKeyboard()) client.SetInputFocus(root, 0);
    client.UnmapWindow(this.id);
    // A minimised window is unmapped already. This event withdraws it from the task bar too.
    const event = { name: "UnmapNotify", event: root, wid: this.id, fromConfigure: false };
    client.SendEvent(root, 0, substructure, event);
    this.isShown = false;
    this.wasShown = true;
    await this.waitUntilForgotten();
    // This makes the page's visibility state "hidden".
    this.set("_NET_WM_STATE", "ATOM", [this.display.atom("_NET_WM_STATE_HIDDEN")]);
  }

  /**
   * The window manager removes its own properties once the window is withdrawn. If it were shown before that,
   * a busy window manager would take it off the screen afterwards.
   */
  private async waitUntilForgotten(): Promise<void> {
    const givesUpAt = performance.now() + forgettingMaxMs;
    while (performance.now() < givesUpAt) {
      const [state] = await this.display.readNumbers(this.id, "WM_STATE", 1);
      if (state === 0) return;
      await wait(5);
    }
  }

  /** Steps run in order, and do nothing once the window or the display is gone. */
  private do(step: () => Promise<void> | void): Promise<void> {
    this.lastStep = this.lastStep.then(() => this.display.post(step)).catch(ignoreRefusal);
    return this.lastStep;
  }

  private wish(name: string, apply: () => Promise<void> | void): Promise<void> {
    this.requestedSettings.set(name, apply);
    return this.do(() => (this.isShown ? apply() : undefined));
  }

  private async readPlace(): Promise<Place> {
    const { xPos, yPos } = await this.display.readGeometry(this.id);
    return { x: xPos, y: yPos };
  }

  private async changeHints(edit: (hints: number[]) => void): Promise<void> {
    const hints = await this.display.readNumbers(this.id, "WM_NORMAL_HINTS", 18);
    edit(hints);
    this.set("WM_NORMAL_HINTS", "WM_SIZE_HINTS", hints);
  }

  private set(name: AtomName, type: AtomName, values: readonly number[]): void {
    const [property, typeAtom] = [this.display.atom(name), this.display.atom(type)];
    this.display.client.ChangeProperty(0, this.id, property, typeAtom, 32, values);
  }

  private askManager(name: AtomName, data: readonly number[]): void {
    const { client, root } = this.display;
    client.SendClientMessage(root, this.id, this.display.atom(name), 32, data);
  }
}
