import { isRecord } from "../../../shared/is-record.ts";
import type { ThreadItem } from "../../../shared/threads/thread-items.ts";

type Fields = Readonly<Record<string, string | number | boolean>>;

/** The fields that each kind must have, with the value that replaces a missing or mistyped one. */
const requiredFields: { readonly [Kind in ThreadItem["kind"]]: Fields } = {
  user: { text: "" },
  assistant: { text: "" },
  reasoning: { text: "" },
  tool: { toolName: "", status: "error" },
  notice: { text: "", tone: "info" },
  hook: { event: "task_done", command: "", ok: false, durationMs: 0 },
};

/** Optional fields that are dropped when they have another shape. */
const optionalFields: Readonly<Record<string, (value: unknown) => boolean>> = {
  output: (value) => typeof value === "string",
  error: (value) => typeof value === "string",
  files: Array.isArray,
  attachments: Array.isArray,
  appliedRules: Array.isArray,
  run: (value) => isRecord(value) && Array.isArray(value.files),
};

/** The items of a thread file. A damaged item is repaired, so that the rest of the conversation can be read. */
export function readThreadItems(stored: unknown): readonly ThreadItem[] {
  return (Array.isArray(stored) ? stored.filter(isRecord) : []).map((item, index) => {
    // Thousands of sound items pass here at once, so only a damaged one is copied.
    let repaired = typeof item.id === "string" ? item : { ...item, id: `item-${index}` };
    // A kind from a newer version stays as it is.
    const required: Fields = requiredFields[item.kind as ThreadItem["kind"]] ?? {};
    for (const name in required) {
      if (typeof item[name] !== typeof required[name]) repaired = { ...repaired, [name]: required[name] };
    }
    for (const name in optionalFields) {
      if (!(name in item) || optionalFields[name]?.(item[name])) continue;
      const { [name]: _, ...rest } = repaired;
      repaired = rest;
    }
    return repaired as unknown as ThreadItem;
  });
}
