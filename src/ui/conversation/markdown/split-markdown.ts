/**
 * Cuts an answer into blocks that mean the same on their own. While it streams, only the last block
 * changes, and only that one is parsed again. What is not certain to end at a blank line stays together.
 */
export type MarkdownBlock =
  | { readonly kind: "text"; readonly text: string }
  | { readonly kind: "code"; readonly text: string; readonly language: string };

const fence = /^( {0,3})(`{3,}(?=[^`]*$)|~{3,})\s*(.*)$/;
const listItem = /^ {0,3}(?:[-*+]|\d{1,9}[.)])(?:\s|$)/;
/** The address may stand on the next line. */
const linkDefinition = /^ {0,3}\[([^\]^][^\]]*)\]:\s*(\S.*)?$/;
const footnote = /^ {0,3}\[\^[^\]]+\]:/m;

export function splitMarkdown(text: string): readonly MarkdownBlock[] {
  // Footnotes are numbered over the whole text.
  if (text.includes("[^") && footnote.test(text)) return [{ kind: "text", text }];
  const blocks: MarkdownBlock[] = [];
  const definitions = new Map<string, string>();
  let lines: string[] = [];
  let isAfterBlank = false;
  let isList = false;
  /** The closing marks of a fence inside a list, which may hold blank lines. */
  let innerFence: RegExp | undefined;

  const close = () => {
    const block = lines.join("\n").trimEnd();
    if (block !== "") blocks.push({ kind: "text", text: block });
    lines = [];
    isList = false;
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
    if (isAfterBlank && !isIndented && !(isList && listItem.test(line))) close();
    isAfterBlank = false;
    const opened = fence.exec(line);
    if (opened && !(isList && isIndented)) {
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
    const inner = /^\s*(?:(?:[-*+]|\d{1,9}[.)])\s+)?(`{3,}(?=[^`]*$)|~{3,})/.exec(line);
    if (inner?.[1]) innerFence = closingFence(inner[1], "\\s*");
    if (lines.every((earlier) => earlier === "")) isList = listItem.test(line);
    else if (listItem.test(line)) isList = true;
    const [, label, address = all[index + 1]?.trim()] = linkDefinition.exec(line) ?? [];
    if (label && address && !definitions.has(nameOf(label))) {
      definitions.set(nameOf(label), `[${label}]: ${address}`);
    }
    lines.push(line);
  }
  close();
  if (definitions.size === 0) return blocks;
  // A reference finds its address only in the text that it is parsed with.
  return blocks.map((block) => {
    if (block.kind === "code") return block;
    const names = new Set(
      Array.from(block.text.matchAll(/\[([^[\]]+)\]/g), ([, label = ""]) => nameOf(label)),
    );
    const used = [...names].flatMap((name) => definitions.get(name) ?? []);
    return used.length > 0 ? { ...block, text: [block.text, "", ...used].join("\n") } : block;
  });
}

/** References may differ from their definition in case and blanks. */
const nameOf = (label: string): string => label.trim().toLowerCase().replace(/\s+/g, " ");

const closingFence = (marks: string, indent = " {0,3}") =>
  new RegExp(`^${indent}${marks[0] === "~" ? "~" : "`"}{${marks.length},}\\s*$`);
