import type { MarkdownBlock } from "./split-markdown.ts";

/** References may differ from their definition in case and blanks. */
export const nameOf = (label: string): string => label.trim().toLowerCase().replace(/\s+/g, " ");

/**
 * Footnotes are numbered over the whole text, in the order of their first references. Each block gets the
 * numbers as its marks, and the notes follow in a block of their own.
 */
export function numberFootnotes(
  blocks: readonly MarkdownBlock[],
  notes: ReadonlyMap<string, string>,
): readonly MarkdownBlock[] {
  const marks = new Map<string, string>();
  const number = (text: string) => {
    const used = new Set<string>();
    const numbered = text.replace(/\[\^([^\]]+)\]/g, (reference, label: string) => {
      const name = nameOf(label);
      if (!notes.has(name)) return reference;
      const mark = marks.get(name) ?? `[^${marks.size + 1}]`;
      marks.set(name, mark);
      used.add(mark);
      return mark;
    });
    return { numbered, used };
  };
  const marked = blocks.map((block) => {
    if (block.kind === "code" || !block.text.includes("[^")) return block;
    const { numbered, used } = number(block.text);
    // Without a note a mark would not count as one.
    const stubs = Array.from(used, (mark) => `${mark}: .`);
    return stubs.length > 0 ? { ...block, text: [numbered, ...stubs].join("\n\n") } : block;
  });
  if (marks.size === 0) return marked;
  const texts: string[] = [];
  // A note may refer to further ones, which this then reaches too.
  for (const name of marks.keys()) texts.push(number(notes.get(name) ?? "").numbered);
  return [...marked, { kind: "notes", text: [[...marks.values()].join(""), ...texts].join("\n\n") }];
}
