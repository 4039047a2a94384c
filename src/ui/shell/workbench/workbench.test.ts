/*
 * Tests a whole workbench against a fake bridge, without React or a real page. `open` builds and
 * opens a window; the tests then call its operations or push messages as the main process would,
 * and read the store, the tab keys or the recorded bridge calls. Drafts, unsaved files, local
 * storage and the tasks shown elsewhere live in sets and a map shared by all windows of a test,
 * and are emptied before each one. Loading is asynchronous, so tests poll for its results, while
 * the effects of tab operations and of many pushes are expected at once.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { defaultPreferences } from "../../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../../shared/settings/public-settings.ts";
import { shortcutCommands } from "../../../shared/settings/shortcuts.ts";
import { cutOutputs, longOutputs } from "../../../shared/threads/long-outputs.ts";
import type { ThreadState, ThreadSummary } from "../../../shared/threads/thread.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";
import { managedPolicyDefault } from "../../base/state/policy.ts";
import { standInOrvane } from "./testing/stand-in-orvane.ts";
import { createWorkbench, type Workbench } from "./workbench.ts";

/**
 * Holds only a part of the real settings, hence the cast. `Gone` is marked as missing for the test
 * that starts a task in a folder that can't be found.
 */
const settings = {
  ...defaultPreferences,
  managed: managedPolicyDefault,
  hasKey: true,
  projects: [
    { path: "/home/ada/site", name: "Site" },
    { path: "/home/ada/gone", name: "Gone", missing: true },
  ],
  sshConnections: [],
} as unknown as PublicSettings;

/**
 * Adds a project and a server that `settings` lacks, so going from these settings back to
 * `settings` means that both were removed.
 */
const withShop = {
  ...settings,
  projects: [...settings.projects, { path: "/home/ada/shop", name: "Shop" }],
  sshConnections: [{ id: "server", name: "Server", host: "example.com" }],
} as PublicSettings;

const summary = (id: string, more: Partial<ThreadSummary> = {}): ThreadSummary => ({
  id,
  title: id,
  projectPath: "/home/ada/site",
  cwd: "/home/ada/site",
  modelId: "swift",
  budgetUsd: null,
  updatedAt: 1,
  stats: {} as ThreadSummary["stats"],
  ...more,
});
/**
 * `more` replaces whole parts and doesn't merge into them, so a test that needs another summary
 * passes a complete one made with `summary`.
 */
const thread = (id: string, more: Partial<ThreadState> = {}): ThreadState => ({
  summary: summary(id),
  items: [],
  usage: { inputTokens: 0, outputTokens: 0, cacheReadTokens: 0, estimatedCost: null },
  plan: [],
  running: false,
  ...more,
});

/**
 * What the stubbed local storage holds. It outlives a single window, which is how a second `open`
 * in the same test finds the tabs of the first.
 */
const storage = new Map<string, string>();
const drafts = new Set<string>();
/**
 * Deletes a draft at once and returns the function that puts it back. A closed home tab can
 * thereby get its text again when it is reopened.
 */
const forget = (key: string) => {
  drafts.delete(key);
  return () => void drafts.add(key);
};
/**
 * Paths of the files that count as unsaved, whatever their root.
 */
const dirty = new Set<string>();
/**
 * Ids of the tasks for which `shownTasks.isShown` answers that another window has them in view.
 */
const shownElsewhere = new Set<string>();

/**
 * Opens a window and returns without waiting for its start, so a test that depends on loaded data
 * has to poll for it first. `threads` is both what the bridge lists and what it can open, `own`
 * overrides settings, and `items` become the content of every opened task.
 */
