/*
 * Turns three kinds of protocol events into console messages with a level, a text and a source.
 * The Runtime events arrive only if that domain is enabled on the session, which is not done here;
 * the Log domain is enabled last, once its listener is in place.
 */
import type { Protocol } from "devtools-protocol";
import type { ConsoleMessage } from "../../web-pages.ts";
import type { DevToolsSession } from "../devtools-pipe.ts";

const levels: Readonly<Record<string, ConsoleMessage["level"]>> = {
  error: "error",
  assert: "error",
  warning: "warning",
  debug: "debug",
  verbose: "debug",
};

/** Reports what the developer tools would show: console calls, uncaught errors and the browser's own log. */
export function followConsole(session: DevToolsSession, report: (message: ConsoleMessage) => void): void {
  const tell = (type: string, text: string, url = "", line?: number) =>
    report({ level: levels[type] ?? "info", text, source: `${url}:${line === undefined ? "" : line + 1}` });
  // Logged objects would otherwise be kept alive for us.
  const release = () => session.post("Runtime.releaseObjectGroup", { objectGroup: "console" });

  session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace }) => {
    const caller = stackTrace?.callFrames[0];
    // These two calls are not reported, but objects passed to them are still released below.
    if (type !== "endGroup" && type !== "clear") tell(type, format(args), caller?.url, caller?.lineNumber);
    if (args.some(({ objectId }) => objectId)) release();
  });
  session.on("Runtime.exceptionThrown", ({ exceptionDetails: { text, exception, url, lineNumber } }) => {
    tell("error", exception ? `${text} ${describe(exception)}` : text, url, lineNumber);
    release();
  });
  session.on("Log.entryAdded", ({ entry }) => tell(entry.level, entry.text, entry.url, entry.lineNumber));
  session.post("Log.enable");
}

/** Fills in placeholders such as "%s", as the console does. */
function format(args: readonly Protocol.Runtime.RemoteObject[]): string {
  const [first = "", ...rest] = args.map(describe);
  // "%s has %d" with "cart", 3 and "new" gives "cart has 3 new". "%c" uses up its style argument
  // and leaves nothing; a placeholder without an argument stays as it is.
  const filled = first.replace(/%[sdifoOc]/g, (placeholder) => {
    const value = rest.shift() ?? placeholder;
    return placeholder === "%c" ? "" : value;
  });
  return [filled, ...rest].join(" ");
}

function describe({ type, subtype, value, description, preview }: Protocol.Runtime.RemoteObject): string {
  // Only plain objects and arrays are written out from their preview, as "{a: 1, b: 2}" or "[1, 2,
  // …]" when entries were left out. Others, such as errors and dates, use their description.
  if (type !== "object" || !preview || (subtype !== undefined && subtype !== "array")) {
    return description ?? String(value);
  }
  const isList = subtype === "array";
  const entries = preview.properties.map((entry) => (isList ? entry.value : `${entry.name}: ${entry.value}`));
  const text = [...entries, ...(preview.overflow ? ["…"] : [])].join(", ");
  return isList ? `[${text}]` : `{${text}}`;
}
