import { once } from "node:events";
import { createServer, type IncomingMessage, type ServerResponse } from "node:http";
import type { AddressInfo } from "node:net";
import { chatPath, type Endpoint, endpoints, type GatewayRequest, keyOf, sendPage } from "./endpoints.ts";
import { refusals } from "./refusals.ts";
import { type ChatRequest, pause, type Reply, sendJson } from "./reply.ts";
import { defaultService } from "./service.ts";
import { page, SignIns } from "./sign-in.ts";

/** Answers the chat requests for which no reply is queued. */
export type Responder = (request: ChatRequest) => Reply | Promise<Reply>;

export interface GatewayOptions {
  /** A free one when left out. */
  readonly port?: number;
  readonly respond?: Responder;
}

/**
 * A stand-in for the gateway on the loopback address. It has every endpoint and page that the application
 * uses, checks keys as the real one does, and answers what it is told to.
 */
export class Gateway {
  /** Valid from the start; signing in adds more keys. */
  readonly key = "test-key";
  readonly service = defaultService();
  /** Everything that was sent here, the oldest first. */
  readonly requests: GatewayRequest[] = [];

  private readonly signIns = new SignIns();
  private readonly replies = new Map<string, Reply[]>();
  private readonly listeners = new Set<(request: GatewayRequest) => void>();
  private readonly endpoints: Readonly<Record<string, Endpoint>>;
  private readonly respond: Responder;
  private readonly server = createServer((incoming, response) => {
    this.handle(incoming, response).catch((error) => {
      console.error(error);
      response.destroy();
    });
  });

  private constructor(respond: Responder) {
    this.endpoints = endpoints(this.service, this.signIns);
    this.respond = respond;
  }

  static async open({ port = 0, respond = answerUnscripted }: GatewayOptions = {}): Promise<Gateway> {
    const gateway = new Gateway(respond);
    gateway.server.listen(port, "127.0.0.1");
    await once(gateway.server, "listening");
    return gateway;
  }

  get url(): string {
    return `http://127.0.0.1:${(this.server.address() as AddressInfo).port}`;
  }

  /** The bodies of the chat requests among `requests`. */
  get chats(): readonly ChatRequest[] {
    return this.requests.filter(({ path }) => path === chatPath).map(({ body }) => body as ChatRequest);
  }

  /** Queues the replies for the next chat requests. */
  answer(...replies: readonly Reply[]): void {
    this.answerAt(chatPath, ...replies);
  }

  /** The same for another path: `status` and `body` replace its usual answer, `waitMs` delays it. */
  answerAt(path: string, ...replies: readonly Reply[]): void {
    this.replies.set(path, [...(this.replies.get(path) ?? []), ...replies]);
  }

  /** Drops the queued replies that no request has taken. */
  forgetReplies(): void {
    this.replies.clear();
  }

  /** The next request for this path to arrive from now on. */
  nextRequest(path = chatPath): Promise<GatewayRequest> {
    return new Promise((resolve) => {
      const listener = (request: GatewayRequest) => {
        if (request.path !== path) return;
        this.listeners.delete(listener);
        resolve(request);
      };
      this.listeners.add(listener);
    });
  }

  async close(): Promise<void> {
    const closed = once(this.server, "close");
    this.server.close();
    this.server.closeAllConnections();
    await closed;
  }

  private async handle(incoming: IncomingMessage, response: ServerResponse): Promise<void> {
    const request = await readRequest(incoming);
    this.requests.push(request);
    for (const listener of [...this.listeners]) listener(request);

    const endpoint = this.endpoints[`${request.method} ${request.path}`];
    if (endpoint?.needsKey && !this.isKey(keyOf(request))) {
      return sendJson(response, refusals.invalidApiKey.status, refusals.invalidApiKey.body);
    }
    const reply = this.replies.get(request.path)?.shift() ?? (await this.replyOfResponder(request));
    if (reply.waitMs) await pause(response, reply.waitMs);
    if (!(request.body as ChatRequest | undefined)?.stream) await reply.endsAfter;
    if (reply.status) sendJson(response, reply.status, reply.body);
    else if (endpoint) await endpoint.answer(request, response, reply);
    else if (request.path.startsWith("/api/")) sendJson(response, 404, { error: "Not found" });
    else sendPage(response, page(request.path, "<p>The real gateway has a page here.</p>"));
  }

  private async replyOfResponder({ path, body }: GatewayRequest): Promise<Reply> {
    return path === chatPath ? this.respond(body as ChatRequest) : {};
  }

  private isKey(key: string): boolean {
    return key === this.key || this.signIns.isKey(key);
  }
}

const answerUnscripted: Responder = () => ({ text: "Nothing has been scripted for this request." });

async function readRequest(incoming: IncomingMessage): Promise<GatewayRequest> {
  const { method = "", url = "", headers } = incoming;
  const chunks: Buffer[] = [];
  for await (const chunk of incoming) chunks.push(chunk);
  const arrivedAt = performance.now();
  const text = Buffer.concat(chunks).toString();
  const { pathname, searchParams: query } = new URL(url, "http://localhost");
  // Pages for people have their language first, except in English.
  const path = pathname.replace(/^\/(?!api\/)[\w-]+(?=\/auth\/)/, "");
  const isJson = headers["content-type"]?.startsWith("application/json");
  return { method, path, query, headers, body: isJson ? JSON.parse(text) : text, arrivedAt };
}
