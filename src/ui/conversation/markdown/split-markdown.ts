import { isTooIntricate } from "./is-too-intricate.ts";
import { nameOf, numberFootnotes } from "./number-footnotes.ts";

/**
 * Cuts an answer into blocks that mean the same on their own. While it streams, only the last block
 * changes, and only that one is parsed again. What is not certain to end at a blank line stays together.
 */
export type MarkdownBlock =
  | { readonly kind: "text"; readonly text: string }
  | { readonly kind: "code"; readonly text: string; readonly language: string }
  /** More items of the list before, of which the first has this number. */
  | { readonly kind: "items"; readonly text: string; readonly start: number }
  /** More rows of the table before, under its header. */
  | { readonly kind: "rows"; readonly text: string }
  /** References to all footnotes, whose marks are their numbers, and the notes. */
  | { readonly kind: "notes"; readonly text: string };

/** Longer lists and tables are cut too. */
const itemsTogether = 30;
const rowsTogether = 50;

const fence = /^( {0,3})(`{3,}(?=[^`]*$)|~{3,})\s*(.*)$/;
const listItem = /^( {0,3})([-*+]|(\d{1,9})[.)])(?:\s+|$)/;
/** The address may stand on the next line. */
const linkDefinition = /^ {0,3}\[([^\]^][^\]]*)\]:\s*(\S.*)?$/;
const footnote = /^ {0,3}\[\^([^\]]+)\]:/;
const tableRule = /^(?=.*-)[\s|:-]+$/;

interface List {
  /** The sign of each item, without its number. */
  readonly sign: string;
  /** What is indented this far belongs to an item. */
  readonly indent: number;
  readonly start: number;
  items: number;
}

export function splitMarkdown(text: string): readonly MarkdownBlock[] {
  const blocks: MarkdownBlock[] = [];
  const definitions = new Map<string, string>();
  const notes = new Map<string, string>();
  let lines: string[] = [];
  let isAfterBlank = false;
  let list: List | undefined;
  let note: string | undefined;
  /** The number of the first item, if the block continues a list. */
  let start: number | undefined;
  /** The closing marks of a fence inside a list, which may hold blank lines. */
  let innerFence: RegExp | undefined;

  const close = () => {
    const block = lines.join("\n").trimEnd();
    if (note !== undefined) notes.set(note, block);
    else if (start !== undefined) blocks.push({ kind: "items", text: block, start });
    else if (block !== "") blocks.push(...cutTable(block));
    lines = [];
    list = undefined;
    note = undefined;
    start = undefined;
  };

  const all = text.split("\n");
  for (let index = 0; index < all.length; index++) {
    const line = all[index]?.replace(/\r$/, "") ?? "";
    if (innerFence) {
      lines.push(line);
      if (innerFence.test(line)) innerFence = undefined;
      continue;
    }
    if (line.trim() === "") {
      isAfterBlank = true;
      lines.push("");
      continue;
    }
    const isIndented = /^\s/.test(line);
    const item = listItem.exec(line);
    if (isAfterBlank && !isIndented && !(list && item)) close();
    isAfterBlank = false;
    const opened = fence.exec(line);
    if (opened && !(list && isIndented)) {
      close();
      const [, indent = "", marks = "", info = ""] = opened;
      const end = closingFence(marks);
      const code: string[] = [];
      while (++index < all.length && !end.test(all[index] ?? "")) {
        const codeLine = all[index]?.replace(/\r$/, "") ?? "";
        code.push(indent ? codeLine.replace(new RegExp(`^ {0,${indent.length}}`), "") : codeLine);
      }
      blocks.push({ kind: "code", text: code.join("\n"), language: /^[\w+-]*/.exec(info)?.[0] ?? "" });
      continue;
    }
    const [, label] = footnote.exec(line) ?? [];
    if (label !== undefined && !(list && isIndented)) {
      close();
      note = nameOf(label);
    }
    const inner = /^\s*(?:(?:[-*+]|\d{1,9}[.)])\s+)?(`{3,}(?=[^`]*$)|~{3,})/.exec(line);
    if (inner?.[1]) innerFence = closingFence(inner[1], "\\s*");
    if (item) {
      const [prefix, indent = "", mark = "", number = "1"] = item;
      const sign = mark.slice(-1);
      // Another sign begins another list.
      if (list && sign !== list.sign && !isIndented && note === undefined) close();
      list ??= { sign, indent: prefix.length, start: Number(number), items: 0 };
      if (sign === list.sign && indent.length < list.indent && note === undefined) {
        if (list.items > 0 && list.items % itemsTogether === 0) {
          const continued = list;
          close();
          list = continued;
          start = continued.start + continued.items;
        }
        list.items++;
      }
    }
    const [, name, address = all[index + 1]?.trim()] = linkDefinition.exec(line) ?? [];
    if (name && address && !definitions.has(nameOf(name))) {
      definitions.set(nameOf(name), `[${name}]: ${address}`);
    }
    lines.push(line);
  }
  close();
  return withDefinitions(notes.size > 0 ? numberFootnotes(blocks, notes) : blocks, definitions);
}

function cutTable(text: string): readonly MarkdownBlock[] {
  const [header = "", rule = "", ...rows] = text.split("\n");
  const isTable = tableRule.test(rule) && [header, ...rows].every((row) => row.startsWith("|"));
  if (!isTable || rows.length <= rowsTogether || isTooIntricate(text)) return [{ kind: "text", text }];
  const count = Math.ceil(rows.length / rowsTogether);
  return Array.from({ length: count }, (_, part) => ({
    kind: part === 0 ? "text" : "rows",
    text: [header, rule, ...rows.slice(part * rowsTogether, (part + 1) * rowsTogether)].join("\n"),
  }));
}

/** A reference finds its address only in the text that it is parsed with. */
function withDefinitions(
  blocks: readonly MarkdownBlock[],
  definitions: ReadonlyMap<string, string>,
): readonly MarkdownBlock[] {
  if (definitions.size === 0) return blocks;
  return blocks.map((block) => {
    if (block.kind === "code") return block;
    const names = new Set(
      Array.from(block.text.matchAll(/\[([^[\]]+)\]/g), ([, label = ""]) => nameOf(label)),
    );
    const used = [...names].flatMap((name) => definitions.get(name) ?? []);
    return used.length > 0 ? { ...block, text: [block.text, "", ...used].join("\n") } : block;
  });
}

const closingFence = (marks: string, indent = " {0,3}") =>
  new RegExp(`^${indent}${marks[0] === "~" ? "~" : "`"}{${marks.length},}\\s*$`);
