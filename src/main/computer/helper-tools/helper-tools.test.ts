/*
 * Runs the computer tools over a fake helper and checks the helper calls, the approval requests
 * and the text that comes back. `open` builds a separate world for each call, including the tools'
 * own scales and hints, so nothing carries over between tests. A test changes the world's apps,
 * elements or reaction to an action, then goes through `use` for a tool or `run` for a script.
 * Reads are answered from the world without a record; other helper calls are noted in `done`
 * before the reaction runs, so an action that fails still shows up there.
 */
import { expect, test } from "vitest";
import type { ToolOutput } from "../../../agent/tool.ts";
import type { Message } from "../helper/connection.ts";
import type { ScriptChannel } from "../script/protocol.ts";
import { createHelperMachineTools } from "./helper-tools.ts";
import { textsOf } from "./read-window.ts";
import { findRunningApp } from "./running-apps.ts";

/**
 * The array index becomes the window number and the title becomes part of the id, so "id-b" in a
 * result proves that window "b" was read.
 */
const app = (pid: number, name: string, bundleId: string, ...titles: string[]) => ({
  name,
  bundleId,
  pid,
  windows: titles.map((title, window) => ({ window, id: `id-${title}`, title })),
});
/**
 * The picture is half the window's size: the point 10, 20 in it lies at 20, 40 in the window.
 */
const picture = { data: "", mediaType: "image/jpeg", width: 100, height: 50, scale: 0.5 };

/** The tools over a helper that notes what it is to do. */
function open({ approves = true } = {}) {
  const apps = [
    app(1, "Notes", "notes", "a", "b"),
    app(2, "Edge", "msedge", "page"),
    app(3, "Ours", "ours", "x"),
  ];
  const world = {
    apps,
    items: [{ id: 5, role: "Button", label: "Buy now", frame: [10, 10, 21, 20] }] as object[],
    // Tests replace this to throw, to stop the run or to open a window in answer to an action.
    onAct: (_: string) => {},
  };
  const [done, asked]: [string[], object[]] = [[], []];
  const helper = {
    // Process 3, "Ours", plays the program's own process, which must not be found or listed.
    isOwnProcess: (pid: number) => pid === 3,
    async call(method: string, params: Message = {}, { signal }: { signal?: AbortSignal } = {}) {
      // A call made after Stop fails before it is recorded, so `done` holds only what was really
      // started.
      signal?.throwIfAborted();
      // The copy keeps a list taken before the steps unchanged when a test later pushes an app
      // into the world.
      if (method === "list_apps") return structuredClone(apps);
      if (method === "menu_items") return [{ title: "Delay" }, { title: "&Delete…" }];
      if (method === "get_window_state") {
        // A request without a window id gets the application's first window. The id doubles as the
        // title, so the text of a reading shows which window was meant.
        const id = params.window_id ?? apps.find(({ pid }) => pid === params.pid)?.windows[0]?.id;
        return {
          id,
          title: id,
          tree: "tree",
          items: world.items,
          ...(params.screenshot === true && { screenshot: picture }),
        };
      }
      done.push(`${method} ${JSON.stringify(params)}`);
      return world.onAct(method);
    },
  };
  // Kept in a variable because the tools are created once, while `run` swaps in another script
  // each time. The sandbox ignores the code it is given and calls this function.
  let script = async (_call: ScriptChannel["call"]): Promise<unknown> => undefined;
  const tools = createHelperMachineTools({
    platform: "win32",
    helper,
    sandbox: { run: (_code, { call }) => script(call) },
    rememberThumbnail: async () => {},
    openLink: async (address) => void done.push(`link ${address}`),
    gate: {
      // Only the bundle id "vault" is refused, so a refusal shows that the names of the
      // application found were judged.
      findAppRefusal: (_context, names) => (names.includes("vault") ? "Not that one." : undefined),
      async approveStep(_context, _app, step) {
        // Recorded before the answer, so refused steps are listed too.
        asked.push(step);
        return approves ? { approved: true } : { approved: false, reason: "No." };
      },
      // Here any difference between the step as given and the step with its real names counts as
      // unjudged.
      hasUnjudgedWords: (judged, real) => JSON.stringify(judged) !== JSON.stringify(real),
      // With this fixed to false, a Return goes unasked only through the check for a typed web
      // address.
      isHarmlessReturn: () => false,
    },
  });
  const asText = (output: ToolOutput = "") => (typeof output === "string" ? output : textsOf(output));
  const use = async (
    name: string,
    input: object,
    { sessionId = "one", signal = new AbortController().signal } = {},
  ) =>
    asText(
      await tools
        .find((tool) => tool.name === name)
        ?.execute(input, { sessionId, toolCallId: "call", signal }),
    );
  const run = (given: typeof script) => {
    script = given;
    return use("computer_script", {});
  };
  return { world, helper, done, asked, use, run };
}

