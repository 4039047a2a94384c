import type { Diff, ToolCallContent, ToolCallUpdate, ToolKind } from "@agentclientprotocol/sdk";
import { shorten } from "../../../../agent/tools/cut-text.ts";
import { isRecord } from "../../../../shared/is-record.ts";
import { commandsOfInput, quoteShellWord } from "../../../../shared/threads/command-lines.ts";
import type { BuiltInCall } from "../../../../shared/threads/thread-items.ts";
import { toolNames } from "../../../../shared/threads/tool-names.ts";

/** All that an agent has said about one of its tool calls. Each message names only a part of it. */
export interface AgentCall {
  /** Of its item in the thread. */
  readonly itemId: string;
  readonly title?: string;
  readonly kind?: ToolKind;
  readonly rawInput?: unknown;
  readonly locations: readonly string[];
  readonly diffs: readonly Diff[];
}

const outputLimit = 4_000;
const contextLines = 3;

export function withUpdate(call: AgentCall, update: ToolCallUpdate): AgentCall {
  const diffs = update.content?.filter((entry) => entry.type === "diff") ?? [];
  const locations = update.locations?.map(({ path }) => path).filter(Boolean) ?? [];
  return {
    itemId: call.itemId,
    title: update.title || call.title,
    kind: update.kind ?? call.kind,
    rawInput: update.rawInput ?? call.rawInput,
    locations: locations.length > 0 ? locations : call.locations,
    diffs: diffs.length > 0 ? diffs : call.diffs,
  };
}

/** Codex asks for a deletion as an edit; only its diff tells. */
export const kindOf = ({ kind, diffs }: AgentCall): ToolKind | undefined =>
  diffs.some(isDeletion) ? "delete" : kind;

const isDeletion = (diff: Diff) => diff._meta?.kind === "delete";

/** The call as the guard judges it. Undefined when no built-in tool does the same. */
export function permissionCheckCall(call: AgentCall, cwd: string): BuiltInCall | undefined {
  const { kind } = call;
  if (kind === "execute")
    return { toolName: toolNames.executeCommand, input: { commands: commandsOf(call, cwd) } };
  const paths = pathsOf(call);
  if (paths.length === 0) return undefined;
  if (kind === "read") return { toolName: toolNames.readFiles, input: { paths } };
  if (kind !== "edit" && kind !== "delete" && kind !== "move") return undefined;
  return { toolName: toolNames.applyPatch, input: paths.map((path) => patchHeader(call, path)).join("\n") };
}

/** The call as the person is shown it when asked: the command, or the changed lines. */
export function previewCall(call: AgentCall, cwd: string): BuiltInCall | undefined {
  const checked = permissionCheckCall(call, cwd);
  if (checked?.toolName === toolNames.executeCommand) return checked;
  // Without a diff, only the agent's own input says what will be written.
  if (!checked || call.diffs.length === 0) return undefined;
  const lines = pathsOf(call).flatMap((path) => [
    patchHeader(call, path),
    ...call.diffs.filter((diff) => diff.path === path).flatMap(changedLines),
  ]);
  return { toolName: toolNames.applyPatch, input: lines.join("\n") };
}

export function pathsOf({ rawInput, locations, diffs }: AgentCall): readonly string[] {
  const { file_path, path, notebook_path, target_file, changes } = isRecord(rawInput) ? rawInput : {};
  const changed = isRecord(changes) ? Object.keys(changes) : [];
  const all = [
    file_path,
    path,
    notebook_path,
    target_file,
    ...changed,
    ...locations,
    ...diffs.map((diff) => diff.path),
  ];
  return [...new Set(all.filter((each): each is string => typeof each === "string" && each !== ""))];
}

function commandsOf({ rawInput, title }: AgentCall, cwd: string): readonly string[] {
  const { command, cwd: folder } = isRecord(rawInput) ? rawInput : {};
  // A list is one program with its arguments.
  const given = Array.isArray(command)
    ? [command.map((word) => quoteShellWord(String(word))).join(" ")]
    : commandsOfInput(rawInput);
  // Gemini CLI sends the command only as the title.
  const commands = given.length > 0 || !title ? given : [title];
  const isElsewhere = typeof folder === "string" && folder !== cwd;
  return isElsewhere ? commands.map((each) => `cd ${quoteShellWord(folder)} && ${each}`) : commands;
}

function patchHeader({ kind, diffs }: AgentCall, path: string): string {
  const deletes = kind === "delete" || diffs.some((diff) => diff.path === path && isDeletion(diff));
  // A line break would hide the rest of the path from the guard.
  return `*** ${deletes ? "Delete" : "Update"} File: ${path.replaceAll("\n", " ")}`;
}

/** One hunk from the first to the last line that differs. */
function changedLines({ oldText, newText }: Diff): readonly string[] {
  const [before = [], after = []] = [oldText, newText].map((text) =>
    text ? text.replace(/\n$/, "").split("\n") : [],
  );
  const shortest = Math.min(before.length, after.length);
  let start = 0;
  while (start < shortest && before[start] === after[start]) start++;
  let end = 0;
  while (end < shortest - start && before.at(-1 - end) === after.at(-1 - end)) end++;
  const marked = (mark: string, lines: readonly string[]) => lines.map((line) => mark + line);
  return [
    "@@",
    ...marked(" ", before.slice(Math.max(0, start - contextLines), start)),
    ...marked("-", before.slice(start, before.length - end)),
    ...marked("+", after.slice(start, after.length - end)),
    ...marked(" ", before.slice(before.length - end).slice(0, contextLines)),
  ];
}

/** What an update says about the call's result. */
export function resultText({ content, rawOutput }: ToolCallUpdate): string {
  const text = (content ?? []).map(contentText).filter(Boolean).join("\n");
  return limitOutput(text || (typeof rawOutput === "string" ? rawOutput : ""));
}

export const limitOutput = (text: string): string => shorten(text, outputLimit);

/** Claude Code sends outputs as Markdown code blocks. */
function withoutFence(text: string): string {
  const [, fence = "", language, inner] = /^(`{3,})(console)?\n([\s\S]*)\n\1$/.exec(text.trimEnd()) ?? [];
  const isOneBlock = language !== undefined || !`\n${inner}`.includes(`\n${fence}`);
  return inner !== undefined && isOneBlock ? inner : text;
}

function contentText(entry: ToolCallContent): string {
  if (entry.type === "content") return entry.content.type === "text" ? withoutFence(entry.content.text) : "";
  // What a terminal shows comes on its own.
  if (entry.type !== "diff") return "";
  const count = (text: string) => text.split("\n").length;
  const { path, oldText, newText } = entry;
  return `${path} (${oldText ? `${count(oldText)} → ` : "+"}${count(newText)})`;
}
