/*
 * Tests the bridge between a page and the main process, in both directions. Handlers in
 * shell.channels answer what the page asks with bridge.request, and shell.shell.push sends
 * messages that the page collects in its global list heard. Most tests share one window, whose
 * list is emptied before each, while those that need another policy or close their window open
 * their own. A reply arrives after everything pushed before it, so a request to "echo" also serves
 * to wait until the pushes are in.
 */
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { evaluate, happened, openShell, type TestShell } from "../../../tests/support/open-shell.ts";
import type { ChromiumWindow } from "./chromium-window.ts";

let shell: TestShell;
let window: ChromiumWindow;

beforeAll(async () => {
  shell = await openShell();
  // The file input is for the test of picked files.
  shell.pages.set("/", "<title>Page</title><input type=file><p>Hello</p>");
  // Returns the whole argument list, so callers in the page unpack the first element.
  shell.channels.set("echo", ({ args }) => args);
  window = await shell.open("/?x=1");
});

// Empties the list in place, so that whoever adds to it keeps the same array.
beforeEach(() => evaluate(window, "heard.length = 0"));

afterAll(() => shell.close());

test("a page calls the main process, which knows who calls", async () => {
  // The window is compared here and only the outcome is returned; the rest of the call goes back
  // as it is, so that an extra or absent field would show.
  shell.channels.set("who", ({ window: caller, ...call }) => [caller === window, call]);
  expect(await evaluate(window, `bridge.request("who", [1])`)).toEqual([
    true,
    { isMainFrame: true, frameAddress: "app://main/?x=1", channel: "who", args: [1] },
  ]);
});

test("values arrive as they were, in the main process and back in the page", async () => {
  const received: unknown[] = [];
  shell.channels.set("values", ({ args }) => {
    received.push(...args);
    return args;
  });
  // The values are those that JSON loses or confuses: undefined, NaN, a lone surrogate, an object
  // that looks like a marker, and an own key named __proto__. The subarray covers 4 bytes at
  // offset 4 of a 12-byte buffer, and only those may travel.
  await evaluate(
    window,
    `(async () => {
      const all = new Float32Array([1, 2, 3]);
      window.sent = [undefined, null, false, "\\ud800", NaN, { a: undefined, list: [undefined, { b: null }] },
        { $: "bytes", text: "x" }, all.subarray(1, 2), JSON.parse('{"__proto__": {"a": 1}}'), undefined];
      window.back = await bridge.request("values", sent);
    })()`,
  );
  const middle = new Uint8Array(new Float32Array([2]).buffer);
  // Strict equality tells a key that holds undefined from an absent one.
  expect(received).toStrictEqual([
    undefined,
    null,
    false,
    "\ud800",
    Number.NaN,
    { a: undefined, list: [undefined, { b: null }] },
    { $: "bytes", text: "x" },
    Buffer.from(middle),
    JSON.parse('{"__proto__": {"a": 1}}'),
    undefined,
  ]);
  // Examined inside the page, so that only numbers, strings, booleans and null have to come out of
  // it.
  const looks = `[back.length, back[0] === undefined, back[1], "a" in back[5], back[5].list[0] === undefined,
    back[6].text, back[7] instanceof Uint8Array, [...back[7]], Object.keys(back[8])]`;
  const bytes = [...middle];
  expect(await evaluate(window, looks)).toEqual([
    10,
    true,
    null,
    true,
    true,
    "x",
    true,
    bytes,
    ["__proto__"],
  ]);
});

test("a failure reaches the page with its message", async () => {
  shell.channels.set("fail", () => {
    throw new Error("No such task");
  });
  // Takes the arguments as source text, since a value such as 1n has to be written in the page.
  const ask = (args: string) => evaluate(window, `bridge.request(${args}).catch((error) => error.message)`);
  expect(await ask(`"fail", []`)).toBe("No such task");
  expect(await ask(`"nobody", []`)).toBe("Nobody answers nobody");
  // JSON can't hold a BigInt. The wording of that error belongs to the engine, so only the word is
  // matched.
  expect(await ask(`"echo", [1n]`)).toMatch("BigInt");
});

