import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

/** What stands in the last fenced block of the newest answer that has one; blank blocks don't count. */
export function lastCodeBlock(items: readonly ThreadItem[]): string | undefined {
  for (const item of items.toReversed()) {
    const block = item.kind === "assistant" ? codeBlocks(item.text).findLast((code) => code.trim()) : "";
    if (block) return block;
  }
  return undefined;
}

function codeBlocks(text: string): readonly string[] {
  const blocks: string[] = [];
  let open: { readonly marks: string; readonly indent: RegExp; readonly lines: string[] } | undefined;
  for (const line of text.split(/\r?\n/)) {
    const [, indent = "", marks = "", info = ""] = /^(\s*)(`{3,}|~{3,})(.*)$/.exec(line) ?? [];
    if (!open) {
      // With a further backtick it is code within a line.
      const isFence = marks !== "" && !(marks.startsWith("`") && info.includes("`"));
      if (isFence) open = { marks, indent: new RegExp(`^\\s{0,${indent.length}}`), lines: [] };
    } else if (marks.startsWith(open.marks) && !info.trim()) {
      blocks.push(open.lines.join("\n"));
      open = undefined;
    } else {
      open.lines.push(line.replace(open.indent, ""));
    }
  }
  // An answer that was stopped may end within a block.
  return open ? [...blocks, open.lines.join("\n")] : blocks;
}
