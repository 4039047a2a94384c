/** Known failure texts of tool calls, as advice for the person. */
import { isRecord } from "../is-record.ts";
import { translate } from "../texts/translate.ts";
import { isComputerTool } from "./computer-steps.ts";
import { commandTools, editTools, toolNames } from "./tool-names.ts";

/**
 * The order matters: the first matching pattern decides, so a text that mentions both screen
 * recording and accessibility is explained as screen recording.
 */
const knownCauses = [
  ["screenRecording", /screen recording/i],
  ["safariJavascript", /allow javascript from apple events/i],
  ["accessibility", /not allowed to send keystrokes|\(1002\)|assistive access|accessibility/i],
  ["automation", /-1743|-25211|not authori[sz]ed to send apple events/i],
] as const;

function describeToolFailure(toolName: string, errorText: string): string {
  if (toolName === toolNames.requestUserTakeover) return translate("core.toolErrors.takeoverSkipped");
  // The hint that we append names several permissions, whatever the cause.
  const [text = ""] = errorText.split(/If this failed with an authorization error/i);
  // No match leaves the cause undefined, and the advice then depends on the tool's category alone.
  const [cause] = knownCauses.find(([, pattern]) => pattern.test(text)) ?? [];
  if (cause) return translate(`core.toolErrors.${cause}`);
  return translate(`core.toolErrors.failed.${categoryOf(toolName)}`, { detail: "" }).trimEnd();
}

function categoryOf(toolName: string) {
  // Asked before the general computer check, so that a failed screenshot keeps its own wording.
  if (toolName === toolNames.computerScreenshot) return "screenshot";
  if (isComputerTool(toolName)) return "computer";
  if (toolName.startsWith("browser_")) return "browser";
  if (commandTools.has(toolName)) return "command";
  return editTools.has(toolName) ? "edit" : "generic";
}

/** The hints for a text such as `2 tool call(s) failed: [a] {…} [b] {…}`, or null for any other text. */
export function summarizeToolFailures(text: string): string | null {
  // The count must be there, but the word before it is optional: "hata: 2 tool call(s) failed:"
  // and "1 tool call(s) failed:" both pass.
  const head = /^(?:(?:error|hata)\s*:\s*)?\d+\s+tool call\(s\) failed:/i.exec(text.trimStart());
  if (!head) return null;
  // An entry runs until a bracketed name followed by "{", or to the end of the text. A "[x]"
  // within a message therefore doesn't split it, and the s flag lets a detail span several lines.
  const entries = text
    .trimStart()
    .slice(head[0].length)
    .matchAll(/\[([a-z_][\w.-]*)\](.*?)(?=\[[a-z_][\w.-]*\]\s*\{|$)/gis);
  const hints = [...entries].map(([, toolName = "", detail = ""]) =>
    describeToolFailure(toolName, failureDetail(detail)),
  );
  // Two failed edits with the same advice give one sentence. Without entries the joined text is
  // empty and becomes null.
  return [...new Set(hints)].join(" ") || null;
}

function failureDetail(detail: string): string {
  try {
    const parsed: unknown = JSON.parse(detail);
    const message = isRecord(parsed) ? (parsed.error ?? parsed.message) : undefined;
    // Details that aren't JSON, or have no message text, are searched as they stand.
    return typeof message === "string" ? message : detail;
  } catch {
    return detail;
  }
}
