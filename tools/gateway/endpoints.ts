/*
 * Answers the gateway's HTTP requests from a table whose keys are a method and a path, such as
 * "GET /api/v1/models". The handlers read models, policy, release and theme from `service` when a
 * request comes in, and leave codes and keys to `signIns`. Chat requests are checked, answered
 * through `sendAnswer` and recorded in a list of uses, which the account endpoint later sums up.
 */
import { createHash } from "node:crypto";
import type { IncomingHttpHeaders, ServerResponse } from "node:http";
import { type ChatMessage, type ChatRequest, type Reply, sendAnswer, sendJson, type Usage } from "./reply.ts";
import type { Service } from "./service.ts";
import type { SignIns } from "./sign-in.ts";

export interface GatewayRequest {
  readonly method: string;
  readonly path: string;
  readonly query: URLSearchParams;
  readonly headers: IncomingHttpHeaders;
  /** Parsed when it is JSON. */
  readonly body: unknown;
  /** On the clock of `performance.now()`, before the body was parsed. */
  readonly arrivedAt: number;
}

/**
 * `needsKey` is a mark for the caller, which has to check the key before it calls `answer`; the
 * handlers below don't do so themselves.
 */
export interface Endpoint {
  readonly needsKey?: boolean;
  /** Only chat requests look at the reply. */
  answer(request: GatewayRequest, response: ServerResponse, reply: Reply): void | Promise<void>;
}

export const chatPath = "/api/v1/chat/completions";

/**
 * "Bearer abc" gives "abc". A missing header gives an empty string, and a value without the prefix
 * is returned unchanged.
 */
export const keyOf = ({ headers }: GatewayRequest) => headers.authorization?.replace(/^Bearer /, "") ?? "";

/** All endpoints, by method and path. */
export function endpoints(service: Service, signIns: SignIns): Readonly<Record<string, Endpoint>> {
  // Shared by the chat and account handlers. It lives as long as this table, so another call of
  // `endpoints` starts counting from nothing.
  const uses: Use[] = [];
  return {
    "GET /api/v1/models": {
      needsKey: true,
      answer: (_, response) => sendJson(response, 200, { object: "list", data: service.models }),
    },
    "GET /api/v1/account": {
      needsKey: true,
      answer({ query }, response) {
        // "usage_from=A,B" asks for two sums, returned in that order. Without the parameter
        // `usage` is undefined, and JSON leaves it out.
        const starts = query.get("usage_from")?.split(",");
        const usage = starts?.map((from) => sumSince(from, uses));
        sendJson(response, 200, { ...service.account, usage });
      },
    },
    [`POST ${chatPath}`]: {
      needsKey: true,
      async answer({ body }, response, reply) {
        const chat = body as ChatRequest;
        // Has to come before `sendAnswer`, because the status can't be changed once an answer has
        // begun. A refused conversation isn't counted as a use.
        const problem = findUnpairedCall(chat.messages);
        if (problem) return sendJson(response, 400, { error: { message: problem } });
        const used = await sendAnswer(response, chat, reply);
        // The cost is fixed at the price of this moment, so a later change of prices doesn't alter
        // past uses.
        if (used) uses.push({ ...used, at: Date.now(), costUsd: costOf(service, chat.model, used) });
      },
    },
    "GET /api/v1/desktop/config": {
      needsKey: true,
      answer({ headers }, response) {
        if (!service.policy) return sendJson(response, 404, { error: "Not found" });
        // The tag is a hash of the policy's content, so it changes with the policy. A client that
        // sends the current tag back gets a 304 without a body.
        const etag = `"${createHash("sha1").update(JSON.stringify(service.policy)).digest("hex")}"`;
        if (headers["if-none-match"] === etag) return void response.writeHead(304).end();
        response.setHeader("ETag", etag);
        sendJson(response, 200, { policy: service.policy });
      },
    },
    "POST /api/v1/telemetry/desktop": {
      needsKey: true,
      answer: (_, response) => void response.writeHead(204).end(),
    },
    "GET /api/v1/public/desktop-release": {
      answer: (_, response) =>
        service.release
          ? sendJson(response, 200, service.release)
          : sendJson(response, 404, { error: "Not found" }),
    },
    "GET /api/v1/public/theme": {
      answer: (_, response) => sendJson(response, 200, { theme: service.theme }),
    },
    "GET /api/v1/public/theme/logo": {
      answer({ query }, response) {
        // The whole query string is the key, so "?a=b" looks up "a=b". An unknown one gets a 404
        // with an empty body.
        const logo = service.logos[String(query)];
        response.writeHead(logo ? 200 : 404).end(logo);
      },
    },
    "GET /api/v1/public/sign-in-methods": {
      answer: (_, response) => sendJson(response, 200, { signUp: service.isSignUpOpen }),
    },
    "GET /auth/desktop": { answer: ({ query }, response) => sendPage(response, signIns.page(query)) },
    "POST /auth/desktop": {
      answer({ body }, response) {
        // A form is not JSON, so the body is still text here. Status 303 makes the client fetch
        // the new location with GET, though it sent a POST.
        response.writeHead(303, { Location: signIns.answer(new URLSearchParams(String(body))) }).end();
      },
    },
    "POST /api/auth/desktop/token": {
      answer({ body }, response) {
        const { code, verifier } = body as { code: string; verifier: string };
        const key = signIns.exchange(code, verifier);
        if (!key) return sendJson(response, 400, { code: "desktop_code_invalid" });
        // The account is the same for every sign-in, and the demo tour waits for its name in the
        // account menu.
        sendJson(response, 200, { key, account: { email: "ada@example.com", name: "Ada Lovelace" } });
      },
    },
    "POST /api/auth/desktop/sign-out": {
      needsKey: true,
      answer(request, response) {
        // Keys that were made by hand are left alone.
        const revoked = signIns.revoke(keyOf(request));
        sendJson(response, 200, { revoked, desktopKey: revoked });
      },
    },
  };
}

