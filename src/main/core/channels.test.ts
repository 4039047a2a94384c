/*
 * Checks which page calls reach a handler, which arguments it gets and what the page gets back.
 * `openChannels` gives every operation in `operationGroups` a handler that notes its calls in
 * `received`, and `callOf` builds a call that passes by default, so a test changes only the part
 * it is about. An empty `received` proves that a call was stopped before its handler. Operations
 * of the form `none` go through `receive`, the others through `answer`.
 */
import { expect, test } from "vitest";
import { type Handlers, type OperationName, operationGroups } from "../../bridge/operations.ts";
import type { DesktopWindow, PageCall } from "../../desktop/desktop.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { createChannels } from "./channels.ts";

const main = { id: 1, isOpen: true } as DesktopWindow;
const quick = { id: 2, isOpen: true } as DesktopWindow;
const closed = { id: 3, isOpen: false } as DesktopWindow;
/**
 * Open but left out of `windows.all`, while `closed` is in the set but not open: each can be
 * refused for one reason only.
 */
const foreign = { id: 4, isOpen: true } as DesktopWindow;
const windows = { all: new Set([main, quick, closed]), main, quick };
const settings = { gatewayUrl: "https://gateway.example" } as PublicSettings;
/**
 * The same message answers an unknown channel, a refused sender and an operation the window may
 * not call, so a test cannot tell these apart by it.
 */
const untrusted = "This request did not come from a Tavrino window.";

/** All operations, with handlers that note what they receive and answer `answer`. */
function openChannels(answer?: unknown) {
  const received: unknown[] = [];
  const noting = (rows: object) =>
    Object.fromEntries(
      Object.keys(rows).map((name) => [
        name,
        (...args: unknown[]) => {
          // Noted before the handler throws, so a failing call counts as received too.
          received.push([name, ...args]);
          // "a text" is thrown as a bare string to cover handlers that throw something other than
          // an `Error`. Any other answer, such as "answered", is returned.
          if (answer instanceof Error || answer === "a text") throw answer;
          return answer;
        },
      ]),
    );
  const handlers = Object.fromEntries(
    Object.entries(operationGroups).map(([group, rows]) => [group, noting(rows)]),
  );
  // The cast names one group because that satisfies the options type, where each group is
  // optional. At run time the object holds every group.
  const channels = createChannels({
    handlers: handlers as { readonly threads: Handlers<"threads"> },
    windows,
    settings: () => settings,
    pageServer: "http://localhost:5173",
  });
  return { channels, received };
}

const rows = new Map(Object.values(operationGroups).flatMap((group) => Object.entries(group)));

/**
 * `from` is spread last, so it can replace any of the defaults.
 */
const callOf = (
  name: OperationName,
  args: readonly unknown[] = [],
  from: Partial<PageCall> = {},
): PageCall => ({
  window: main,
  isMainFrame: true,
  frameAddress: "orvane-app://renderer/index.html",
  channel: rows.get(name)?.channel ?? "",
  args,
  ...from,
});

test.each<[string, boolean, Partial<PageCall>]>([
  ["our page", true, {}],
  ["a page of the development server", true, { frameAddress: "http://localhost:5173/?thread=a" }],
  ["a frame in our page", false, { isMainFrame: false }],
  ["a window after it went elsewhere", false, { frameAddress: "https://example.com/" }],
  ["another host of our scheme", false, { frameAddress: "orvane-app://renderer.example/" }],
  ["a server whose address begins alike", false, { frameAddress: "http://localhost:51730/" }],
  ["a window that is not ours", false, { window: foreign }],
  ["a window that has closed", false, { window: closed }],
])("a call from %s is heard: %s", async (_, isHeard, from) => {
  const { channels, received } = openChannels([]);
  const answer = channels.answer(callOf("listThreads", [], from));
  if (isHeard) await expect(answer).resolves.toEqual([]);
  else await expect(answer).rejects.toThrow(untrusted);

  channels.receive(callOf("termWrite", ["t", "ls"], from));
  // A heard pair leaves two entries, one from `listThreads` and one from `termWrite`. `receive`
  // returns nothing and drops a refused call silently, so this count is the only sign. The handler
  // has already run when `receive` returns, so there is nothing to await.
  expect(received).toHaveLength(isHeard ? 2 : 0);
});

test("the quick-chat window may send a message, but not change settings or type into a terminal", async () => {
  const { channels, received } = openChannels();
  const from = { window: quick };
  const message = { threadId: "a", prompt: "hello", mode: "ask" };
  // The handler returned `undefined`; the `result` form turns that into `{ ok: true }`.
  await expect(channels.answer(callOf("sendMessage", [message], from))).resolves.toEqual({ ok: true });
  // Forgets the accepted message, so the last check sees only the two refused calls.
  received.length = 0;
  await expect(channels.answer(callOf("setPreferences", [{}], from))).rejects.toThrow(untrusted);
  channels.receive(callOf("termWrite", ["t", "ls"], from));
  expect(received).toEqual([]);
});