test("answers and pushes arrive in the order in which they were sent", async () => {
  shell.channels.set("state", () => {
    // Delays the push until the handler has returned, so that the answer is sent first.
    queueMicrotask(() => setImmediate(() => shell.shell.push([window], "newer")));
    return "older";
  });
  // The extra async function puts some microtasks between a reply's arrival and its entry in the
  // list, during which a push handled too early would overtake it. 50 rounds give 100 entries,
  // with "older" at even places and "newer" at odd ones.
  const order = `(async () => {
    for (let round = 0; round < 50; round++) {
      const answer = (async () => await bridge.request("state", []))();
      await answer.then((value) => heard.push(value));
    }
    while (heard.length < 100) await new Promise((resolve) => setTimeout(resolve, 5));
    return heard.every((value, index) => value === (index % 2 ? "newer" : "older"));
  })()`;
  expect(await evaluate(window, order)).toBe(true);
});

test("large messages keep their place between small ones, in both directions", async () => {
  // One code unit but two bytes in UTF-8, so sizes counted in characters and in bytes differ.
  const large = "ş".repeat(700_000);
  for (const message of ["first", large, "second", { large }, "third"]) shell.shell.push([window], message);
  const size = `(async () => {
    const [text] = await bridge.request("echo", ["ş".repeat(1_000_000)]);
    return [text.length, heard.map((message) => message.large?.length ?? message.length)];
  })()`;
  // The lengths identify the messages: "first" has 5 characters, "second" 6 and "third" 5.
  expect(await evaluate(window, size)).toEqual([1_000_000, [5, 700_000, 6, 700_000, 5]]);
});

test("long lists arrive whole and in their place", async () => {
  // Items 0 and 500 look like markers and hold an undefined value, so the list needs marking in
  // two places far apart.
  const items = Array.from({ length: 1_000 }, (_, index) =>
    index % 500 ? { id: index, text: "ş".repeat(300) } : { $: "undefined", none: undefined, id: index },
  );
  const task = { summary: { id: "1", ş: null }, items };
  shell.channels.set("list", () => task);
  const messages = ["first", { task, none: undefined }, "last"];
  for (const message of messages) shell.shell.push([window], message);
  shell.shell.push([window], task, { replaces: "long" });
  const received = `bridge.request("list", []).then((answer) => [answer, heard, "none" in answer.items[500]])`;
  // Going through JSON drops the undefined keys on the expected side, which is why the script
  // checks for "none" separately.
  const plain = JSON.parse(JSON.stringify([task, [...messages, task], true]));
  expect(await evaluate(window, received)).toEqual(plain);
});

// The extra "x" moves each pair from an even offset to an odd one, so a cut at a fixed offset that
// spares the pairs in one case would split one in the other.
test.each(["", "x"])(
  "a large message keeps characters of two code units whole (after '%s')",
  async (start) => {
    const isSame = `(async (text) => (await bridge.request("echo", [text]))[0] === text)`;
    expect(await evaluate(window, `${isSame}("${start}" + "😀".repeat(300_000))`)).toBe(true);
  },
);

// During a flood a worker fetches the messages. The second policy leaves only the page's own
// fetch, and the third forbids that fetch.
test.each([
  ["may load", "default-src 'self' 'unsafe-inline'"],
  ["may start no worker", "worker-src 'none'"],
  ["may not load", "connect-src 'none'"],
])("a flood arrives in order in a page that %s", async (_, policy) => {
  shell.pages.set("/flooded", `<head><meta http-equiv="content-security-policy" content="${policy}"></head>`);
  const flooded = await shell.open("/flooded");
  // The final 0 becomes the expression's value, in place of what subscribe returns.
  await evaluate(flooded, "window.numbers = [], bridge.subscribe(({ number }) => numbers.push(number)), 0");
  const numbers = Array.from({ length: 40 }, (_, number) => number);
  for (const number of numbers) {
    // Sizes go round in fours: 300,000, 40,000, 1 and 300,000 characters. The tiny message follows
    // large ones that take longer to load, and so would be the first to overtake.
    shell.shell.push([flooded], { number, text: "ş".repeat([300_000, 40_000, 1, 300_000][number % 4] ?? 0) });
    // Gives the event loop a turn between pushes, so that they don't all leave in one go.
    await new Promise((resolve) => setImmediate(resolve));
  }
  expect(await evaluate(flooded, `bridge.request("echo", []).then(() => numbers)`)).toEqual(numbers);
  flooded.destroy();
});

