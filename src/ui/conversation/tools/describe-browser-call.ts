/*
 * Turns a browser tool call into the words shown for it: a verb, a phrase for while it runs, and a
 * detail taken from its input. A table maps each known tool to the name inside its translation
 * keys and to a function that picks the detail. The input is untyped, so each field is checked
 * before use.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { translate } from "../../../shared/texts/translate.ts";

type Fields = Readonly<Record<string, unknown>>;

const longestText = 60;
const longestScript = 100;

/**
 * Anything else, such as a missing field or an object, becomes an empty text instead of
 * "undefined" or "[object Object]".
 */
const textOf = (value: unknown): string =>
  typeof value === "string" || typeof value === "number" ? String(value) : "";

/** The element or the place that a step is about. */
const target = ({ ref, x, y }: Fields): string =>
  typeof ref === "string" ? ref : typeof x === "number" ? `(${x}, ${textOf(y)})` : "";

const joined = (...parts: readonly string[]) => parts.join(" · ");

/**
 * `as const` keeps each name as a literal type, so the translation keys built from it below stay
 * exact. A click with x 10 and y 20 has the detail `(10, 20)`, and one with a string `ref` shows
 * that instead.
 */
const calls = {
  browser_navigate: ["Navigate", ({ url }) => textOf(url)],
  browser_snapshot: ["Snapshot", () => ""],
  browser_screenshot: ["Screenshot", () => ""],
  browser_read_text: ["ReadText", target],
  browser_click: ["Click", target],
  browser_type: ["Type", (input) => joined(target(input), `"${textOf(input.text).slice(0, longestText)}"`)],
  browser_press_key: ["PressKey", ({ key }) => textOf(key)],
  browser_select: ["Select", (input) => joined(target(input), textOf(input.option))],
  browser_scroll: ["Scroll", ({ direction }) => textOf(direction)],
  browser_hover: ["Hover", target],
  browser_wait: ["Wait", ({ text, ms }) => textOf(text) || textOf(ms)],
  browser_tab: ["Tab", ({ action }) => textOf(action)],
  browser_viewport: [
    "Viewport",
    ({ width, height, preset }) =>
      typeof width === "number" ? `${width}×${textOf(height)}` : textOf(preset),
  ],
  browser_tabs: ["Tabs", () => ""],
  browser_console: ["Console", () => ""],
  browser_evaluate: ["Evaluate", ({ code }) => textOf(code).replace(/\s+/g, " ").slice(0, longestScript)],
} as const satisfies Record<string, readonly [name: string, detail: (input: Fields) => string]>;

/**
 * Looks at own keys only, so a tool called `constructor` is not mistaken for an entry.
 */
const isBrowserCall = (toolName: string): toolName is keyof typeof calls => Object.hasOwn(calls, toolName);

export function describeBrowserCall(toolName: string, input: unknown) {
  // An unknown tool is shown under its raw name, without a detail.
  if (!isBrowserCall(toolName)) {
    const active = translate("panel.thread.tool.genericRunning", { name: toolName });
    return { verb: toolName, active, detail: "" };
  }
  const [name, detail] = calls[toolName];
  return {
    verb: translate(`panel.thread.tool.browser${name}Verb`),
    active: translate(`panel.thread.tool.browser${name}Active`),
    detail: detail(isRecord(input) ? input : {}),
  };
}
