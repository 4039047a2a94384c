/*
 * Sorts a tool call into one kind of step by its tool name and, where the input tells, adds the
 * app or the single file it was about. The checks run from top to bottom and the first that
 * matches decides, so a name in two sets takes the earlier kind. Inputs arrive as unknown data, so
 * each field is tested before use, and a missing one leaves the detail out instead of failing. The
 * text of an edit serves twice: for the file name and for the line counts.
 */
import { isRecord } from "../../../shared/is-record.ts";
import { appDisplayName, isComputerTool } from "../../../shared/threads/computer-steps.ts";
import type { ToolItem } from "../../../shared/threads/thread-items.ts";
import { commandTools, editTools, searchTools, toolNames } from "../../../shared/threads/tool-names.ts";
import { commandImagePaths } from "../tools/command-images.ts";
import { baseName, isImagePath } from "../tools/paths.ts";

type StepKind = "computer" | "image" | "command" | "read" | "edit" | "search" | "browser" | "other";

export interface StepClass {
  readonly kind: StepKind;
  /** The application that a computer step was about. */
  readonly app?: string;
  readonly file?: string;
}

const readTools: ReadonlySet<string> = new Set([toolNames.readFiles, "read_file"]);

export function classifyToolStep(item: ToolItem): StepClass {
  const { toolName, input, status } = item;
  if (isComputerTool(toolName)) {
    const app = appDisplayName(appOf(input));
    // An empty name spreads nothing, so the field is absent rather than "".
    return { kind: "computer", ...(app && { app }) };
  }
  if (commandTools.has(toolName)) {
    const images = commandImagePaths(item);
    if (images.length === 0) return { kind: "command" };
    // A command with two or more images is still an image step, but names no file.
    return { kind: "image", ...(images.length === 1 && images[0] && { file: baseName(images[0]) }) };
  }
  if (readTools.has(toolName)) return { kind: "read", ...withFile(targetName(input)) };
  if (editTools.has(toolName)) {
    const file = patchFileName(item);
    // An edit of an image that ended in an error stays an "edit", since there may be no picture to
    // show.
    const isImage = file !== undefined && isImagePath(file) && status !== "error";
    return { kind: isImage ? "image" : "edit", ...withFile(file) };
  }
  if (searchTools.has(toolName)) return { kind: "search" };
  return { kind: toolName.startsWith("browser_") ? "browser" : "other" };
}

const withFile = (file: string | undefined) => (file === undefined ? {} : { file });

function appOf(input: unknown): string {
  const { app, open, code } = isRecord(input) ? input : {};
  if (typeof app === "string") return app;
  if (typeof open === "string") return open;
  // Takes the name from script code: `await app("Notes")` gives "Notes", while `myapp("Notes")`
  // gives nothing because of the lookbehind.
  const call = typeof code === "string" ? /(?<!\w)app\(\s*["'`]([^"'`]{1,80})["'`]/.exec(code) : null;
  return call?.[1] ?? "";
}

/** The text that an editing call carries, whatever its tool calls it. */
export function patchTextOf({ input }: ToolItem): string {
  if (typeof input === "string") return input;
  if (!isRecord(input)) return "";
  const { input: text, patch, content, diff } = input;
  // The first string wins, even an empty one; fields of other types are passed over.
  return [text, patch, content, diff].find((value) => typeof value === "string") ?? "";
}

/** The one file that an edit is about. */
function patchFileName(item: ToolItem): string | undefined {
  const named = patchTextOf(item).match(/\*\*\* (?:Update|Add|Delete) File: .*/g) ?? [];
  if (named.length === 0) return targetName(item.input);
  const [header = ""] = named;
  // Cuts at the first colon, which ends the header's own words: "*** Add File: src/a.ts" leaves
  // "src/a.ts". With several headers no single file can be named.
  return named.length === 1 ? baseName(header.slice(header.indexOf(":") + 1).trim()) : undefined;
}

function targetName(input: unknown): string | undefined {
  if (!isRecord(input)) return undefined;
  const target = input.path ?? input.file ?? input.paths ?? input.files;
  // A list of one counts as a single path; a longer list is no string and so yields undefined.
  const only = Array.isArray(target) && target.length === 1 ? target[0] : target;
  return typeof only === "string" ? baseName(only) : undefined;
}

/** The lines that an edit added and removed. */
export function diffLineCounts(item: ToolItem): { readonly added: number; readonly removed: number } {
  const { toolName, status } = item;
  // A failed or denied edit counts as having changed nothing.
  if (!editTools.has(toolName) || status === "error" || status === "denied") return { added: 0, removed: 0 };
  const text = patchTextOf(item);
  if (/^(?:\*\*\* (?:Begin Patch|Update File|Add File)|@@)/m.test(text)) {
    // The lookaheads keep the "+++" and "---" file headers of a diff out of the counts.
    return {
      added: text.match(/^\+(?!\+\+)/gm)?.length ?? 0,
      removed: text.match(/^-(?!--)/gm)?.length ?? 0,
    };
  }
  // Without patch markers, the text is taken as the full content of the file: "a\nb" counts as 2
  // added. What it replaced isn't known here, so removed stays 0.
  const isWholeFile = toolName === "write_to_file" && text !== "";
  return { added: isWholeFile ? text.split("\n").length : 0, removed: 0 };
}
