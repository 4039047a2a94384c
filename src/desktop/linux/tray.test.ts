/*
 * Runs `createTray` against a bus opened for each test, on which a second connection plays the
 * panel: it takes the watcher's name, records what registers, and then calls the icon and its menu
 * as a panel would. The tray connects in the background, so the tests poll for its registration
 * before they look up its connection. That lookup takes the newest name on the bus, which requires
 * the panel to connect before the tray.
 */
import { PNG } from "pngjs";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openPrivateBus, type PrivateBus } from "../../../tests/support/private-bus.ts";
import type { MenuEntry, MenuRole } from "../desktop.ts";
import { type Bus, unwrapVariant } from "./bus.ts";
import { createTray, type TrayHost } from "./tray.ts";

let privateBus: PrivateBus;
beforeEach(async () => {
  privateBus = await openPrivateBus();
});
afterEach(() => privateBus.close());

const picture = new PNG({ width: 2, height: 1 });
// An opaque black pixel and a nearly black one with opacity 64, as red, green, blue and opacity.
picture.data = Buffer.from([0, 0, 0, 255, 9, 9, 9, 64]);
const icon = PNG.sync.write(picture);

/**
 * Shared by the tests and not emptied between them; the exact comparison below holds because a
 * single test clicks a role.
 */
const roles: MenuRole[] = [];
/**
 * A function, because the bus address exists only once `beforeEach` has run.
 */
const host = (): TrayHost => ({
  busAddress: privateBus.address,
  env: { XDG_CURRENT_DESKTOP: "GNOME" },
  colourScheme: { isDark: false, onChange: () => () => {} },
  runRole: (role) => roles.push(role),
});

/** Acts as the panel on the bus, and returns the paths of the registered icons. */
async function openPanel(bus: Bus): Promise<unknown[]> {
  const name = "org.kde.StatusNotifierWatcher";
  const paths: unknown[] = [];
  const run = (path: unknown) => {
    paths.push(path);
    return [];
  };
  const methods = { RegisterStatusNotifierItem: { takes: ["s"], answers: [], run } };
  // Served before the name is taken: the tray registers as soon as the name has an owner, and its
  // call must find the object.
  bus.serve("/StatusNotifierWatcher", [{ name, methods }]);
  await bus.takeName(name);
  return paths;
}

/** Returns the name of the newest connection on the bus. */
async function newestName(bus: Bus): Promise<string> {
  const daemon = { destination: "org.freedesktop.DBus", path: "/", interface: "org.freedesktop.DBus" };
  const [names] = await bus.call<[string[]]>({ ...daemon, member: "ListNames", answers: "as" });
  // Compared as numbers, since as text ":1.9" would come after ":1.10". Names of another form
  // count as 0.
  return `:1.${Math.max(...names.flatMap((name) => Number(/^:1\.(\d+)$/.exec(name)?.[1] ?? [])))}`;
}

test("an icon appears in a panel that opens later, and goes for good", async () => {
  const panel = await privateBus.connect();
  let clicks = 0;
  const tray = createTray({ icon, isTemplate: true, tooltip: "App", onClick: () => clicks++ }, host());
  tray.setTitle(" 3");
  const panelName = await newestName(panel);
  // A newer name means that the tray has connected while there is no panel, so the registration
  // below must come from its watch on the name.
  await expect.poll(() => newestName(panel)).not.toBe(panelName);
  const paths = await openPanel(panel);
  await expect.poll(() => paths).toEqual(["/StatusNotifierItem"]);

  const owner = { destination: await newestName(panel), path: "/StatusNotifierItem" };
  const [pairs] = await panel.call<[[string, unknown][]]>({
    ...owner,
    interface: "org.freedesktop.DBus.Properties",
    member: "GetAll",
    takes: "s",
    args: ["org.kde.StatusNotifierItem"],
    answers: "a{sv}",
  });
  // The title " 3" follows the tooltip as it is, but is trimmed for the label. As a template on
  // GNOME, the picture keeps its opacities, 255 and 64, which now come first, and its colours
  // become white.
  expect(Object.fromEntries(pairs.map(([key, value]) => [key, unwrapVariant(value)]))).toMatchObject({
    ToolTip: ["", [], "App 3", ""],
    XAyatanaLabel: "3",
    IconPixmap: [[2, 1, Buffer.from([255, 255, 255, 255, 64, 255, 255, 255])]],
  });
  const item = { ...owner, interface: "org.kde.StatusNotifierItem" };
  await panel.call({ ...item, member: "Activate", takes: "ii", args: [5, 5] });
  expect(clicks).toBe(1);

  tray.destroy();
  // The end of the connection is what removes the icon, and the bus may notice it a little later.
  await expect.poll(() => panel.hasOwner(owner.destination)).toBe(false);
});