function open(
  threadId: string | null = null,
  threads: readonly ThreadSummary[] = [summary("a"), summary("b")],
  own: Partial<typeof settings> = {},
  items: readonly ThreadItem[] = [],
) {
  // The bridge functions below read this object when they are called. A test can therefore replace
  // `current.settings` or `current.modelIds` and then push a command that makes the window load
  // them again.
  const current = { settings: { ...settings, ...own }, modelIds: ["swift", "deep"] };
  const stand = standInOrvane({
    getSettings: async () => current.settings,
    listThreads: async () => threads,
    listModels: async () => ({ ok: true, models: current.modelIds.map((id) => ({ id })) as never }),
    // An id that isn't listed gives null. A known task comes with its long outputs cut, and
    // `getLongOutputs` supplies them afterwards.
    openThread: async (id) =>
      threads.some((known) => known.id === id) ? cutOutputs(thread(id, { items })) : null,
    getLongOutputs: async ({ threadId, from }) => longOutputs(thread(threadId, { items }), from),
    getAccount: async () => ({ ok: false, error: "offline" }),
    listApprovals: async () => [],
    shortcutStatus: async () => ({ global: null, quick: null }),
    startThread: async () => ({ ok: true, threadId: "new" }),
    setPreferences: async () => settings,
    deleteThreads: async (ids) => ({ ok: true, deleted: ids.length }),
  });
  const workbench = createWorkbench(stand.orvane, {
    shownTasks: { show: () => {}, isShown: async (id) => shownElsewhere.has(id) },
    drafts: { has: (key) => drafts.has(key), forget },
  });
  // Lets a test make a file unsaved by adding its path to `dirty`, without an editor or any
  // content. The spy is set before the window opens.
  vi.spyOn(workbench.openFiles, "isDirty").mockImplementation((_root, path) => dirty.has(path));
  // Drops what follows `home:`, so that a test can expect a home tab without knowing its id. Other
  // keys stay whole.
  const keys = () => workbench.store.get().tabs.map(({ key }) => key.replace(/^home:.*/, "home"));
  const end = workbench.open(threadId);
  return { ...stand, current, workbench, keys, end, state: workbench.store.get };
}

beforeEach(() => {
  storage.clear();
  drafts.clear();
  dirty.clear();
  shownElsewhere.clear();
  vi.stubGlobal("localStorage", {
    getItem: (key: string) => storage.get(key) ?? null,
    setItem: (key: string, value: string) => storage.set(key, value),
  });
  // Just enough of a page for a window to open: the document finds no elements, and `window`
  // discards its listeners. Focus and key presses thus never arrive, and tests use `runCommand` or
  // a push in their place.
  const nothing = { querySelector: () => null, querySelectorAll: () => [] };
  vi.stubGlobal("MouseEvent", Event);
  vi.stubGlobal("document", { body: new EventTarget(), ...nothing });
  vi.stubGlobal("window", { addEventListener: () => {}, removeEventListener: () => {} });
});

test("a window opened for a task shows it beside the tabs of the last start", async () => {
  const first = open();
  // The model is chosen from what the bridge answers, so this waits until the start has got that
  // far.
  await expect.poll(() => first.state().modelId).toBe("swift");
  first.workbench.tabs.openThread("a");
  // Ends the window's subscriptions. Its tabs are in storage by then, where the next window reads
  // them.
  first.end();
  const second = open("b");
  await expect.poll(() => second.keys()).toEqual(["thread:a", "thread:b"]);
  expect(second.state().activeKey).toBe("thread:b");
});

test("tabs that a window hung with are not restored", async () => {
  const first = open();
  await expect.poll(() => first.state().modelId).toBe("swift");
  first.workbench.tabs.openThread("a");
  first.end();
  // Both later windows get the same report. The second leaves out `a` because of it, yet the third
  // restores `b`, which was opened since. One hang thus costs the stored tabs once, not at every
  // further start.
  const problems = [{ kind: "window-hung", at: 1 }] as const;
  const second = open(null, undefined, { problems });
  await expect.poll(() => second.state().modelId).toBe("swift");
  expect(second.keys()).toEqual(["home"]);
  second.workbench.tabs.openThread("b");
  second.end();
  // A reload, or a further window.
  const third = open(null, undefined, { problems });
  await expect.poll(() => third.keys()).toEqual(["thread:b"]);
});

test.each([
  ["asked for a new task", (workbench: Workbench) => workbench.tabs.newTask()],
  ["begun to write", ({ store }: Workbench) => void drafts.add(`home:${store.get().activeKey}`)],
])("the tabs of the last start don't hide what the person has %s", async (_, act) => {
  const first = open();
  await expect.poll(() => first.state().modelId).toBe("swift");
  first.workbench.tabs.openThread("a");
  first.end();
  const second = open();
  const { activeKey } = second.state();
  // Runs before the second window has finished starting, as nothing was awaited since `open`. The
  // stored tab arrives afterwards and is placed before the home tab, but the key in front must
  // stay the one noted above.
  act(second.workbench);
  await expect.poll(() => second.keys()).toEqual(["thread:a", "home"]);
  expect(second.state().activeKey).toBe(activeKey);
});

