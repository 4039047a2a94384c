/*
 * Boils a thread down to plain user and assistant messages. One pass gathers tool calls until an
 * assistant's text or the next user message closes them, while the files changed by a user
 * message's run wait for the answer that follows it. Long lists are cut, and empty parts vanish
 * instead of leaving blank lines.
 */
import { translate } from "../../../shared/texts/translate.ts";
import type { SeedMessage } from "../../../shared/threads/thread.ts";
import type { ThreadItem, ToolItem, UserItem } from "../../../shared/threads/thread-items.ts";

const mostNames = 15;
const mostTools = 12;

/** A thread's items as a short conversation, from which a new session learns what has happened. */
export function digestHistory(items: readonly ThreadItem[]): readonly SeedMessage[] {
  const messages: SeedMessage[] = [];
  let tools: ToolItem[] = [];
  let changedFiles: readonly string[] = [];

  const add = (role: SeedMessage["role"], ...parts: readonly string[]) => {
    const content = joinFilled("\n\n", parts);
    if (content) messages.push({ role, content });
  };
  // Clears both lists, so nothing is told twice. When a run has several texts, the first one
  // carries the changed files and each later one only the tools used since.
  const addAnswer = (text: string) => {
    const files = listNames(changedFiles);
    const changed = files && translate("core.chatQueue.changedFilesDigest", { files });
    add("assistant", text.trim(), joinFilled("\n", [digestTools(tools), changed]));
    tools = [];
    changedFiles = [];
  };

  for (const item of items) {
    if (item.kind === "tool") tools.push(item);
    else if (item.kind === "assistant" && item.text.trim()) addAnswer(item.text);
    else if (item.kind === "user") {
      // Tools used after the last text get an answer of their own here. Otherwise they would be
      // counted towards the reply to this next message.
      if (tools.length > 0) addAnswer("");
      add("user", item.text.trim(), digestAttachments(item));
      changedFiles = item.run?.files.map(({ path }) => path) ?? [];
    }
  }
  if (tools.length > 0) addAnswer("");
  return messages;
}

function digestAttachments({ attachments = [], files = [], images = 0 }: UserItem): string {
  const names = listNames([...attachments.map(({ name }) => name), ...files]);
  const pictures = images > 0 ? translate("core.chatQueue.imagesDigest", { count: images }) : "";
  const items = joinFilled(", ", [names, pictures]);
  return items && translate("core.chatQueue.attachmentsDigest", { items });
}

/** Such as "[Tools used: read_files ×3, run_commands ×2 (1 ✗)]". */
function digestTools(items: readonly ToolItem[]): string {
  // A `Set` keeps the order of first use. From the thirteenth distinct tool on, names are left out
  // without a sign.
  const names = [...new Set(items.map(({ toolName }) => toolName))].slice(0, mostTools);
  const tools = names.map((name) => {
    const calls = items.filter(({ toolName }) => toolName === name);
    const failed = calls.filter(({ status }) => status === "error" || status === "denied").length;
    return `${name} ×${calls.length}${failed > 0 ? ` (${failed} ✗)` : ""}`;
  });
  return tools.length > 0 ? translate("core.chatQueue.toolsUsedDigest", { tools: tools.join(", ") }) : "";
}

const listNames = (names: readonly string[]): string => names.slice(0, mostNames).join(", ");

const joinFilled = (separator: string, parts: readonly string[]): string =>
  parts.filter(Boolean).join(separator);