test("a menu is drawn by the panel, and a click means what the person saw", async () => {
  const panel = await privateBus.connect();
  const paths = await openPanel(panel);
  const tray = createTray({ icon, tooltip: "App", onClick() {} }, host());
  const runs: string[] = [];
  const command = (label: string, isDisabled = false): MenuEntry => ({
    kind: "command",
    label,
    isDisabled,
    run: () => runs.push(label),
  });
  const quit: MenuEntry = { kind: "role", role: "quit", label: "Quit" };
  const heading = command("Running tasks", true);
  tray.setMenu([command("Show"), { kind: "separator" }, heading, command("fix_it"), quit]);
  await expect.poll(() => paths).toHaveLength(1);

  const menu = {
    destination: await newestName(panel),
    path: "/StatusNotifierItem/menu",
    interface: "com.canonical.dbusmenu",
  };
  const changes: unknown[] = [];
  // Subscribed after the first menu, so that just the rebuilds below are counted.
  panel.onSignal({ ...menu, member: "LayoutUpdated" }, ([revision]) => changes.push(revision));
  const readMenu = async () => {
    // Item 0 is the root, and -1 asks for the whole tree below it.
    const read = { takes: "iias", args: [0, -1, []], answers: "u(ia{sv}av)" };
    const [, [, , children]] = await panel.call<[number, [number, unknown, unknown[]]]>({
      ...menu,
      member: "GetLayout",
      ...read,
    });
    return children.map((child) => {
      const [id, pairs] = unwrapVariant(child) as [number, [string, unknown][]];
      const properties = Object.fromEntries(pairs.map(([key, value]) => [key, unwrapVariant(value)]));
      return { id, ...properties };
    });
  };
  const click = (id: number) =>
    panel.call({ ...menu, member: "Event", takes: "isvu", args: [id, "clicked", ["s", ""], 0] });

  const opened = await readMenu();
  expect(opened).toMatchObject([
    { label: "Show" },
    { type: "separator" },
    { label: "Running tasks", enabled: false },
    { label: "fix__it" },
    { label: "Quit" },
  ]);
  // Rebuilt while the person looks at it: first the same, then with another task.
  tray.setMenu([command("Show"), { kind: "separator" }, heading, command("fix_it"), quit]);
  // The five entries have the ids 1 to 5. "other" has a new key and gets 6, so 4 no longer leads
  // anywhere.
  tray.setMenu([command("Show"), { kind: "separator" }, heading, command("other"), quit]);
  // These are the ids from before the rebuilds: "Show" and "Quit" still act, while the separator,
  // the disabled heading and the replaced "fix_it" do nothing.
  for (const { id } of opened) await click(id);
  expect(runs).toEqual(["Show"]);
  expect(roles).toEqual(["quit"]);
  // The identical rebuild sent no signal; the one with "other" did.
  expect(changes).toHaveLength(1);
  expect((await readMenu())[3]).toMatchObject({ label: "other" });
  tray.destroy();
});
