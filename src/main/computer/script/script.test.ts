/*
 * Checks script runs end to end in hidden pages of a real browser. One shell and one sandbox are
 * opened up front and shared, while a test that closes pages makes sandboxes of its own. Scripts
 * go through `run`, where a handler function answers their calls in place of the computer, so a
 * test can record steps, fail a call or hold its answer back. Some tests also ask the browser for
 * its targets, to see that workers and pages are really gone.
 */
import { once } from "node:events";
import { type AddressInfo, createServer } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openShell, type TestShell } from "../../../../tests/support/open-shell.ts";
import { openHiddenPage } from "../../../desktop/chromium/hidden-page.ts";
import type { HiddenPage } from "../../../desktop/computer-facilities.ts";
import type { CallArguments } from "./protocol.ts";
import { runComputerScript, type ScriptCallHandler, type ScriptOptions } from "./run-script.ts";
import { scaleStepCoordinates } from "./scale-step.ts";
import { ScriptSandbox } from "./script-sandbox.ts";

let shell: TestShell;
let sandbox: ScriptSandbox;
/**
 * Kept in the order of opening, so `pages.at(-1)` is the page that a sandbox opened last.
 */
const pages: HiddenPage[] = [];
const desktop = {
  async openHiddenPage(html: string) {
    const page = await openHiddenPage(await shell.shell.runningBrowser(), html);
    pages.push(page);
    return page;
  },
};
beforeAll(async () => {
  shell = await openShell();
  shell.pages.set("/", "<p>Hello");
  await shell.open("/");
  sandbox = new ScriptSandbox(desktop);
});
afterAll(() => shell.close());

/**
 * The dotted capital İ matters: the query "iptal" in the table below must still find element 3.
 */
const elements = [
  { id: 1, role: "Window", label: "Untitled" },
  { id: 2, role: "Button", label: "OK", actions: ["Press"], enabled: true },
  { id: 3, role: "Button", label: "Cancel (İPTAL)", actions: ["Press"], enabled: false },
  { id: 4, role: "TextField", value: "Hello there", focused: true },
];
/**
 * `resolve` answers "notes" whatever name the script gave, which is why the error texts say
 * "notes" and not "Notes". Methods without a case here, such as `step` and `apps`, succeed with
 * undefined.
 */
const notes: ScriptCallHandler = async (method, args) => {
  if (method === "resolve") return { bundleId: "notes", window: args.window };
  if (method === "open") throw new Error(`the person did not allow opening ${args.target}`);
  return method === "elements" ? elements : undefined;
};
const run = (code: string, handler = notes, options: Partial<ScriptOptions> = {}) =>
  runComputerScript(code, handler, { sandbox, ...options });
const inNotes = (code: string) => `const w = await app("Notes", 1); ${code}`;

// Expected objects name just the fields that matter to the row. In the last row each query gives
// the ids it found, joined: undefined matches all four elements, "HELLO" finds 4 by its value, and
// /^[OC]/g finds both 2 and 3, so the g flag must not carry a position from one element to the
// next. An empty label matches nothing, even beside `focused: true`. The row ending in `// end`
// shows that a trailing comment can't swallow what is wrapped around the script.
test.each([
  ["return null", { ok: true, calls: 0 }],
  [
    "const open = 2; return { open, at: new Date(0) } // end",
    { value: { open: 2, at: "1970-01-01T00:00:00.000Z" } },
  ],
  ["return 5n", { value: "5" }],
  [
    "await sleep(-1); await sleep('x'); console.warn({ a: 1 }, 2, 'b', undefined)",
    { logs: ['{"a":1} 2 b undefined'] },
  ],
  [
    "log('a'); await open('Mail')",
    { ok: false, error: "the person did not allow opening Mail", logs: ["a"], calls: 1 },
  ],
  ["return await open('Mail').catch(() => 'caught')", { value: "caught" }],
  ["return (", { ok: false, error: expect.stringContaining("Unexpected") }],
  [inNotes("await w.click('OK')"), { error: "target must be an element (or its number) or {x, y}" }],
  [
    inNotes("await w.findOne('Save')"),
    {
      error:
        'nothing matches Save in notes. Window: "Untitled". Headings, buttons and links here: "OK", "Cancel (İPTAL)".',
    },
  ],
  [
    inNotes("await w.waitFor({ role: 'AXTextField', label: /x/i }, { timeout: 1 })"),
    {
      error:
        'waited 1 ms; nothing matches {"role":"AXTextField","label":"/x/i"} in notes. Window: "Untitled". textfield here: "Hello there".',
    },
  ],
  [inNotes("await w.waitUntilGone(/OK/, { timeout: 1 })"), { error: "still there after 1 ms: /OK/" }],
  [
    inNotes("return w.navigate(2, { timeout: 1 })"),
    {
      value: "Untitled",
      logs: ['the window title did not change ("Untitled"); the view may have changed in place'],
    },
  ],
  [
    inNotes(`const queries = [undefined, "HELLO", /^[OC]/g, { role: "AXButton", enabled: false }, { action: "press" }, "iptal", { focused: true, label: "" }];
      return Promise.all(queries.map(async (query) => (await w.find(query)).map(({ id }) => id).join("")))`),
    { value: ["1234", "4", "23", "3", "23", "3", ""] },
  ],
])("%s", async (code, expected) => {
  expect(await run(code)).toMatchObject(expected);
});

