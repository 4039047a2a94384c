import { errorCode, errorMessage } from "../../shared/errors.ts";
import { isRecord } from "../../shared/is-record.ts";
import { translate } from "../../shared/texts/translate.ts";

/** Of one message from a server. */
export const maxMessageBytes = 10_000_000;

/** A failure in words that a person can act on. */
export class McpFailure extends Error {
  /**
   * "refused": the server is fine and turned this request down. Otherwise the connection is of no more use.
   * "unread": the server has not carried out the request. After a restart it no longer knows the session.
   */
  readonly kind: "refused" | "timeout" | "unread" | "broken";

  constructor(message: string, kind: McpFailure["kind"] = "broken") {
    super(message);
    this.kind = kind;
  }
}

export const floodFailure = (): McpFailure =>
  new McpFailure(translate("core.mcp.failures.flooded", { size: maxMessageBytes / 1_000_000 }));

export const timeoutFailure = (timeoutMs: number): McpFailure =>
  new McpFailure(translate("core.mcp.failures.timeout", { seconds: timeoutMs / 1000 }), "timeout");

/** Node's "fetch failed" has its reason in `cause`. */
export function unreachableFailure(url: URL, error: unknown): McpFailure {
  const cause = error instanceof Error ? (error.cause ?? error) : error;
  if (errorCode(cause) === "UND_ERR_SOCKET") return new McpFailure(translate("core.mcp.failures.lost"));
  const reason = errorCode(cause) ?? errorMessage(cause);
  return new McpFailure(translate("core.mcp.failures.unreachable", { host: url.host, reason }));
}

/** Converts whatever the protocol's library has thrown into a readable failure. */
export function toFailure(error: unknown): McpFailure {
  if (error instanceof McpFailure) return error;
  const message = errorMessage(error);
  if (error instanceof SyntaxError || (isRecord(error) && "issues" in error)) {
    return new McpFailure(translate("core.mcp.failures.badAnswer"));
  }
  const address = /Redirect to (?:plain http not followed; try )?(\S+)/.exec(message)?.[1];
  if (address) return new McpFailure(translate("core.mcp.failures.redirected", { address }));
  if (error instanceof Error && error.name === "McpError") return new McpFailure(message, "refused");
  const status = httpStatusOf(error, message);
  if (status === undefined) return new McpFailure(message);
  if (status === 401 || status === 403)
    return new McpFailure(translate("core.mcp.failures.unauthorized", { status }));
  const notMcp = translate("core.mcp.failures.notMcp");
  if (status < 300) return new McpFailure(notMcp);
  const answered = translate("core.mcp.failures.httpStatus", { status });
  return [400, 404, 405, 406].includes(status)
    ? new McpFailure(`${answered} ${notMcp}`, "unread")
    : new McpFailure(answered);
}

/** The library gives -1 for an answer of the wrong content type. */
function httpStatusOf(error: unknown, message: string): number | undefined {
  if (isRecord(error) && typeof error.code === "number") return error.code;
  const status = /^Error POSTing to endpoint \(HTTP (\d+)\)/.exec(message)?.[1];
  return status === undefined ? undefined : Number(status);
}

/** Returns a function that hides the values in a text, also the token of a value such as "Bearer token". */
export function maskerOf(secrets: Readonly<Record<string, string>> = {}, minLength: number) {
  const values = Object.values(secrets)
    .flatMap((value) => [value.trim(), value.trim().replace(/^\w+ +/, "")])
    .filter((value) => value.length >= minLength)
    .sort((one, other) => other.length - one.length);
  return (text: string): string => values.reduce((rest, value) => rest.replaceAll(value, "…"), text);
}