// The columns are the defaults of the new policy, changes to the person's settings, the models
// listed from then on, and the part of the state expected after it. In the last row the setting
// says `full`, yet the next task is expected to get `auto`.
test.each([
  ["sets effort and mode", { effort: "high", mode: "plan" }, {}, ["swift"], { effort: "high", mode: "plan" }],
  ["sets the model", { defaultModel: "deep" }, {}, ["swift", "deep"], { modelId: "deep" }],
  ["forbids the chosen model", {}, {}, ["deep"], { modelId: "deep" }],
  [
    "allows the person's full access again",
    {},
    { mode: "full" },
    ["deep"],
    { modelId: "deep", mode: "auto" },
  ],
] as const)(
  "the choices for the next task when a new policy %s",
  async (_, defaults, own, modelIds, next) => {
    const { current, push, state } = open();
    await expect.poll(() => state().modelId).toBe("swift");
    const managed = { ...settings.managed, revision: "new", defaults };
    // Settings and models are both replaced before the push, because `policy-changed` fetches the
    // settings and then the models in one go.
    current.settings = { ...settings, ...own, ...defaults, managed };
    current.modelIds = [...modelIds];
    push({ type: "command", name: "policy-changed" });
    await expect.poll(() => state()).toMatchObject(next);
  },
);

test("a connection that another window has made brings its models, and the old account goes", async () => {
  const { workbench, current, push, state } = open();
  await expect.poll(() => state().modelId).toBe("swift");
  // `getAccount` only answers with a failure here, so an account has to be put in by hand for its
  // removal to show.
  workbench.store.set({ account: { plan: "pro" } as never });
  current.settings = { ...settings, gatewayUrl: "https://other.example" };
  current.modelIds = ["other"];
  push({ type: "command", name: "prefs-changed" });
  await expect.poll(() => [state().modelId, state().account]).toEqual(["other", undefined]);
});

test("a sign-out in another window brings the greeting here too", async () => {
  const { current, push, state } = open();
  await expect.poll(() => state().modelId).toBe("swift");
  // A reload that finds no key is enough to open the settings; nothing in this window asked for
  // it.
  current.settings = { ...settings, hasKey: false };
  push({ type: "command", name: "prefs-changed" });
  await expect.poll(() => state().settingsOpen).toBe(true);
});

test("a home tab gives its place to a task unless a draft is in it", async () => {
  const { workbench, keys, state } = open();
  // The draft's key is `home:` followed by the tab's own key, which begins with `home:` too. This
  // draft keeps the first tab in place when `a` opens. The tab from `newTab` has none, so `b`
  // takes its place and three tabs remain instead of four.
  drafts.add(`home:${state().activeKey}`);
  workbench.tabs.openThread("a");
  expect(keys()).toEqual(["home", "thread:a"]);
  workbench.tabs.newTab();
  workbench.tabs.openThread("b");
  expect(keys()).toEqual(["home", "thread:a", "thread:b"]);
});

test("closing tabs shows a neighbour, keeps a session tab and can be taken back", async () => {
  const { workbench, keys, state } = open();
  await expect.poll(() => state().summaries).toHaveLength(2);
  workbench.tabs.openThread("a");
  workbench.tabs.openThread("b");
  workbench.tabs.openEditor({ kind: "file", root: "/home/ada/site", path: "x.ts" });
  dirty.add("x.ts");
  // The file is unsaved, so the request closes nothing yet and only notes the key in
  // `unsavedCloseKey`. An editor's key joins its root and path with a null character.
  workbench.tabs.requestClose(state().activeKey);
  expect(state().unsavedCloseKey).toBe("file:/home/ada/site\0x.ts");
  dirty.clear();
  // Emptying `dirty` tells nobody by itself. The change of the file store makes the workbench look
  // again and drop the question, which has no object once the file is saved.
  workbench.openFiles.store.set({ dirty: new Set() });
  expect(state().unsavedCloseKey).toBeUndefined();
  dirty.add("x.ts");
  // Asks to close every tab. Both tasks go, the unsaved file stays, and a home tab appears because
  // an editor alone is not a session tab. Of the two closed tasks `b` is the first to come back.
  workbench.tabs.closeAllBut(() => false);
  expect(keys()).toEqual(["file:/home/ada/site\0x.ts", "home"]);
  workbench.tabs.reopenClosedTab();
  expect(state().activeKey).toBe("thread:b");
});