test("a page whose policy forbids loading gets large messages all the same", async () => {
  // With no connect-src of its own, the policy applies default-src to fetch as well.
  const policy = `<meta http-equiv="content-security-policy" content="default-src 'none'">`;
  shell.pages.set("/strict", `<head>${policy}</head>`);
  const strict = await shell.open("/strict");
  const [text] = (await evaluate(strict, `bridge.request("echo", ["x".repeat(300_000)])`)) as string[];
  expect(text).toHaveLength(300_000);
  strict.destroy();
});

test("a window that is behind gets only the latest of messages that replace each other", async () => {
  // Not awaited until all is pushed: the page is kept busy for 200 ms and can't take messages
  // meanwhile.
  const busy = evaluate(window, "for (const end = Date.now() + 200; Date.now() < end;);");
  for (let version = 0; version < 100; version++) {
    shell.shell.push([window], { version }, { replaces: "task" });
    if (version % 10 === 0) shell.shell.push([window], "other");
  }
  await busy;
  await evaluate(window, `bridge.request("echo", [])`);
  const heard = (await evaluate(window, "heard")) as ({ version: number } | "other")[];
  expect(heard.filter((message) => message === "other")).toHaveLength(10);
  // The ten "other" messages replace nothing and all arrive, so fewer than ten of the hundred
  // versions may come through.
  expect(heard.length).toBeLessThan(20);
  expect(heard.at(-1)).toEqual({ version: 99 });
});

test("of a message that replaces another one only the changes travel", async () => {
  const tasks = Array.from({ length: 20 }, (_, index) => ({
    id: `${index}`,
    items: [{ text: "ş" }],
    note: "",
  }));
  for (const task of tasks) shell.shell.push([window], task, { replaces: task.id });
  await evaluate(window, `bridge.request("echo", [])`);
  // More than the page caches; it keeps only the latest ones.
  const changed = tasks.toReversed().map((task) => ({
    ...task,
    items: [...task.items, { text: task.id }],
    note: undefined,
  }));
  for (const task of changed) shell.shell.push([window], task, { replaces: task.id });
  await evaluate(window, `bridge.request("echo", [])`);
  // Entry 19 is the last original task and entry 20 its changed form, because the changes are sent
  // in reverse. One shared item object in both shows that the page reused what it had.
  const [heard, isShared] = (await evaluate(
    window,
    "[heard, heard[19].items[0] === heard[20].items[0]]",
  )) as [unknown[], boolean];
  expect(heard).toEqual(JSON.parse(JSON.stringify([...tasks, ...changed])));
  expect(isShared).toBe(true);
});

test("a frame in the page has no bridge, and finds nothing to make one of", async () => {
  shell.pages.set("/frame", "<p>Frame</p>");
  const look = `(async () => {
    const found = [];
    const look = (frame) =>
      found.push(...Object.getOwnPropertyNames(frame).filter((name) => /shell-|bridge/.test(name)));
    for (const source of ["about:blank", "/frame", "srcdoc"]) {
      const frame = document.createElement("iframe");
      frame[source === "srcdoc" ? "srcdoc" : "src"] = source;
      const loaded = new Promise((resolve) => { frame.onload = resolve; });
      document.body.append(frame);
      look(frame.contentWindow);
      await loaded;
      look(frame.contentWindow);
      frame.remove();
    }
    return found;
  })()`;
  expect(await evaluate(window, look)).toEqual([]);
});