// The third column is what the page gets when a reader rejects an argument: a neutral value, the
// current settings or a failed result, depending on the form of the operation.
test.each<[OperationName, readonly unknown[], unknown]>([
  ["getThread", [5], null],
  ["stopThread", [], false],
  ["setThreadMode", [{ threadId: "a", mode: "turbo" }], 0],
  ["projectGitInfo", [null], { isGitRepo: false, hasCommits: false }],
  ["renameProject", ["/project"], settings],
  ["hooksToggle", ["a text"], settings],
  ["queueRemove", [{ threadId: "a" }], { ok: false, error: "Invalid request." }],
  ["startThread", [{ prompt: "" }], { ok: false, error: "Select a model." }],
  ["browserCommand", [{ command: "format" }], { ok: false, error: "Unknown command." }],
  ["reviewHunk", [{ path: "a", action: "accept", hunk: 1.5 }], { ok: false, error: "Invalid change." }],
  ["localAgentProbe", ["someone"], { ok: false, error: "unknown" }],
  ["dictationTranscribe", ["no bytes"], { ok: false, error: "invalid" }],
])("%s answers wrong arguments without its handler", async (name, args, answer) => {
  // If a handler did run, its "answered" would show up in the result.
  const { channels, received } = openChannels("answered");
  await expect(channels.answer(callOf(name, args))).resolves.toStrictEqual(answer);
  expect(received).toEqual([]);
});

const image = "data:image/png;base64,AA==";

// The second column is what the page sends, the third what the handler gets. Of eight usable
// images and "x", six remain; the mode "turbo" becomes "ask" and the budget "5", a string, becomes
// `undefined`. `deleteThreads` loses the repeated, numeric, empty and overlong ids. `getReview`
// gets the window's id in front, because its row asks for the window.
test.each<[OperationName, readonly unknown[], readonly unknown[]]>([
  [
    "sendMessage",
    [{ threadId: "a", prompt: "go", mode: "turbo", budgetUsd: "5", images: [...Array(8).fill(image), "x"] }],
    [
      {
        threadId: "a",
        prompt: "go",
        mode: "ask",
        modelId: undefined,
        effort: undefined,
        budgetUsd: undefined,
        delivery: undefined,
        images: Array(6).fill(image),
        files: [],
        paths: [],
      },
    ],
  ],
  ["deleteThreads", [["a", "b", "a", 7, "", "x".repeat(100)]], [["a", "b"]]],
  ["gatewayUsage", [[1, Number.NaN, 2, 3, 4]], [[1, 2, 3]]],
  ["pinProject", ["/project", "yes"], ["/project", false]],
  ["mcpStatuses", [null], [undefined]],
  ["getReview", ["/project"], [main.id, "/project"]],
  [
    "dictationTranscribe",
    [new Uint8Array([1, 2, 3, 4]).subarray(1, 3), "other", "EN"],
    [new Uint8Array([2, 3]), "fast", "auto"],
  ],
])("%s receives the useful part of its arguments", async (name, args, expected) => {
  const { channels, received } = openChannels();
  await channels.answer(callOf(name, args));
  // Strict equality tells a key holding `undefined` from an absent one, so the optional fields of
  // `sendMessage` must be present.
  expect(received).toStrictEqual([[name, ...expected]]);
});

// An infinite width does not reject the call: the handler still runs, with `null` for the
// rectangle. The number before it is the id of the calling window.
test("an unusable rectangle hides the browser's page", () => {
  const { channels, received } = openChannels();
  const bounds = { x: 0, y: 0, width: 640, height: 480 };
  channels.receive(callOf("browserSetBounds", [bounds]));
  channels.receive(callOf("browserSetBounds", [{ ...bounds, width: Number.POSITIVE_INFINITY }]));
  expect(received).toEqual([
    ["browserSetBounds", expect.any(Number), bounds],
    ["browserSetBounds", expect.any(Number), null],
  ]);
});

// The second column is what the handler returns or throws, the third what the page receives. For
// the `result` form, returned fields are joined with `ok: true`, and a thrown error or string
// becomes the `error` text.
test.each<[OperationName, unknown, unknown]>([
  ["clearKey", settings, settings],
  ["dictationOpenMicSettings", undefined, undefined],
  ["seasonalTheme", null, null],
  ["auditClear", undefined, { ok: true }],
  ["exportSettings", { path: "/tmp/a.json" }, { ok: true, path: "/tmp/a.json" }],
  ["exportSettings", new Error("No active window."), { ok: false, error: "No active window." }],
  ["exportSettings", "a text", { ok: false, error: "a text" }],
])("%s: an answer arrives in its form", async (name, handled, answer) => {
  const { channels } = openChannels(handled);
  await expect(channels.answer(callOf(name))).resolves.toStrictEqual(answer);
});

// Only a `WrongArgument` is replaced by a neutral answer; other errors of such an operation pass
// through unchanged.
test("a failure without a form of its own rejects the call with its message", async () => {
  const { channels } = openChannels(new Error("disk full"));
  await expect(channels.answer(callOf("listThreads"))).rejects.toThrow("disk full");
});