test("window methods become steps, and waiting sees a window change", async () => {
  const steps: unknown[] = [];
  let readings = 0;
  // Steps must carry the resolved id "notes" and window 1, not the name that the script passed to
  // `app`.
  const handler: ScriptCallHandler = async (method, args, signal) => {
    if (method === "step") steps.push(args.step);
    if (method === "step" || method === "elements") expect(args).toMatchObject({ app: "notes", window: 1 });
    // Readings 1 and 2 say "First": one is taken before `go` acts and one right after. Reading 3
    // says "Next", so `go` has to pause and read again before it can return the new title.
    if (method === "elements") return [{ id: 1, role: "Window", label: ++readings > 2 ? "Next" : "First" }];
    return notes(method, args, signal);
  };
  const code = inNotes(`
    const title = await w.go("https://a.example", { timeout: 30000 });
    await w.click({ id: 2, label: "x".repeat(200) });
    await w.rightClick({ x: 1, y: 2 });
    await w.setValue(4, 12);
    await w.type("hi");
    await w.selectText(4);
    await w.scroll();
    await w.drag({ x: 1, y: 2 }, { x: 3, y: 4 });
    await w.menu(["File", "Export"], "PDF");
    return title;`);
  expect(await run(code, handler)).toMatchObject({ value: "Next" });
  // Shows what the window methods fill in or change: a label of 200 characters is cut to 120, the
  // number 12 becomes "12", a missing text becomes "", a bare scroll means down by 5, and nested
  // menu parts become one flat path. The timeout of `go` stays out of its step.
  expect(steps).toEqual<CallArguments[]>([
    { action: "go", url: "https://a.example" },
    { action: "click", element: 2, label: "x".repeat(120) },
    { action: "right_click", x: 1, y: 2 },
    { action: "set_value", element: 4, value: "12" },
    { action: "type", text: "hi" },
    { action: "select_text", element: 4, text: "" },
    { action: "scroll", direction: "down", amount: 5 },
    { action: "drag", x: 1, y: 2, to_x: 3, to_y: 4 },
    { action: "menu", path: ["File", "Export", "PDF"] },
  ]);
});

test("a script reaches no network, no file and no other run", async () => {
  // Counted on the server's side, so a connection shows up even if the script's attempt ends in an
  // error.
  let contacts = 0;
  const server = createServer((socket) => {
    contacts++;
    socket.destroy();
  });
  // Port 0 lets the system choose a free port, which is known only once the server listens.
  await once(server.listen(0, "127.0.0.1"), "listening");
  const host = `127.0.0.1:${(server.address() as AddressInfo).port}`;
  // Each attempt runs inside an async function, so a throw and a rejection both count as closed,
  // and only names that succeed land in `open`. Sockets and event sources report failure through
  // events, hence `settled`. The two `left` values are bait for the second run below.
  const result = await run(`
    globalThis.left = Object.prototype.left = "behind";
    const settled = (source) => new Promise((open, fail) => Object.assign(source, { onopen: open, onerror: fail }));
    const ways = {
      fetch: () => fetch("http://${host}"),
      file: () => fetch("file:///etc/hostname"),
      import: () => import("http://${host}/a.js"),
      importScripts: () => importScripts("http://${host}/a.js"),
      request: () => { const request = new XMLHttpRequest(); request.open("GET", "http://${host}", false); request.send(); },
      socket: () => settled(new WebSocket("ws://${host}")),
      events: () => settled(new EventSource("http://${host}")),
      font: () => new FontFace("a", "url(http://${host})").load(),
      peer: () => new RTCPeerConnection(),
      storage: () => indexedDB.open("a"),
      channel: () => new BroadcastChannel("a"),
      worker: () => new Worker(location.href),
      page: () => postMessage({}),
      host: () => sendToHost("{}"),
      process: () => process.pid,
    };
    const open = [];
    for (const [name, attempt] of Object.entries(ways)) await (async () => attempt())().then(() => open.push(name), () => {});
    return open;`);
  server.close();
  expect(result).toMatchObject({ value: [] });
  expect(contacts).toBe(0);
  // A global or a changed prototype that survived the first run would make this "string".
  expect(await run("return typeof left")).toMatchObject({ value: "undefined" });
});