test("a frame that got hold of the page's way out is still known as a frame", async () => {
  const callers: unknown[] = [];
  shell.channels.set("steal", ({ isMainFrame, frameAddress }) => callers.push({ isMainFrame, frameAddress }));
  await evaluate(
    window,
    `new Promise((resolve) => {
      window.frame = document.createElement("iframe");
      frame.src = "/frame";
      frame.onload = resolve;
      document.body.append(frame);
    })`,
  );
  // Reflect.get reads the field by name without TypeScript's check of its visibility.
  const name: string = Reflect.get(window.page ?? {}, "binding");
  await window.page?.session.send("Runtime.removeBinding", { name });
  // Added without naming a context, the binding appears in every frame, not just in the page's
  // own.
  await window.page?.session.send("Runtime.addBinding", { name });
  const steal = { kind: "request", id: 1, channel: "steal", args: { value: [], isMarked: false } };
  for (const message of [JSON.stringify(steal), "no JSON", '{"kind":"key","press":{}}']) {
    // The message is turned into JSON once more to become a string literal in the script.
    await evaluate(window, `frame.contentWindow["${name}"](${JSON.stringify(message)})`);
  }
  await evaluate(window, "frame.remove()");
  // Exactly one call came through, under the frame's own address; the other two messages reached
  // no handler here.
  expect(callers).toEqual([{ isMainFrame: false, frameAddress: "app://main/frame" }]);
});

test("after a reload the page has its bridge again, and no answer that was meant for the former one", async () => {
  let answer = (_: string) => {};
  shell.channels.set(
    "slow",
    () =>
      new Promise((resolve) => {
        // Keeps the request open until the test answers it, after the reload.
        answer = resolve;
      }),
  );
  await evaluate(window, `void bridge.request("slow", [])`);
  // Waits from before the reload, so that the event can't be missed.
  const listening = happened(window, "listening");
  window.page?.reload();
  await happened(window, "started-loading");
  expect(window.isListening).toBe(false);
  await listening;
  // Answers the request of the former page. The next request must get its own reply and not
  // "late".
  answer("late");
  expect(await evaluate(window, `bridge.request("echo", ["new"])`)).toEqual(["new"]);
});

test("the path of a picked file is known, and empty for data without a place", async () => {
  const path = join(shell.folder, "a b.txt");
  await writeFile(path, "x");
  const session = window.page?.session;
  // Page script can't put a path into a file input, so the protocol does it, and needs the
  // element's object id for that.
  const node = await session?.send("Runtime.evaluate", { expression: "document.querySelector('input')" });
  await session?.send("DOM.setFileInputFiles", { files: [path], objectId: node?.result.objectId });
  // One file from the disk, one made in memory and one value that is no file; only the first has a
  // path.
  const paths = `Promise.all([document.querySelector("input").files[0], new File(["x"], "b.txt"), "no file"]
    .map((file) => bridge.pathForFile(file)))`;
  expect(await evaluate(window, paths)).toEqual([path, "", ""]);
});

test("a closed window takes messages without complaint", async () => {
  const other = await shell.open("/");
  const closed = happened(other, "closed");
  other.close();
  await closed;
  // The closed window comes first in the list, so a failure there would keep the message from the
  // open one.
  shell.shell.push([other, window], "still here");
  expect(await evaluate(window, `bridge.request("echo", []).then(() => heard)`)).toEqual(["still here"]);
});

test("a window says when its page can't follow", async () => {
  expect(window.isBehind).toBe(false);
  for (let count = 0; count < 20; count++) shell.shell.push([window], "x".repeat(100_000));
  // The loop never yields, so no sign of progress from the page can be handled before this line,
  // however fast the page is.
  expect(window.isBehind).toBe(true);
  // A reply arrives after everything that was pushed before it.
  expect(await evaluate(window, `bridge.request("echo", []).then(() => heard.length)`)).toBe(20);
  expect(window.isBehind).toBe(false);
});
