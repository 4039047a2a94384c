/*
 * Takes the bus name under which tray icons look for a panel, then finds the icons of one process
 * by asking the bus who owns each connection. The returned function starts afresh at each call: it
 * lists the connections, keeps those of the process, and reads their menus. An entry's click goes
 * back to the connection from which its menu was read.
 */
import { type Bus, unwrapVariant } from "../../src/desktop/linux/bus.ts";
import { BusError } from "../../src/desktop/linux/bus-error.ts";

export interface PanelMenuEntry {
  /** Undefined for a separator. */
  readonly label: string | undefined;
  click(): Promise<unknown>;
}

/** Plays the desktop's panel. Returns the function that reads the menus of one program's icons. */
export async function openTrayPanel(bus: Bus, processId: number): Promise<() => Promise<PanelMenuEntry[][]>> {
  const name = "org.kde.StatusNotifierWatcher";
  // A registration is accepted but not stored, because the icons are found by their process.
  const methods = { RegisterStatusNotifierItem: { takes: ["s"], answers: [], run: () => [] } };
  bus.serve("/StatusNotifierWatcher", [{ name, methods }]);
  await bus.takeName(name);

  const readMenu = async (destination: string): Promise<PanelMenuEntry[]> => {
    const menu = { destination, path: "/StatusNotifierItem/menu", interface: "com.canonical.dbusmenu" };
    // Asks for everything below the root entry 0: depth -1 means all levels, and the empty list
    // means all properties.
    const read = { member: "GetLayout", takes: "iias", args: [0, -1, []], answers: "u(ia{sv}av)" };
    const [, [, , children]] = await bus.call<[number, [number, unknown, unknown[]]]>({ ...menu, ...read });
    return children.map((child) => {
      const [id, pairs] = unwrapVariant(child) as [number, [string, unknown][]];
      // A separator has no label among its properties, which gives undefined here.
      const label = pairs.find(([key]) => key === "label")?.[1];
      return {
        label: label === undefined ? undefined : String(unwrapVariant(label)),
        click: () =>
          bus.call({ ...menu, member: "Event", takes: "isvu", args: [id, "clicked", ["s", ""], 0] }),
      };
    });
  };
  const daemon = { destination: "org.freedesktop.DBus", path: "/", interface: "org.freedesktop.DBus" };
  const readIfIcon = async (connection: string) => {
    const question = { member: "GetConnectionUnixProcessID", takes: "s", args: [connection], answers: "u" };
    try {
      const [owner] = await bus.call<[number]>({ ...daemon, ...question });
      // An empty list stands for "no icon of this program" and is filtered out at the end.
      return owner === processId ? await readMenu(connection) : [];
    } catch (error) {
      // Each icon has a connection of its own, which may just have closed. Other connections refuse.
      if (!(error instanceof BusError)) throw error;
      return [];
    }
  };
  return async () => {
    const [names] = await bus.call<[string[]]>({ ...daemon, member: "ListNames", answers: "as" });
    // Only unique names begin with ":". The well-known names would lead to the same connections
    // again.
    const menus = await Promise.all(names.filter((each) => each.startsWith(":")).map(readIfIcon));
    return menus.filter((menu) => menu.length > 0);
  };
}