test("an app is found by the unique beginning of its name, and never our own", async () => {
  const { world, helper, use } = open();
  // Spaces and case do not matter, and "note" is a unique beginning while Notes is the only such
  // app. Once Notepad runs too, the same word fits two apps and is reported as not running.
  expect((await findRunningApp({ helper }, " NOTE ")).pid).toBe(1);
  world.apps.push(app(4, "Notepad", "notepad"));
  await expect(findRunningApp({ helper }, "note", 0)).rejects.toThrow(
    'note is not running. Open it first with computer_apps (open: "note").',
  );
  await expect(findRunningApp({ helper }, "Ours", 0)).rejects.toThrow("not running");
  expect(await use("computer_apps", {})).toBe(
    'Notes [notes]\n    window 0: "a"\n    window 1: "b"\nEdge [msedge]\n    window 0: "page"\nNotepad [notepad]\n    (no open windows)',
  );
});

test("all steps go to the one window, in its own units, and end at the first failure", async () => {
  const { world, done, use } = open();
  // This reading with a picture stores the scale 0.5 for window 1, which the steps below depend
  // on.
  await use("computer_state", { app: "Notes", window: 1, screenshot: true });
  world.onAct = (method) => {
    if (method === "press_key") throw new Error("no key");
  };
  // The null stands for a field the step does not use and must not reach the helper. The key step
  // fails, so the activate step after it must never run.
  const steps = [
    { action: "click", x: 10, y: 20, element: null },
    { action: "menu", path: ["Delay"] },
    { action: "key" },
    { action: "activate" },
  ];
  await expect(use("computer_act", { app: "Notes", window: 1, steps })).rejects.toThrow(
    '1. click ✓\n2. menu ✓\n3. key failed: no key\n\nWindow 1 "id-b" · 0 elements\ntree',
  );
  // No picture was taken of window 0, so its coordinates pass unchanged as 10, 20, whereas window
  // 1 got 20, 40.
  await use("computer_act", { app: "Notes", steps: steps.slice(0, 1) });
  await expect(use("computer_act", { app: "Notes", window: 2, steps })).rejects.toThrow(
    'Notes has no window 2; its windows: 0 "a", 1 "b"',
  );
  expect(done).toEqual([
    'click {"pid":1,"window":1,"window_id":"id-b","x":20,"y":40}',
    'menu {"pid":1,"window_id":"id-b","path":["Delay"]}',
    'press_key {"pid":1,"window":1,"window_id":"id-b","key":""}',
    'click {"pid":1,"window":0,"x":10,"y":20}',
  ]);
});

test("Stop ends a wait, and no step follows", async () => {
  const { world, done, use } = open();
  const stop = new AbortController();
  // The abort waits for the next turn of the event loop, so the activate call finishes first and
  // Stop arrives during the waiting.
  world.onAct = () => setImmediate(() => stop.abort(new Error("Stop")));
  const steps = [
    { action: "activate" },
    ...Array(10).fill({ action: "wait", seconds: 10 }),
    { action: "type", text: "a" },
  ];
  // The anchored pattern checks that the stop error comes through bare, without the step log
  // around it.
  await expect(use("computer_act", { app: "Notes", steps }, stop)).rejects.toThrow(/^Stop$/);
  expect(done).toHaveLength(1);
});

test("a step is asked about with the real label or title, whatever the model has given", async () => {
  const { done, asked, use, run } = open({ approves: false });
  const refusal = "the person did not allow this step";
  // The model's label "OK" hides a button that reads "Buy now", and "dele" is a shortened form of
  // the menu title "&Delete…". Both must be replaced before the person is asked.
  for (const step of [
    { action: "click", element: 5, label: "OK" },
    { action: "menu", path: ["Edit", "dele"] },
  ]) {
    await expect(use("computer_act", { app: "Notes", steps: [step] })).rejects.toThrow(
      `${refusal} (${step.action}): No.`,
    );
    await expect(run((call) => call("step", { app: "Notes", step }))).rejects.toThrow(
      `failed after 1 call(s): ${refusal}`,
    );
  }
  const [click, menu] = [
    { action: "click", element: 5, label: "Buy now" },
    { action: "menu", path: ["Edit", "&Delete…"] },
  ];
  // Each step is asked about twice, once through the act tool and once through a script, and
  // nothing reaches the helper because every request is refused.
  expect([asked, done]).toEqual([[click, click, menu, menu], []]);
});