test("a closed tab for a new task comes back with what was written there, an empty one not at all", () => {
  const { workbench, state } = open();
  const { activeKey } = state();
  drafts.add(`home:${activeKey}`);
  workbench.tabs.requestClose(activeKey);
  workbench.tabs.newTab();
  workbench.tabs.requestClose(state().activeKey);
  // Closing has taken the first tab's draft out of the set as well. The tab closed last was empty,
  // so reopening passes over it and returns the older one with its former key and its draft.
  expect([...drafts]).toEqual([]);
  workbench.tabs.reopenClosedTab();
  expect([state().activeKey, ...drafts]).toEqual([activeKey, `home:${activeKey}`]);
});

test.each([
  [
    "a comparison",
    (workbench: Workbench) => workbench.tabs.openRace("race"),
    { selectedProject: "/home/ada/shop" },
  ],
  [
    "a file",
    (workbench: Workbench) =>
      workbench.tabs.openEditor({ kind: "file", root: "/home/ada/shop", path: "x.ts" }),
    { selectedProject: "/home/ada/shop" },
  ],
  [
    "a task without a folder",
    (workbench: Workbench) => workbench.tabs.openThread("free"),
    { noFolder: true },
  ],
])("a window that starts with %s in front has its project chosen", async (_, show, expected) => {
  // No project is ever selected by hand in this test. The second window has to find it from the
  // restored tab in front: through the task `raced` for the comparison, through the root for the
  // file, and through `noFolder` for the task `free`.
  const threads = [
    summary("raced", { raceGroup: "race", projectPath: "/home/ada/shop" }),
    summary("free", { noFolder: true, projectPath: "" }),
  ];
  const first = open(null, threads, withShop);
  await expect.poll(() => first.state().modelId).toBe("swift");
  show(first.workbench);
  first.end();
  const second = open(null, threads, withShop);
  await expect.poll(() => second.state().modelId).toBe("swift");
  expect(second.state()).toMatchObject(expected);
});

test("what was typed for a queued message goes with the message", async () => {
  const { push } = open();
  const message = { id: "q", prompt: "Go on", mode: "ask", createdAt: 1, isBeingEdited: true } as const;
  push({ type: "thread", state: thread("a", { queue: [message] }) });
  drafts.add("queued:q");
  // News about another task says nothing about the queue of `a`, so the draft has to survive it.
  // It goes only when `a` itself reports a queue without `q`.
  push({ type: "thread", state: thread("b") });
  expect([...drafts]).toEqual(["queued:q"]);
  push({ type: "thread", state: thread("a", { queue: [] }) });
  expect([...drafts]).toEqual([]);
});

test("a project or server that was removed elsewhere is not chosen any more", async () => {
  const { workbench, current, push, state } = open(null, [], withShop);
  await expect.poll(() => state().modelId).toBe("swift");
  workbench.choice.select("/home/ada/shop");
  workbench.choice.chooseEnvironment("server");
  // This attempt is refused and leaves its reason in `sendError`. The reload below falls back to
  // the first project and to the local environment, and that change of choices clears the reason.
  await workbench.conversation.startTask("Begin");
  expect(state().sendError).not.toBe("");
  current.settings = settings;
  push({ type: "command", name: "prefs-changed" });
  await expect
    .poll(() => [state().selectedProject, state().environment])
    .toEqual(["/home/ada/site", "local"]);
  expect(state().sendError).toBe("");
});

