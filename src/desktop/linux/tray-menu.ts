/*
 * Keeps a tray menu as a tree of numbered items and answers a panel's bus calls from it. `set`
 * builds a new tree, reusing ids from the previous one, and when the visible part differs it
 * passes a higher revision to `onChange`. The handlers in `served` read the current tree, so a
 * panel told of a revision can fetch it at once. Clicks come back as ids through `receive`, and
 * the entry's action runs in a later turn of the event loop.
 */
import type { MenuEntry, MenuRole } from "../desktop.ts";
import type { BusInterface } from "./bus-objects.ts";

/** A property's name, and its value with its type. */
type Property = readonly [name: string, value: readonly [type: string, value: unknown]];

interface Item {
  readonly id: number;
  readonly properties: readonly Property[];
  readonly children: readonly Item[];
  run?(): void;
}

/**
 * A menu that the desktop's panel draws, in the protocol com.canonical.dbusmenu:
 * https://github.com/AyatanaIndicators/libdbusmenu/blob/master/libdbusmenu-glib/dbus-menu.xml
 */
export class TrayMenu {
  private items = new Map<number, Item>();
  /**
   * Ids by path of labels, for the latest menu alone: an entry that goes and comes back later gets
   * a new id.
   */
  private ids = new Map<string, number>();
  /**
   * Never falls, so a click with the id of a removed entry can't hit a newer one. The first id
   * given is 1, as 0 is the root.
   */
  private lastId = 0;
  private revision = 0;
  private readonly runRole: (role: MenuRole) => void;
  private readonly onChange: (revision: number) => void;

  constructor(runRole: (role: MenuRole) => void, onChange: (revision: number) => void) {
    this.runRole = runRole;
    this.onChange = onChange;
    // There is no root yet to compare with, so this calls `onChange` with revision 1 before the
    // constructor returns.
    this.set([]);
  }

  /**
   * Unchanged entries keep their ids: a click in an open menu does what the person saw, and the panel redraws
   * only what has changed.
   */
  set(entries: readonly MenuEntry[]): void {
    // Functions vanish in JSON, so ids, properties and children are compared, but not actions.
    const shown = JSON.stringify(this.items.get(0));
    const ids = new Map<string, number>();
    this.items = new Map();
    const add = (place: string, list: readonly MenuEntry[]): Item[] =>
      list.filter(isShown).map((entry) => {
        let key = `${place}/${entry.kind === "separator" ? "" : entry.label}`;
        // Equal keys are told apart by order: three separators at the top get "/", "/+" and "/++".
        while (ids.has(key)) key += "+";
        const id = this.ids.get(key) ?? ++this.lastId;
        ids.set(key, id);
        const children = entry.kind === "submenu" ? add(key, entry.entries) : [];
        // After the reply to the panel: an entry may remove the icon, and with it the connection.
        const run = () => void setImmediate(() => this.run(entry));
        const item = { id, properties: propertiesOf(entry), children, run };
        this.items.set(id, item);
        return item;
      });
    this.items.set(0, { id: 0, properties: [submenu], children: add("", entries) });
    this.ids = ids;
    // The new items are in place already, so an entry that looks the same still runs its new
    // action.
    if (JSON.stringify(this.items.get(0)) === shown) return;
    this.revision += 1;
    this.onChange(this.revision);
  }

  readonly served: BusInterface = {
    name: "com.canonical.dbusmenu",
    properties: {
      Version: { type: "u", read: () => 3 },
      Status: { type: "s", read: () => "normal" },
      TextDirection: { type: "s", read: () => "ltr" },
      IconThemePath: { type: "as", read: () => [] },
    },
    methods: {
      GetLayout: {
        takes: ["i", "i", "as"],
        answers: ["u", "(ia{sv}av)"],
        run: (id, depth) => {
          const item = this.items.get(Number(id));
          return [this.revision, item ? layoutOf(item, Number(depth)) : [id, [], []]];
        },
      },
      GetGroupProperties: {
        takes: ["ai", "as"],
        answers: ["a(ia{sv})"],
        // An empty list asks for every item, the root included; unknown ids are left out of the
        // reply.
        run: (ids) => {
          const wanted = ids as number[];
          const items = [...this.items.values()].filter(
            ({ id }) => wanted.length === 0 || wanted.includes(id),
          );
          return [items.map(({ id, properties }) => [id, properties])];
        },
      },
      GetProperty: {
        takes: ["i", "s"],
        answers: ["v"],
        // The reply has to carry a value, so an unknown item or property yields an empty string.
        run: (id, name) => {
          const found = this.items.get(Number(id))?.properties.find(([key]) => key === name);
          return [found?.[1] ?? ["s", ""]];
        },
      },
      Event: {
        takes: ["i", "s", "v", "u"],
        answers: [],
        run: (id, event) => {
          this.receive(Number(id), event);
          return [];
        },
      },
      EventGroup: {
        takes: ["a(isvu)"],
        answers: ["ai"],
        run: (events) => {
          for (const [id, event] of events as [number, string][]) this.receive(id, event);
          return [[]];
        },
      },
      // The menu is always up to date, so nothing changes when it opens.
      AboutToShow: { takes: ["i"], answers: ["b"], run: () => [false] },
      AboutToShowGroup: { takes: ["ai"], answers: ["ai", "ai"], run: () => [[], []] },
    },
    signals: { LayoutUpdated: ["u", "i"], ItemsPropertiesUpdated: ["a(ia{sv})", "a(ias)"] },
  };

  private receive(id: number, event: unknown): void {
    if (event === "clicked") this.items.get(id)?.run?.();
  }

  /**
   * The disabled state is checked here too, because a click can arrive whatever the panel drew.
   * Separators and submenus do nothing.
   */
  private run(entry: MenuEntry): void {
    if (entry.kind === "command" && !entry.isDisabled) entry.run(undefined);
    if (entry.kind === "role") this.runRole(entry.role);
  }
}

const submenu: Property = ["children-display", ["s", "submenu"]];

const isShown = (entry: MenuEntry) => entry.kind !== "command" || !entry.isHidden;

function propertiesOf(entry: MenuEntry): Property[] {
  if (entry.kind === "separator") return [["type", ["s", "separator"]]];
  // One underscore would underline the letter after it.
  const label: Property = ["label", ["s", entry.label.replaceAll("_", "__")]];
  if (entry.kind === "submenu") return [label, submenu];
  return entry.kind === "command" && entry.isDisabled ? [label, ["enabled", ["b", false]]] : [label];
}

/** A depth of -1 means everything below the item. */
function layoutOf({ id, properties, children }: Item, depth: number): unknown[] {
  // From the root, depth 1 gives its children without theirs. A depth of -1 goes on to -2 and -3
  // and never meets 0, so the leaves end the recursion.
  const shown = depth === 0 ? [] : children;
  return [id, properties, shown.map((child) => ["(ia{sv}av)", layoutOf(child, depth - 1)])];
}
