/*
 * Runs the real SystemIntegration against a fake desktop that records in one state object what it
 * is asked to do. openSystem builds the two and applies the starting preferences. A test then
 * edits that state or calls change, lets the system react, and checks the recorded state or the
 * lines of the log file. Tray, shortcuts, keep-awake, login item and notifications are each
 * covered this way.
 */
import { mkdtemp, readFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { UpdateMessage } from "../../../bridge/updates.ts";
import type { Desktop, MenuCommand, MenuEntry, Notifications } from "../../../desktop/desktop.ts";
import { defaultPreferences, type Preferences } from "../../../shared/settings/preferences.ts";
import type { SystemNotice } from "./notices.ts";
import { SystemIntegration } from "./system-integration.ts";
import type { RunningTask } from "./task-tray.ts";

type Notification = Parameters<Notifications["show"]>[0];

/** Keys that another application has. */
const taken = "Control+Alt+N";

async function openSystem(choices: Partial<Preferences> = {}, isPackaged = false) {
  const logPath = join(await mkdtemp(join(tmpdir(), "system-")), "log");
  // Change sets pile up here and are merged over the defaults in order, so a later value for a key
  // wins and earlier choices stay in force.
  const prefs: Partial<Preferences>[] = [choices];
  const state = {
    threads: [] as RunningTask[],
    isInFront: false,
    menu: [] as readonly MenuEntry[],
    menuChanges: 0,
    title: "",
    shortcuts: new Map<string, () => void>(),
    notifications: [] as Notification[],
    opened: [] as (string | undefined)[],
    told: [] as UpdateMessage[],
    isAwake: false,
    login: [] as boolean[],
  };
  const desktop = {
    facts: { isPackaged },
    createTray: () => ({
      setTitle: (title: string) => {
        state.title = title;
      },
      setMenu: (menu: readonly MenuEntry[]) => {
        state.menu = menu;
        state.menuChanges++;
      },
      destroy: () => {
        state.menu = [];
      },
    }),
    globalShortcuts: {
      isAvailable: true,
      register: async (keys: string, action: () => void) => {
        // Keys are refused even if this application itself holds them, so a key can pass from one
        // shortcut to the other only after it is unregistered.
        if (keys === taken || state.shortcuts.has(keys)) return false;
        state.shortcuts.set(keys, action);
        return true;
      },
      unregister: (keys: string) => void state.shortcuts.delete(keys),
      unregisterAll: () => state.shortcuts.clear(),
    },
    loginItem: { isAvailable: true, set: async (isOn: boolean) => void state.login.push(isOn) },
    // The flag falls only when the returned function is called, so a request that is never
    // released shows up as still awake.
    keepAwake: () => {
      state.isAwake = true;
      return () => {
        state.isAwake = false;
      };
    },
    notifications: {
      isAvailable: true,
      show: (notification: Notification) => void state.notifications.push(notification),
    },
  } as unknown as Desktop;
  const system = new SystemIntegration({
    desktop,
    prefs: () => Object.assign({}, defaultPreferences, ...prefs),
    isInFront: () => state.isInFront,
    showWindow: (threadId) => state.opened.push(threadId),
    toggleQuickWindow: () => state.opened.push("quick"),
    runningThreads: () => state.threads,
    broadcast: (message) => state.told.push(message),
    logPath,
  });
  // Without keys every preference is applied, so the starting choices have taken effect before the
  // test goes on.
  await system.apply();
  const change = (changes: Partial<Preferences>) => {
    prefs.push(changes);
    // Only the changed keys are passed, so a test also notices when a change fails to reach the
    // part that depends on it.
    return system.apply(Object.keys(changes) as (keyof Preferences)[]);
  };
  return {
    system,
    state,
    change,
    readLog: async () => (await readFile(logPath, "utf8")).trimEnd().split("\n"),
  };
}

test("the panel's icon lists running tasks and is told only of what changes there", async () => {
  const { system, state, change, readLog } = await openSystem();
  await change({ menuBarIcon: true });
  expect(state.menu.map((entry) => entry.kind === "command" && entry.label)).toContain("No running tasks");

  state.threads = Array.from({ length: 10 }, (_, number) => ({ id: `t${number}`, title: "x".repeat(60) }));
  system.tasksChanged();
  system.tasksChanged();
  expect(state.title).toBe(" 10");
  // One menu came from switching the tray on without tasks and one from the first tasksChanged.
  // The second call found the same tasks and set nothing.
  expect(state.menuChanges).toBe(2);
  const tasks = state.menu.filter(
    (entry): entry is MenuCommand => "label" in entry && entry.label.startsWith("x"),
  );
  // Of the 10 tasks the menu lists 8, and each title of 60 characters is cut to 48, while the
  // count in the title stays 10.
  expect(tasks.map(({ label }) => label.length)).toEqual(Array(8).fill(48));
  tasks[1]?.run(undefined);
  expect(state.opened).toEqual(["t1"]);

  await change({ menuBarIcon: false });
  expect(state.menu).toEqual([]);
  expect(await readLog()).toEqual(["tray on", "tray running 0", "tray running 10", "tray off"]);
});

test("a system-wide shortcut that can't be had leaves the present one", async () => {
  const { system, state, change, readLog } = await openSystem({ globalShortcut: "Alt+Space" });
  state.shortcuts.get("Alt+Space")?.();
  expect(state.opened).toEqual([undefined]);

  // While the window holds Alt+Space, the quick chat is refused it as the same key. Once the
  // window's setting becomes the taken keys, the settings differ, but Alt+Space is still
  // registered for the window. The quick chat's reason therefore turns into a failed registration.
  await change({ quickChatShortcut: "Alt+Space" });
  await change({ globalShortcut: taken });
  expect([...state.shortcuts.keys()]).toEqual(["Alt+Space"]);
  expect(system.shortcutStatus()).toEqual({
    global: { accelerator: taken, reason: "os_registration_failed", kept: "Alt+Space" },
    quick: { accelerator: "Alt+Space", reason: "os_registration_failed", kept: null },
  });
  expect(state.told).toContainEqual({ type: "command", name: "shortcut-failed" });
  expect(state.told).toContainEqual({ type: "command", name: "quick-shortcut-failed" });

  // Two changes in a row, each of which waits for the system.
  await Promise.all([change({ globalShortcut: "Control+Alt+Space" }), change({ globalShortcut: "off" })]);
  // The first change gives the window Control+Alt+Space, which frees Alt+Space for the quick chat.
  // The second then drops the window's keys. Run out of order or interleaved, they could leave
  // other keys registered.
  expect([...state.shortcuts.keys()]).toEqual(["Alt+Space"]);
  state.shortcuts.get("Alt+Space")?.();
  expect(state.opened).toEqual([undefined, "quick"]);
  expect(system.shortcutStatus()).toEqual({ global: null, quick: null });

  // A key moves from the quick chat to the window, and back.
  await change({ globalShortcut: "Alt+Space" });
  // The quick chat gives its key up before the window asks for it, so its conflict has nothing
  // kept.
  expect(system.shortcutStatus()).toMatchObject({ global: null, quick: { kept: null } });
  state.shortcuts.get("Alt+Space")?.();
  // Switching the window's shortcut off frees the key, and the same apply then registers it for
  // the quick chat, whose setting never changed.
  await change({ globalShortcut: "off" });
  state.shortcuts.get("Alt+Space")?.();
  expect(state.opened).toEqual([undefined, "quick", undefined, "quick"]);
  expect(system.shortcutStatus()).toEqual({ global: null, quick: null });
  expect(await readLog()).toContain("quick-shortcut failed Alt+Space (same_as_global_shortcut)");
  system.dispose();
  expect(state.shortcuts.size).toBe(0);
});

test("the computer stays awake while tasks run, if the person wants that", async () => {
  const { system, state, change } = await openSystem({ keepAwake: true });
  const running = [{ id: "a", title: "a" }];
  // Tasks change before the preference does, so both triggers are exercised: the second call
  // switches on through tasksChanged, the fourth through the preference.
  const isAwake = async (threads: typeof running, keepAwake: boolean) => {
    state.threads = threads;
    system.tasksChanged();
    await change({ keepAwake });
    return state.isAwake;
  };
  expect(await isAwake([], true)).toBe(false);
  expect(await isAwake(running, true)).toBe(true);
  expect(await isAwake(running, false)).toBe(false);
  expect(await isAwake(running, true)).toBe(true);
  // Tasks are still running and the preference is still on, so only dispose can have released the
  // request.
  system.dispose();
  expect(state.isAwake).toBe(false);
});

test("only a packaged application opens with the session", async () => {
  const built = await openSystem({ launchAtLogin: true });
  expect(built.state.login).toEqual([]);
  const { state, change } = await openSystem({ launchAtLogin: true }, true);
  await change({ launchAtLogin: false });
  // The true comes from the apply inside openSystem, the false from the change.
  expect(state.login).toEqual([true, false]);
});

const notice = { kind: "done", threadId: "t", title: "Done", body: "a" } as const;

// Each row holds the preferences, the notice, whether the window is in front, and whether an
// unforced notice appears. The failed kind follows notifyDone, while approval doesn't.
test.each<[Partial<Preferences>, SystemNotice, boolean, boolean]>([
  [{}, notice, false, true],
  [{}, notice, true, false],
  [{ notifyOnlyBackground: false }, notice, true, true],
  [{ notifyDone: false }, notice, false, false],
  [{ notifyDone: false }, { ...notice, kind: "failed" }, false, false],
  [{ notifyDone: false }, { ...notice, kind: "approval" }, false, true],
  [{ notifyBudget: false }, { ...notice, kind: "budget" }, false, false],
])("with %j a notice %j, window in front: %s, is shown: %s", async (choices, given, isInFront, isShown) => {
  const { system, state } = await openSystem(choices);
  // Setting this after openSystem works because the value is read anew for each notice.
  state.isInFront = isInFront;
  system.notify(given);
  expect(state.notifications).toHaveLength(isShown ? 1 : 0);
  // A forced notice is added in every row, so the count grows by exactly one whatever the first
  // call did.
  system.notify(given, true);
  expect(state.notifications).toHaveLength(isShown ? 2 : 1);
});

test("a click on a notice opens its task, or the window alone", async () => {
  const { system, state } = await openSystem({ notifySound: false });
  system.notify(notice);
  // The empty thread id must reach showWindow as undefined, which opens the window without a task.
  system.notify({ ...notice, kind: "budget", threadId: "" });
  for (const { onClick } of state.notifications) onClick();
  expect(state.notifications[0]).toMatchObject({ title: "Done", body: "a", isSilent: true });
  expect(state.opened).toEqual(["t", undefined]);
});