test("why a message was refused is said until that has changed", async () => {
  const { workbench, current, push, state, orvane } = open(null, []);
  await expect.poll(() => state().modelId).toBe("swift");
  Object.assign(orvane, { startThread: async () => ({ ok: false, error: "No such folder" }) });
  await workbench.conversation.startTask("Begin");
  // The folder now turns out to be missing, which is an obstacle that appears and so leaves the
  // reason standing. Only its disappearance in the second reload clears the text. Clearing on both
  // would hide the refusal just as its cause becomes known.
  current.settings = {
    ...settings,
    projects: [{ path: "/home/ada/site", name: "Site", missing: true }] as never,
  };
  push({ type: "command", name: "prefs-changed" });
  await expect.poll(() => state().settings?.projects[0]?.missing).toBe(true);
  expect(state().sendError).toBe("No such folder");
  current.settings = settings;
  push({ type: "command", name: "prefs-changed" });
  await expect.poll(() => state().sendError).toBe("");
});

test("a task with long outputs shows at once, and has them whole soon after", async () => {
  const call = { kind: "tool", toolName: "run_commands", input: {}, status: "done" } as const;
  // Each output has 800 lines of five characters, about 4,000 in all, and 300 of them make some
  // 1.2 million. That is enough for the cut to make a clear difference.
  const items = Array.from({ length: 300 }, (_, index) => ({
    ...call,
    id: `call-${index}`,
    output: `${index} ${"line\n".repeat(800)}`,
  }));
  const { workbench, state } = open(null, [summary("a")], {}, items);
  const shown = () => state().threadStates.get("a")?.items;
  const sizes: number[] = [];
  // Notes the size of the shown items at each change of the store, so that the state in between
  // can be judged after the whole outputs have arrived.
  workbench.store.subscribe(() => sizes.push(JSON.stringify(shown() ?? "").length));
  workbench.tabs.openThread("a");
  await expect.poll(shown).toEqual(items);
  // Nothing loaded and an empty list both serialise to two characters, so the first size above 2
  // belongs to the first version with content. It has to be under an eighth of the whole, which
  // shows that the cut version came first.
  expect(sizes.find((size) => size > 2)).toBeLessThan(JSON.stringify(items).length / 8);
});

test("the search in a conversation closes when another one is shown", async () => {
  const { workbench, state } = open();
  await expect.poll(() => state().summaries).toHaveLength(2);
  for (const id of ["b", "a"]) workbench.tabs.openThread(id);
  workbench.store.set({ searchOpen: true });
  // `a` is already in front, so this shows no other conversation and the search stays. The step to
  // the next tab and the closing of `a` both bring up another one, and each has to close it.
  workbench.tabs.activate("thread:a");
  expect(state().searchOpen).toBe(true);
  workbench.tabs.cycle(1);
  expect(state().searchOpen).toBe(false);
  workbench.tabs.activate("thread:a");
  workbench.store.set({ searchOpen: true });
  workbench.tabs.requestClose("thread:a");
  expect(state().searchOpen).toBe(false);
});

test("the tab that a closed editor brings to the front shows its own task", () => {
  const { workbench, state } = open();
  workbench.tabs.openThread("a");
  workbench.tabs.openThread("b");
  workbench.tabs.activate("thread:a");
  workbench.tabs.openEditor({ kind: "file", root: "/home/ada/site", path: "x.ts" });
  workbench.tabs.requestClose(state().activeKey);
  // The editor was opened while `a` was in front, but the tab beside it is `b`. Both keys must
  // move together, or the tab in front and the task shown in the window would differ.
  expect(state()).toMatchObject({ activeKey: "thread:b", sessionKey: "thread:b" });
});

test.each([
  ["the shown page of the browser", ["one", "two"], [["browserCloseTab", "one"]], true],
  ["the panel when the browser has no page", [], [], false],
])("closing a tab closes %s", (_name, ids, closed, panelOpen) => {
  const { workbench, push, calls, state } = open();
  const tabs = ids.map((id) => ({ id })) as never;
  // The page in front is `one` in the first row and null in the second. This decides what
  // `close-tab` acts on: the page, while the panel stays open, or the panel itself.
  push({ type: "browser", state: { tabs, activeId: ids[0] ?? null, agent: null, takeover: null } });
  workbench.runCommand("show-browser");
  workbench.runCommand("close-tab");
  expect(calls.filter(([name]) => name === "browserCloseTab")).toEqual(closed);
  expect(state().panelOpen).toBe(panelOpen);
});

