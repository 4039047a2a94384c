/*
 * Drives the gateway over real HTTP with `fetch` and checks what a client would see. A new gateway
 * is opened before each test, so queued replies, changes to `gateway.service` and issued keys
 * don't carry over. A test scripts replies or service fields first, then sends requests through
 * `send`, `post` or `chat`. Replies are taken in the order queued, so the order of requests
 * matters.
 */
import { createHash, randomBytes } from "node:crypto";
import { afterEach, beforeEach, expect, test } from "vitest";
import { Gateway } from "./gateway.ts";
import { refusals } from "./refusals.ts";

let gateway: Gateway;
beforeEach(async () => {
  gateway = await Gateway.open();
});
afterEach(() => gateway.close());

/**
 * The default key is read when the call is made, so it belongs to the current test's gateway.
 * Headers from `options` are merged in last and can replace `Authorization`.
 */
const send = (path: string, options: RequestInit = {}, key = gateway.key) =>
  fetch(`${gateway.url}${path}`, {
    ...options,
    headers: { Authorization: `Bearer ${key}`, ...options.headers },
  });

const post = (path: string, body: object, key?: string) =>
  send(
    path,
    { method: "POST", headers: { "Content-Type": "application/json" }, body: JSON.stringify(body) },
    key,
  );

const chat = (fields: object = {}) =>
  post("/api/v1/chat/completions", {
    model: "gpt-6-luna",
    stream: true,
    messages: [{ role: "user", content: "Hello" }],
    ...fields,
  });