test("an endless loop costs only its own run", async () => {
  const stop = new AbortController();
  let release: (() => void) | undefined;
  // This run waits inside a call until `release` is called, so it spans the whole life of the two
  // endless ones.
  const patient = run(
    "return apps()",
    () => new Promise((resolve) => (release = () => resolve("still here"))),
  );
  let callSignal: AbortSignal | undefined;
  const noteSignal: ScriptCallHandler = async (_method, _args, signal) => {
    callSignal = signal;
  };
  // The call to `apps` hands the test the run's signal before the loop starts. By then 250 lines
  // are logged, already more than the 200 that are kept.
  const code = "for (let line = 0; line < 250; line++) log(line); await apps(); for (;;) log('more')";
  const endless = run(code, noteSignal, { signal: stop.signal });
  // Both runs must have reached their handlers first, or there would be no signal to check and
  // nothing to release.
  await expect.poll(() => callSignal && release).toBeDefined();
  // The message speaks in whole seconds, so 600 ms reads as 1 s.
  expect(await run("for (;;);", notes, { timeoutMs: 600 })).toMatchObject({
    error: "the script ran longer than 1 s and was stopped",
  });
  stop.abort();
  const stopped = await endless;
  // `ok` is false for a stopped run, so the first entry is its error text. The signal given to the
  // handler must be aborted as well.
  expect([stopped.ok || stopped.error, stopped.logs.length, callSignal?.aborted]).toEqual([
    "stopped",
    200,
    true,
  ]);
  release?.();
  expect(await patient).toMatchObject({ value: "still here" });
  const { pipe } = await shell.shell.runningBrowser();
  const workers = async () =>
    (await pipe.browser.send("Target.getTargets", { filter: [{ type: "worker" }] })).targetInfos;
  // Polled, since a worker's target may vanish slightly after its run has settled.
  await expect.poll(workers).toEqual([]);
});

test("a run fails at once when its page ends, and no other run does; an idle page is closed", async () => {
  const own = { sandbox: new ScriptSandbox(desktop) };
  let release: (() => void) | undefined;
  const patient = run(
    "return apps()",
    () => new Promise((resolve) => (release = () => resolve("still here"))),
    own,
  );
  await expect.poll(() => release).toBeDefined();
  // Closes the newest page and never answers, so the run can end only because its page did. The
  // patient run started earlier, on a page that is not the newest.
  const closePage = () => new Promise(() => pages.at(-1)?.close());
  expect(await run("await apps()", closePage, own)).toMatchObject({
    error: "the page that runs scripts has ended",
  });
  release?.();
  expect(await patient).toMatchObject({ value: "still here" });
  // The count must not grow with the next run: it has to reuse the idle page that the patient run
  // left.
  const opened = pages.length;
  expect(await run("return 1", notes, own)).toMatchObject({ value: 1 });
  expect(pages).toHaveLength(opened);
  own.sandbox.close();

  const brief = new ScriptSandbox(desktop, 1);
  expect(await run("return 2", notes, { sandbox: brief })).toMatchObject({ value: 2 });
  // Nothing here closes the page, so the test finishes only if the sandbox does so itself.
  await pages.at(-1)?.gone;
});

test("coordinates of a picture become those of its window", () => {
  // 101 at scale 2 is 50.5 and becomes 51, while 50 becomes 25. A coordinate that is not a number,
  // and fields that are no coordinates, stay as they are.
  expect(scaleStepCoordinates({ x: 101, y: 50, to_x: "9", element: 7 }, 2)).toEqual({
    x: 51,
    y: 25,
    to_x: "9",
    element: 7,
  });
  // A scale of 0 leaves the step alone, where a division would give Infinity.
  expect(scaleStepCoordinates({ x: 101 }, 0)).toEqual({ x: 101 });
});

test("closing a hidden page ends it, or the browser would crash a minute later", async () => {
  const browser = await shell.shell.runningBrowser();
  const isThere = async () => {
    // The empty filter entry matches targets of every type. The page is recognised by its address,
    // which ends with the HTML it was opened with.
    const { targetInfos } = await browser.pipe.browser.send("Target.getTargets", { filter: [{}] });
    return targetInfos.some(({ url }) => url.endsWith("closing"));
  };
  const page = await openHiddenPage(browser, "closing");
  // Without this check the final one would also pass if the page could never be found.
  expect(await isThere()).toBe(true);
  page.close();
  await expect.poll(isThere).toBe(false);
});