test("a model that is no longer listed gives way to one that is, but not to a failed listing", async () => {
  const { workbench, orvane, state } = open();
  await expect.poll(() => state().accountError).toBe("offline");
  // A failed listing also brings an empty list, and only `ok` sets it apart from a connection
  // without models. The chosen model therefore has to outlast it, and changes only after the
  // successful listing below.
  Object.assign(orvane, { listModels: async () => ({ ok: false, models: [], error: "offline" }) });
  await workbench.startup.loadModels();
  expect(state().modelId).toBe("swift");
  Object.assign(orvane, { listModels: async () => ({ ok: true, models: [{ id: "deep" }] }) });
  await workbench.startup.loadModels();
  expect(state().modelId).toBe("deep");
});

test("a fix that can't start from a comparison's tab says why", async () => {
  const { workbench, orvane, state } = open(null, [summary("a", { raceGroup: "race" })]);
  await expect.poll(() => state().modelId).toBe("swift");
  workbench.tabs.openRace("race");
  Object.assign(orvane, { startThread: async () => ({ ok: false, error: "offline" }) });
  // The reason is expected in a toast here, whereas a refused `startTask` leaves it in `sendError`
  // for the composer.
  await workbench.conversation.askToFix("Fix it", undefined);
  expect(state().toast).toEqual({ tone: "error", text: "offline" });
});

test("a task that ends unseen is news until its tab is shown", async () => {
  const { workbench, push, calls, state } = open();
  await expect.poll(() => state().summaries).toHaveLength(2);
  workbench.tabs.openThread("a");
  // A run has ended when a task that was running reports that it isn't, so it takes two pushes.
  // `a` is in front, which makes the end of `b` unseen.
  push({ type: "thread", state: thread("b", { running: true }) });
  push({ type: "thread", state: thread("b") });
  expect([...state().unreadDone]).toEqual(["b"]);
  // The window first asks whether another one shows the task, and that answer is asynchronous. The
  // local mark above is there at once, but the request to the bridge has to be awaited.
  await expect
    .poll(() => calls)
    .toContainEqual(["updateThreads", { threadIds: ["b"], patch: { unread: true } }]);
  workbench.tabs.openThread("b");
  expect(state().unreadDone.size).toBe(0);
});

test("a task that another window shows is not marked as news", async () => {
  const { push, calls, state } = open();
  await expect.poll(() => state().summaries).toHaveLength(2);
  shownElsewhere.add("a");
  for (const id of ["a", "b"]) {
    push({ type: "thread", state: thread(id, { running: true }) });
    push({ type: "thread", state: thread(id) });
  }
  // `a` ends first, so a mark for it would be the first call to arrive and the next expectation
  // would fail on its id.
  await expect.poll(() => calls.filter(([name]) => name === "updateThreads")).toHaveLength(1);
  expect(calls).toContainEqual(["updateThreads", { threadIds: ["b"], patch: { unread: true } }]);
});

test("a comparison that is shown leaves none of its tasks unread", async () => {
  const compared = { raceGroup: "race", unread: true };
  const { workbench, push, calls, state } = open(null, [
    summary("a", compared),
    summary("b", compared),
    summary("c"),
  ]);
  await expect.poll(() => state().summaries).toHaveLength(3);
  workbench.tabs.openRace("race");
  // Both compared tasks are marked as read in a single request. `c` belongs to no comparison and
  // is left out.
  expect(calls).toContainEqual(["updateThreads", { threadIds: ["a", "b"], patch: { unread: false } }]);
  // Lets a run of `a` begin and end while the comparison is in front. That counts as seen, even
  // though the pushed summary still says unread.
  for (const running of [true, false]) {
    push({ type: "thread", state: thread("a", { running, summary: summary("a", compared) }) });
  }
  expect(state().unreadDone.size).toBe(0);
});

test("a task or comparison that another window deleted does not come back, and its tab closes", async () => {
  const compared = summary("c", { raceGroup: "race" });
  const { workbench, push, keys, state } = open(null, [summary("a"), summary("b"), compared]);
  await expect.poll(() => state().summaries).toHaveLength(3);
  workbench.tabs.openRace("race");
  for (const id of ["a", "b"]) workbench.tabs.openThread(id);
  push({ type: "thread", state: thread("a") });
  // This list names `b` alone, so `a` and `c` are gone although both were known a moment ago. The
  // tab of `a` closes, and so does the comparison, whose only task was `c`.
  push({ type: "threads", threads: [summary("b")] });
  push({ type: "thread", state: thread("b") });
  expect(state().summaries.map(({ id }) => id)).toEqual(["b"]);
  expect(keys()).toEqual(["thread:b"]);
  // Tabs that closed because their task was deleted are not kept for reopening, so this changes
  // nothing.
  workbench.tabs.reopenClosedTab();
  expect(keys()).toEqual(["thread:b"]);
});

