/*
 * Finds items by plain text, ignoring case by the rules of the current language. Query and item
 * text are lowercased with the same language tag, and the lowercased text is kept per item object,
 * so a replaced item is read afresh.
 */
import { bcp47Tag } from "../../../shared/texts/translate.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

/** The ids of the items that contain the text, in their order. */
export function findInThread(items: readonly ThreadItem[], query: string): readonly string[] {
  const tag = bcp47Tag();
  const needle = query.trim().toLocaleLowerCase(tag);
  // Every text includes "", so a blank query would otherwise match all items.
  if (needle === "") return [];
  return items.filter((item) => searchableText(item, tag).includes(needle)).map(({ id }) => id);
}

interface Searchable {
  readonly tag: string;
  readonly text: string;
}

/** The whole conversation is searched at every key press and every push. */
const knownTexts = new WeakMap<ThreadItem, Searchable>();

function searchableText(item: ThreadItem, tag: string): string {
  const known = knownTexts.get(item);
  // Text lowercased under another language is not reused.
  if (known?.tag === tag) return known.text;
  const text = textOf(item).toLocaleLowerCase(tag);
  knownTexts.set(item, { tag, text });
  return text;
}

function textOf(item: ThreadItem): string {
  switch (item.kind) {
    case "tool": {
      const { toolName, input, output = "", error = "" } = item;
      // Structured input is searched as JSON, so field names match too.
      const inputText = typeof input === "string" ? input : JSON.stringify(input ?? "");
      return `${toolName} ${inputText} ${output} ${error}`;
    }
    case "hook":
      return `${item.command} ${item.output ?? ""}`;
    default:
      return item.text;
  }
}