// biome-ignore lint/suspicious/noExplicitAny: the shape is what this test looks at.
const readEvents = (text: string): any[] =>
  text.match(/(?<=^data: )\{.*$/gm)?.map((line) => JSON.parse(line)) ?? [];

test("a scripted answer is streamed with reasoning, text, tool calls in pieces, and usage", async () => {
  const input = { paths: ["src/a.ts"], note: "long enough for several pieces" };
  gateway.answer({
    reasoning: "Let me look at it.",
    text: "I'll read the file: 📄.",
    toolCalls: [
      { name: "read_files", input },
      { name: "read_files", input: {} },
    ],
    usage: { inputTokens: 1200, outputTokens: 30, cachedTokens: 1000 },
  });
  const events = readEvents(await (await chat()).text());
  const deltas = events.flatMap((event) => event.choices).map((choice) => choice.delta);
  expect(deltas.map((delta) => delta.reasoning ?? "").join("")).toBe("Let me look at it.");
  expect(deltas.map((delta) => delta.content ?? "").join("")).toBe("I'll read the file: 📄.");
  // The index keeps the two calls apart. The first input is 62 characters of JSON: one head with
  // empty arguments, then six pieces of up to 12 characters, seven in all.
  const pieces = deltas.flatMap((delta) => delta.tool_calls ?? []).filter((piece) => piece.index === 0);
  expect(pieces.length).toBeGreaterThan(3);
  expect(JSON.parse(pieces.map((piece) => piece.function.arguments).join(""))).toEqual(input);
  expect(events.at(-2).choices[0].finish_reason).toBe("tool_calls");
  expect(events.at(-1).usage).toMatchObject({
    prompt_tokens: 1200,
    prompt_tokens_details: { cached_tokens: 1000 },
  });

  // Of 1200 input tokens 1000 were cached, so 200 cost the full price: 60 + 30 + 60 = 150
  // millionths of a dollar.
  const usage = await (await send(`/api/v1/account?usage_from=${new Date(0).toISOString()}`)).json();
  expect(usage.usage).toMatchObject([
    { requests: 1, tokens: 1230, cost_usd: (200 * 0.3 + 1000 * 0.03 + 30 * 2) / 1e6 },
  ]);
});

test("an answer that is not streamed comes whole", async () => {
  gateway.answer({ text: "feat: add a thing" });
  expect((await (await chat({ stream: false })).json()).choices[0].message.content).toBe("feat: add a thing");
});

test.each([
  ["cut", "rejected"],
  ["half-line", "ended"],
  ["silence", "open"],
] as const)("an answer can break off in mid-stream: %s", async (breakBy, expected) => {
  // Pieces hold up to 12 characters, so the limit falls inside the second: "One, two, th" goes out
  // whole and leaves 3, which lets "ree" through.
  gateway.answer({ text: "One, two, three, four", breakAfter: 15, breakBy });
  const { body } = await chat();
  let text = "";
  const read = async () => {
    for await (const chunk of body ?? []) text += Buffer.from(chunk).toString();
  };
  // A silent connection leaves the read pending, so this timer decides the race; the other two
  // endings must arrive within its 200 ms.
  const silence = new Promise((resolve) => setTimeout(resolve, 200, "open"));
  expect(
    await Promise.race([
      read().then(
        () => "ended",
        () => "rejected",
      ),
      silence,
    ]),
  ).toBe(expected);
  // A blank line ends each event. After a half line the last entry is a fragment that `readEvents`
  // would fail to parse, so it is set aside and checked below.
  const lines = text.trimEnd().split("\n\n");
  const whole = expected === "ended" ? lines.slice(0, -1) : lines;
  expect(
    readEvents(whole.join("\n\n"))
      .map((event) => event.choices[0].delta.content)
      .join(""),
  ).toBe("One, two, three");
  if (expected === "ended") expect(() => JSON.parse(lines.at(-1)?.slice(6) ?? "")).toThrow();
});

test("refusals and keys are checked before an answer is given", async () => {
  gateway.answer(refusals.dailyLimit, { text: "Fine" });
  const refused = await chat();
  expect([refused.status, await refused.text()]).toEqual([
    429,
    expect.stringContaining("Daily request limit reached"),
  ]);
  // The key is checked before a reply leaves the queue, so "Fine" is still waiting after this
  // request.
  expect((await post("/api/v1/chat/completions", {}, "wrong")).status).toBe(401);
  expect((await chat({ messages: [{ role: "tool", tool_call_id: "x", content: "" }] })).status).toBe(400);
});

test("a policy is sent again only when it has changed", async () => {
  const config = (etag = "") => send("/api/v1/desktop/config", { headers: { "If-None-Match": etag } });
  expect((await config()).status).toBe(404);
  gateway.service.policy = { allowedModels: ["gpt-6-luna"] };
  const etag = (await config()).headers.get("ETag") ?? "";
  expect((await config(etag)).status).toBe(304);
  // An empty policy still counts as one and is sent in full, while a missing one gives 404.
  gateway.service.policy = {};
  expect(await (await config(etag)).json()).toEqual({ policy: {} });
});

test("signing in on the page gives a key to the one who asked, once, until it is signed out", async () => {
  const verifier = randomBytes(32).toString("base64url");
  const challenge = createHash("sha256").update(verifier).digest("base64url");
  const query = new URLSearchParams({ port: "4321", state: "s-1", challenge, device: "<b>" });
  expect(await (await send(`/de/auth/desktop?${query}`)).text()).toContain("&lt;b&gt;");

  const answer = async (choice: string) => {
    const body = new URLSearchParams([...query, ["answer", choice]]);
    // The redirect is not followed: its target is the result, and this test has nothing listening
    // on that port.
    const { headers } = await send("/auth/desktop", { method: "POST", body, redirect: "manual" });
    return new URL(headers.get("Location") ?? "");
  };
  expect((await answer("no")).href).toBe("http://127.0.0.1:4321/callback?state=s-1");
  const exchange = async (code: string | null, proof: string) =>
    (await post("/api/auth/desktop/token", { code, verifier: proof }, "")).json();
  // A wrong verifier uses the code up too, so the exchange below needs a new approval.
  expect(await exchange((await answer("yes")).searchParams.get("code"), "guessed")).toEqual({
    code: "desktop_code_invalid",
  });
  const code = (await answer("yes")).searchParams.get("code");
  const { key } = await exchange(code, verifier);
  expect(await exchange(code, verifier)).toEqual({ code: "desktop_code_invalid" });

  expect((await send("/api/v1/models", {}, key)).status).toBe(200);
  expect(await (await post("/api/auth/desktop/sign-out", {}, key)).json()).toEqual({
    revoked: true,
    desktopKey: true,
  });
  expect((await send("/api/v1/models", {}, key)).status).toBe(401);
});