test.each([
  ["a missing folder", { selectedProject: "/home/ada/gone" }, "can't be found"],
  ["no project", { selectedProject: undefined }, "project"],
  ["no folder for a comparison", { noFolder: true, raceModels: ["swift", "deep"] }, "folder"],
])("starting with %s is refused below the composer", async (_name, change, words) => {
  const { workbench, calls, state } = open();
  await expect.poll(() => state().modelId).toBe("swift");
  workbench.store.set(change);
  expect(await workbench.conversation.startTask("go")).toBe(false);
  expect(state().sendError.toLowerCase()).toContain(words);
  // The refusal has to come from the window itself, before the bridge is asked for anything.
  expect(calls.some(([name]) => name === "startThread" || name === "startRace")).toBe(false);
});

test("what else is written on the home screen stays when a task is started from it", async () => {
  const { workbench, keys, state } = open();
  await expect.poll(() => state().modelId).toBe("swift");
  // The message goes to `startTask` directly, so this draft is something else that is written on
  // the same screen. It keeps the home tab, and the new task opens beside it instead of in its
  // place.
  drafts.add(`home:${state().activeKey}`);
  await workbench.conversation.startTask("go");
  expect(keys()).toEqual(["home", "thread:new"]);
  expect(drafts.size).toBe(1);
});

test("a refusal that comes when another task is shown does not stand at that one's composer", async () => {
  const { workbench, push, state, orvane } = open();
  await expect.poll(() => state().summaries).toHaveLength(2);
  workbench.tabs.openThread("a");
  push({ type: "thread", state: thread("a") });
  Object.assign(orvane, { sendMessage: async () => ({ ok: false, error: "offline" }) });
  // The answer is still outstanding when `b` comes to the front. The refusal concerns `a`, so it
  // must not appear as `sendError` under the composer of `b` and comes as a toast.
  const sending = workbench.conversation.sendToThread("one");
  workbench.tabs.openThread("b");
  expect(await sending).toBe(false);
  expect(state()).toMatchObject({ sendError: "", toast: { tone: "error", text: "offline" } });
});

test("a message queued at the very end of a run is sent all the same", async () => {
  const { workbench, push, calls, state } = open();
  await expect.poll(() => state().summaries).toHaveLength(2);
  workbench.tabs.openThread("a");
  // The window goes on believing that `a` is running, since no push about the end follows. The
  // queue has to be resumed nevertheless, with the task's id alone and no choices from the
  // composer.
  push({ type: "thread", state: thread("a", { running: true }) });
  await workbench.conversation.sendToThread("next", {}, "queue");
  await expect.poll(() => calls.at(-1)).toEqual(["queueResume", { threadId: "a" }]);
});

test("no limit is sent as null, an untouched budget not at all", async () => {
  const { workbench, push, calls, state } = open();
  await expect.poll(() => state().summaries).toHaveLength(2);
  workbench.tabs.openThread("a");
  push({ type: "thread", state: thread("a") });
  await workbench.conversation.sendToThread("one");
  workbench.conversation.chooseBudget("a", null);
  await workbench.conversation.sendToThread("two");
  await workbench.conversation.sendToThread("three");
  const sent = calls.filter(([name]) => name === "sendMessage").map(([, request]) => request as object);
  // `in` tells a null from an absent key. Only the second request carries the budget, as null for
  // no limit; by the third the choice has been used up and the key is absent again.
  expect(sent.map((request) => "budgetUsd" in request)).toEqual([false, true, false]);
});