// For the allowed app, the hint and the tree belong to the new window "id-n". For the refused one
// the window is only named, and the tree is that of Notes.
test.each([
  [
    "calculatorapp",
    /^About New: Type.*\n1\. key ✓\nA new window opened: New \[calculatorapp\] window 0 "n"\..*\nWindow 0 "id-n"/,
  ],
  ["vault", /^1\. key ✓\nA new window opened: New \[vault\]\. Not that one\.\nWindow 0 "id-a"/],
])("a step opens a window of %s", async (bundleId, expected) => {
  const { world, use } = open();
  world.onAct = () => void world.apps.push(app(9, "New", bundleId, "n"));
  expect(await use("computer_act", { app: "Notes", steps: [{ action: "key", key: "f1" }] })).toMatch(
    expected,
  );
});

test("the app that was found is judged, for reads and for every call of a script", async () => {
  const { world, use, run } = open();
  // The request says just "sec", which the gate would accept; the refusal has to come from the
  // bundle id of the app found.
  world.apps.push(app(9, "Secrets", "vault", "all"));
  await expect(use("computer_state", { app: "sec" })).rejects.toThrow("Not that one.");
  for (const name of ["resolve", "elements", "tree", "menuItems", "screenshot", "step"]) {
    await expect(run((call) => call(name, { app: "sec" }))).rejects.toThrow("Not that one.");
  }
});

test("a hint is given once in each session", async () => {
  const { use } = open();
  const hasHint = async (sessionId: string) =>
    (await use("computer_state", { app: "edge" }, { sessionId })).startsWith("About Edge: ");
  // The second reading in session "one" has no hint, while session "two" still gets its own.
  expect([await hasHint("one"), await hasHint("one"), await hasHint("two")]).toEqual([true, false, true]);
});

test("a script opens links and apps, and loads an address only in a browser", async () => {
  const { done, run } = open();
  const opening = (target: string) => run((call) => call("open", { target }));
  const going = (app: string, url: string) =>
    run((call) => call("step", { app, step: { action: "go", url } }));
  await expect(opening("ssh://host")).rejects.toThrow("only web, mail and file links");
  await expect(going("Edge", "file:///a")).rejects.toThrow("go() takes a web address");
  await expect(going("Edge", "https://a.example\ntext")).rejects.toThrow("go() takes a web address");
  await expect(going("Notes", "https://a.example")).rejects.toThrow("Notes is not one");
  await opening("mailto:a@b");
  await opening("Paint");
  await going("Edge", "https://a.example");
  // The refused targets and addresses leave no trace here. Going to an address takes three helper
  // calls: focus the address bar, type, press return. The replacement drops the target fields,
  // which are the same in all three.
  expect(done.map((line) => line.replace('"pid":2,"window":0,', ""))).toEqual([
    "link mailto:a@b",
    'launch_app {"app":"Paint"}',
    'press_key {"key":"cmd+l"}',
    'type_text {"text":"https://a.example"}',
    'press_key {"key":"return"}',
  ]);
});

test.each([
  ["Edge", "a.example/b", 0],
  ["Edge", "see you", 1],
  ["Notes", "a.example", 1],
])("Return in the address bar of %s, which holds %j, asks %i times", async (name, value, times) => {
  const { world, asked, run } = open();
  world.items = [{ id: 1, role: "TextField", label: "Address and search bar", focused: true, value }];
  // Only a browser whose focused address field holds something shaped like a web address skips the
  // question. "see you" is not an address, and Notes is not a browser.
  await run((call) => call("step", { app: name, step: { action: "key", key: "Return" } }));
  expect(asked).toHaveLength(times);
});

test("a script's frames follow its picture, a long value is cut, and a failure keeps its pictures", async () => {
  const { run } = open();
  const frames = run(async (call) => {
    await call("screenshot", { app: "Notes" });
    throw new Error(JSON.stringify(await call("elements", { app: "Notes" })));
  });
  // The frame 10, 10, 21, 20 is halved to match the picture, and 10.5 is rounded to 11. The
  // promise resolves although the script threw, because a picture had been taken.
  expect(await frames).toMatch(/^The script failed after 2 call\(s\): .*"frame":\[5,5,11,10\]/);
  // The limit counts the JSON text, so the opening quote plus 23,999 letters make 24,000
  // characters.
  expect(await run(async () => "x".repeat(30_000))).toBe(
    `Returned: "${"x".repeat(23_999)}… (cut; return less)`,
  );
  expect(await run(async () => null)).toBe("Returned: (nothing returned)");
});