export const sendPage = (response: ServerResponse, html: string) =>
  void response.writeHead(200, { "Content-Type": "text/html; charset=utf-8" }).end(html);

interface Use extends Usage {
  readonly at: number;
  readonly costUsd: number;
}

/**
 * Prices are per million tokens, and the cached tokens are part of `inputTokens`, so they are
 * taken out before the full price applies. With 1,000 input tokens, 400 of them cached, 100 output
 * tokens and prices of 3, 0.3 and 15, that is (1,800 + 120 + 1,500) / 1,000,000 = 0.00342. A model
 * that is unknown or has no pricing costs nothing.
 */
function costOf({ models }: Service, id: string, { inputTokens, outputTokens, cachedTokens }: Usage): number {
  const pricing = models.find((model) => model.id === id)?.pricing;
  if (!pricing) return 0;
  const { input_per_million: input, output_per_million: output, cached_input_per_million: cached } = pricing;
  return ((inputTokens - cachedTokens) * input + cachedTokens * cached + outputTokens * output) / 1_000_000;
}

/**
 * A use at exactly `from` counts. If `from` can't be parsed, every comparison with NaN is false
 * and the sums are 0. Cached tokens are already within the input tokens and aren't added again.
 */
function sumSince(from: string, uses: readonly Use[]): object {
  const counted = uses.filter(({ at }) => at >= Date.parse(from));
  const sum = (amount: (use: Use) => number) => counted.reduce((total, use) => total + amount(use), 0);
  return {
    from,
    requests: counted.length,
    tokens: sum((use) => use.inputTokens + use.outputTokens),
    cost_usd: sum((use) => use.costUsd),
  };
}

/** Models refuse a conversation in which a tool call has no result, or a result no call. */
function findUnpairedCall(messages: readonly ChatMessage[]): string | undefined {
  // The ids of calls that still wait for a result. After calls a and b, a result for a leaves b;
  // if a user message follows, the answer is "The tool calls b have no result."
  let open: readonly string[] = [];
  for (const { role, tool_call_id: id = "", tool_calls: calls = [] } of messages) {
    if (role === "tool") {
      // An id leaves the list with its first result, so a second result for the same call is
      // refused here too.
      if (!open.includes(id)) return `There is no tool call "${id}" for this result.`;
      open = open.filter((call) => call !== id);
    } else {
      // Results must directly follow their calls: any other message while some are open ends the
      // check, and the open ones are reported.
      if (open.length > 0) break;
      open = calls.map((call) => call.id);
    }
  }
  return open.length > 0 ? `The tool calls ${open.join(", ")} have no result.` : undefined;
}