test("a task that is taken up again keeps its own mode, unless another one was chosen in it", async () => {
  const { workbench, state, push, calls } = open("b");
  await expect.poll(() => state().models).toHaveLength(2);
  const { conversation, tabs } = workbench;
  // Gives the request of the latest `sendMessage`, or undefined when there was none.
  const sentMode = () => calls.flatMap(([name, sent]) => (name === "sendMessage" ? [sent] : [])).at(-1);
  // Chosen while `b` is in front, so it must not carry over to `a`, whose last mode was
  // `question`. The later change to `edits` happens in `a` and therefore does count there.
  await conversation.changeMode("full", true);
  tabs.openThread("a");
  push({ type: "thread", state: thread("a", { summary: summary("a", { lastMode: "question" }) }) });
  await conversation.continueTask();
  expect(sentMode()).toMatchObject({ mode: "question" });
  await conversation.changeMode("edits");
  await conversation.continueTask();
  expect(sentMode()).toMatchObject({ mode: "edits" });
});

test("a queued message that was kept back gets what is chosen in the composer now", async () => {
  const { workbench, state, push, calls } = open("a", undefined, { fullAccessLocked: true });
  await expect.poll(() => state().models).toHaveLength(2);
  // What is stored with the message can't be used any more: the settings lock full access, and
  // `gone` is not among the listed models.
  const message = { id: "1", prompt: "Go on", mode: "full", modelId: "gone", createdAt: 0 } as const;
  push({ type: "thread", state: thread("a", { queue: [message] }) });
  workbench.conversation.chooseBudget("a", 5);
  await workbench.conversation.queueOf("a").resume();
  // The resume has to carry the composer's mode, the listed model and the budget of 5 in place of
  // the stored values. `toEqual` treats an undefined `effort` like an absent one.
  const choices = { mode: state().mode, modelId: "swift", effort: undefined, budgetUsd: 5 };
  expect(calls.at(-1)).toEqual(["queueResume", { threadId: "a", ...choices }]);
});

test("a key press that menu and page both report runs its command once", async () => {
  const { workbench, push, keys } = open();
  // The push plays the part of the menu, and the call below that of the page. If both ran, there
  // would be three home tabs: the first and two new ones.
  push({ type: "command", name: "new-tab" });
  workbench.runCommand("new-tab");
  expect(keys()).toEqual(["home", "home"]);
});

test("tasks that work side by side keep their places in the list", async () => {
  const { push, state } = open();
  await vi.waitFor(() => expect(state().summaries).toHaveLength(2));
  const work = (id: string, updatedAt: number, running = true) =>
    push({ type: "thread", state: thread(id, { running, summary: summary(id, { updatedAt }) }) });
  const order = () => state().summaries.map(({ id }) => id);
  work("a", 1_000);
  work("b", 1_010);
  const before = state().summaries;
  work("a", 1_020);
  work("b", 1_030);
  work("a", 1_040);
  // Compares the array itself, not its content. While both tasks run, the pushes from 1,020 to
  // 1,040 must not even replace the list with an equal one.
  expect(state().summaries).toBe(before);
  // The end of a run does reorder the list: `a` now has 1,050 against at most 1,030 for `b`, and
  // comes first.
  work("a", 1_050, false);
  expect(order()).toEqual(["a", "b"]);
});

test("a question about a selection joins what is already written", () => {
  const { workbench, state } = open();
  workbench.conversation.askAboutSelection("src/a.ts", "x".repeat(10_000), 3, 9);
  const { text, target, isAddition } = state().draftRequest ?? {};
  expect({ target, isAddition }).toEqual({ target: "home", isAddition: true });
  // Of the 10,000 selected characters 6,000 are kept. The dot between 3 and 9 stands for whichever
  // single character joins the line numbers.
  expect(text).toMatch(/^@src\/a\.ts \(lines 3.9\):\n```\nx{6000}\n```\n$/);
});

test("a question about a selection leads from a comparison to the composer that gets it", () => {
  const { workbench, state } = open();
  workbench.tabs.openRace("race");
  workbench.conversation.askAboutSelection("src/a.ts", "x", 3, 3);
  expect(state().activeKey).toMatch(/^home:/);
});

test("every command that menus offer has a runner, and no other has one", () => {
  const { workbench, state } = open();
  const offered = shortcutCommands.map(({ id }) => id);
  // The order is compared too, so the list has to follow `shortcutCommands`. A command without a
  // runner, or one more than offered, would make the two differ.
  expect(workbench.listCommands(state()).map(({ id }) => id)).toEqual(offered);
});
