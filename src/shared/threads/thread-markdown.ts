/*
 * Turns a thread into Markdown: a title and a list of facts, then the items in their stored order.
 * Each item becomes a block of lines that ends with an empty one, so blocks can be joined without
 * further separators. Tool calls shrink to one quoted line, whose input summary depends on the
 * options passed down.
 */
import { isRecord } from "../is-record.ts";
import { bcp47Tag, translate } from "../texts/translate.ts";
import { commandsOfInput } from "./command-lines.ts";
import type { ThreadState } from "./thread.ts";
import type { ThreadItem, ToolItem } from "./thread-items.ts";

export interface MarkdownOptions {
  /** Includes the inputs of tool calls, not only the tools' names. */
  readonly hasInputs: boolean;
}

/** The conversation as a document for people. */
export function threadToMarkdown({ summary, items }: ThreadState, options: MarkdownOptions): string {
  const { title, projectPath, modelId, stats } = summary;
  return [
    `# ${title}`,
    "",
    `- ${translate("core.chatActions.export.project", { path: projectPath })}`,
    `- ${translate("core.chatActions.export.model", { model: modelId })}`,
    ...(stats ? statisticsLines(stats) : []),
    "",
    "---",
    "",
    ...items.flatMap((item) => itemLines(item, options)),
  ].join("\n");
}

function statisticsLines({ createdAt, workMs, runs, costUsd }: ThreadState["summary"]["stats"]) {
  const date = new Date(createdAt).toLocaleString(bcp47Tag());
  // A cost of null, meaning nothing could be priced, is printed as $0.0000.
  const cost = `$${(costUsd ?? 0).toFixed(4)}`;
  return [
    `- ${translate("core.chatActions.export.startedAt", { date })}`,
    `- ${translate("core.chatActions.export.workTime", { minutes: Math.round(workMs / 60_000), runs })}`,
    `- ${translate("core.chatActions.export.estimatedCost", { cost })}`,
  ];
}

function itemLines(item: ThreadItem, options: MarkdownOptions): readonly string[] {
  switch (item.kind) {
    case "user": {
      const attachments = (item.attachments ?? []).map(
        ({ name }) => `_${translate("core.chatActions.export.attachment", { name })}_`,
      );
      const lines = [`## ${translate("core.chatActions.export.you")}`, "", item.text, ""];
      return attachments.length > 0 ? [...lines, attachments.join("  "), ""] : lines;
    }
    case "assistant": {
      // A blank text yields no lines at all, so no "Agent" heading is left standing over nothing.
      const text = item.text.trim();
      return text ? [`## ${translate("core.chatActions.export.agent")}`, "", text, ""] : [];
    }
    case "tool":
      return [toolLine(item, options), ""];
    case "notice":
      // A line break would end the quote or split it into paragraphs, so each run of breaks
      // becomes one space.
      return [`> ${item.text.replace(/\n+/g, " ")}`, ""];
    // Reasoning and hook items end here and stay out of the document.
    default:
      return [];
  }
}

function toolLine({ toolName, input, status }: ToolItem, { hasInputs }: MarkdownOptions): string {
  // A backtick inside the input would close the code span early, so it becomes an apostrophe.
  const summary = hasInputs ? ` — \`${inputSummary(toolName, input).replaceAll("`", "'")}\`` : "";
  const isBad = status === "denied" || status === "error";
  const mark = isBad ? ` _(${translate(`core.chatActions.export.${status}`)})_` : "";
  return `> **${toolName}**${summary}${mark}`;
}

function inputSummary(toolName: string, input: unknown): string {
  const { path, file, file_path, target_file, query, url } = isRecord(input) ? input : {};
  // The first non-empty string wins, in this order: { path: "", query: "x" } gives "x".
  const named = [path, file, file_path, target_file, query, url].find(
    (value) => typeof value === "string" && value !== "",
  );
  // Commands take precedence over named fields, and the tool's own name is the last resort. The
  // cut keeps a long command from flooding the line.
  return (commandsOfInput(input).join(" && ") || String(named ?? toolName)).slice(0, 200);
}
