import { PNG } from "pngjs";
import type { Desktop, MenuRole, Tray, TrayOptions } from "../desktop.ts";
import { Bus } from "./bus.ts";
import { BusError } from "./bus-error.ts";
import type { BusInterface } from "./bus-objects.ts";
import { TrayMenu } from "./tray-menu.ts";

export interface TrayHost {
  readonly busAddress: string | undefined;
  readonly env: NodeJS.ProcessEnv;
  readonly colourScheme: Desktop["colourScheme"];
  runRole(role: MenuRole): void;
}

const watcher = "org.kde.StatusNotifierWatcher";
const itemPath = "/StatusNotifierItem";
const menuPath = `${itemPath}/menu`;
const itemInterface = "org.kde.StatusNotifierItem";

export const canShowTray = async (bus: Bus | undefined): Promise<boolean> =>
  (await bus?.canReach(watcher)) ?? false;

/**
 * An icon in the desktop's panel: https://www.freedesktop.org/wiki/Specifications/StatusNotifierItem/
 * It has a connection of its own, because panels take an icon away when its connection ends, and in
 * no other case. Without a panel that shows icons it waits for one.
 */
export function createTray(options: TrayOptions, host: TrayHost): Tray {
  let bus: Bus | undefined;
  let isDestroyed = false;
  let title = "";
  const picture = PNG.sync.read(Buffer.from(options.icon));
  const emit = (member: string, takes?: string, args?: unknown[]) =>
    bus?.emit(itemPath, { interface: itemInterface, member }, takes, args);
  const menu = new TrayMenu(host.runRole, (revision) =>
    bus?.emit(menuPath, { interface: "com.canonical.dbusmenu", member: "LayoutUpdated" }, "ui", [
      revision,
      0,
    ]),
  );

  const text = (read: () => string) => ({ type: "s", read });
  const item: BusInterface = {
    name: itemInterface,
    properties: {
      Category: text(() => "ApplicationStatus"),
      Id: text(() => options.tooltip),
      Title: text(() => options.tooltip),
      Status: text(() => "Active"),
      WindowId: { type: "i", read: () => 0 },
      IconName: text(() => ""),
      IconPixmap: {
        type: "a(iiay)",
        read: () => [pixmap(picture, options.isTemplate ? panelShade(host) : undefined)],
      },
      ToolTip: { type: "(sa(iiay)ss)", read: () => ["", [], `${options.tooltip}${title}`, ""] },
      ItemIsMenu: { type: "b", read: () => false },
      Menu: { type: "o", read: () => menuPath },
      // Some panels write this beside the icon; the others have it in the tooltip.
      XAyatanaLabel: text(() => title.trim()),
      XAyatanaLabelGuide: text(() => ""),
    },
    methods: {
      Activate: {
        takes: ["i", "i"],
        answers: [],
        run: () => {
          options.onClick();
          return [];
        },
      },
    },
    signals: { NewIcon: [], NewToolTip: [], XAyatanaNewLabel: ["s", "s"] },
  };

  const register = async (connection: Bus) => {
    const call = { destination: watcher, path: "/StatusNotifierWatcher", interface: watcher };
    const args = { takes: "s", args: [itemPath] };
    await connection.call({ ...call, member: "RegisterStatusNotifierItem", ...args }).catch((error) => {
      if (!(error instanceof BusError)) throw error;
    });
  };
  const connect = async (address: string) => {
    const connection = await Bus.open(address);
    if (isDestroyed) return connection?.close();
    bus = connection;
    connection?.serve(itemPath, [item]);
    connection?.serve(menuPath, [menu.served]);
    connection?.watchName(watcher, (hasOwner) => {
      if (hasOwner) void register(connection);
    });
  };
  if (host.busAddress !== undefined) void connect(host.busAddress);
  const stopFollowing = host.colourScheme.onChange(() => emit("NewIcon"));

  return {
    setTitle(wanted) {
      if (title === wanted) return;
      title = wanted;
      emit("NewToolTip");
      emit("XAyatanaNewLabel", "ss", [title.trim(), ""]);
    },
    setMenu: (entries) => menu.set(entries),
    destroy() {
      isDestroyed = true;
      stopFollowing();
      bus?.close();
    },
  };
}

/** A panel's colour can't be queried. Where it can't be inferred, a middle grey is visible on any. */
function panelShade({ env, colourScheme }: TrayHost): number {
  const desktop = env.XDG_CURRENT_DESKTOP ?? "";
  if (/GNOME|Unity/i.test(desktop)) return 255;
  if (/KDE|LXQt/i.test(desktop)) return colourScheme.isDark ? 255 : 0;
  return 128;
}

/** Width, height, and the pixels as opacity, red, green and blue; all of one shade of grey if there is one. */
function pixmap({ width, height, data }: PNG, shade: number | undefined): [number, number, Buffer] {
  const pixels = Buffer.alloc(data.length, shade);
  for (let at = 0; at < data.length; at += 4) {
    if (shade === undefined) data.copy(pixels, at + 1, at, at + 3);
    pixels[at] = data[at + 3] ?? 0;
  }
  return [width, height, pixels];
}
