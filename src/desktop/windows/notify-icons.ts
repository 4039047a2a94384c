import { createQueue } from "../../shared/queue.ts";
import { type MessageWindow, trayIconMessage } from "./win32/message-window.ts";
import type { Win32 } from "./win32/win32.ts";

export interface IconLook {
  /** The handle of an icon. */
  readonly picture: number;
  readonly tooltip: string;
}

export interface Balloon {
  readonly title: string;
  readonly body: string;
  readonly isSilent: boolean;
}

export interface NotifyIcon {
  update(look: IconLook): void;
  /** Returns false when the taskbar refuses. */
  showBalloon(balloon: Balloon): Promise<boolean>;
  /** Resolves when the taskbar no longer needs the picture. */
  remove(): Promise<void>;
}

export type IconEvent = "click" | "menu" | "balloon-clicked" | "balloon-gone";

const events: Readonly<Record<number, IconEvent>> = {
  123: "menu", // WM_CONTEXTMENU
  1024: "click", // NIN_SELECT
  1025: "click", // NIN_KEYSELECT
  1027: "balloon-gone", // NIN_BALLOONHIDE
  1028: "balloon-gone", // NIN_BALLOONTIMEOUT
  1029: "balloon-clicked", // NIN_BALLOONUSERCLICK
};
const operations = { add: 0, modify: 1, remove: 2, setVersion: 4 };

/** The application's icons in the notification area of the taskbar. */
export class NotifyIcons {
  private readonly win32: Win32;
  private readonly window: MessageWindow;
  private readonly icons = new Map<number, { look: IconLook; onEvent(event: IconEvent): void }>();
  /** The taskbar is another program, which may be slow; requests reach it in call order. */
  private readonly enqueue = createQueue();
  private readonly shown = new Set<number>();
  private lastId = 0;

  constructor(win32: Win32, window: MessageWindow) {
    this.win32 = win32;
    this.window = window;
    window.on("trayIcon", (id, message) => {
      const event = events[message];
      if (event) this.icons.get(id)?.onEvent(event);
    });
    // Explorer has started after us, or again.
    window.on("taskbarCreated", () => {
      for (const id of this.icons.keys()) this.show(id);
    });
  }

  get hasTaskbar(): boolean {
    return this.win32.call.FindWindowExW(0, 0, "Shell_TrayWnd", null) !== 0;
  }

  add(look: IconLook, onEvent: (event: IconEvent) => void): NotifyIcon {
    const id = ++this.lastId;
    const icon = { look, onEvent };
    this.icons.set(id, icon);
    this.show(id);
    return {
      update: (newLook) => {
        icon.look = newLook;
        void this.send("modify", id);
      },
      showBalloon: (balloon) => this.send("modify", id, balloon),
      remove: async () => {
        this.icons.delete(id);
        await this.enqueue(() =>
          this.win32.callAsync.Shell_NotifyIconW(operations.remove, this.describe(id)),
        );
        this.shown.delete(id);
      },
    };
  }

  /** At once: the icon of a process that has ended would stay until the pointer touches it. */
  dispose(): void {
    this.icons.clear();
    for (const id of this.shown) this.win32.call.Shell_NotifyIconW(operations.remove, this.describe(id));
  }

  private show(id: number): void {
    this.shown.add(id);
    void this.send("add", id);
    void this.send("setVersion", id);
  }

  private send(operation: keyof typeof operations, id: number, balloon?: Balloon): Promise<boolean> {
    return this.enqueue(async () => {
      const icon = this.icons.get(id);
      if (!icon) return false;
      const data = this.describe(id, icon.look, balloon);
      // The version shares its place with the time for which a balloon shows.
      if (operation === "setVersion") data.writeUInt32LE(3, 816);
      return (await this.win32.callAsync.Shell_NotifyIconW(operations[operation], data)) !== 0;
    });
  }

  /** NOTIFYICONDATAW */
  private describe(id: number, look?: IconLook, balloon?: Balloon): Buffer {
    const data = Buffer.alloc(976);
    const writeText = (text: string, offset: number, capacity: number) =>
      data.write(text.length < capacity ? text : `${text.slice(0, capacity - 2)}…`, offset, "utf16le");
    const [hasLook, hasBalloon, noSound] = [0x7, 0x10, 0x10];
    data.writeUInt32LE(data.length, 0);
    data.writeBigInt64LE(BigInt(this.window.handle), 8);
    data.writeUInt32LE(id, 16);
    data.writeUInt32LE((look ? hasLook : 0) | (balloon ? hasBalloon : 0), 20);
    data.writeUInt32LE(trayIconMessage, 24);
    if (look) {
      data.writeBigInt64LE(BigInt(look.picture), 32);
      writeText(look.tooltip, 40, 128);
    }
    if (balloon) {
      // An empty text would take the balloon away.
      writeText(balloon.body || " ", 304, 256);
      writeText(balloon.title, 820, 64);
      data.writeUInt32LE(balloon.isSilent ? noSound : 0, 948);
    }
    return data;
  }
}
