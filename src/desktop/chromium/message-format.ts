/**
 * JSON has neither `undefined` nor bytes. Both ends of the bridge replace them with markers before
 * serialising, and restore them after parsing. A value without them, such as a task of several megabytes, is
 * returned unchanged, and the reader need not traverse it.
 *
 * These functions are also serialised into pages, so they must be self-contained.
 */
export function markValue(value: unknown, bytesToText: (bytes: Uint8Array) => string): unknown {
  const mark = (value: unknown): unknown => {
    if (value === undefined) return { $: "undefined" };
    if (typeof value === "number" && !Number.isFinite(value)) return { $: "number", text: String(value) };
    if (typeof value !== "object" || value === null) return value;
    if (value instanceof ArrayBuffer) return { $: "bytes", text: bytesToText(new Uint8Array(value)) };
    if (ArrayBuffer.isView(value)) {
      const bytes = new Uint8Array(value.buffer, value.byteOffset, value.byteLength);
      return { $: "bytes", text: bytesToText(bytes) };
    }
    if ("toJSON" in value) return value;
    let copy: Record<string, unknown> | unknown[] | undefined;
    for (const key of Object.keys(value)) {
      const item = (value as Record<string, unknown>)[key];
      const marked = mark(item);
      if (marked === item) continue;
      copy ??= Array.isArray(value) ? [...value] : { ...value };
      (copy as Record<string, unknown>)[key] = marked;
    }
    return Object.hasOwn(value, "$") ? { $: "record", value: copy ?? value } : (copy ?? value);
  };
  return mark(value);
}

export function unmarkValue(value: unknown, textToBytes: (text: string) => Uint8Array): unknown {
  const unmark = (value: unknown): unknown => {
    if (typeof value !== "object" || value === null) return value;
    const { $: kind, text, value: record } = value as { $?: string; text?: string; value?: object };
    if (kind === "undefined") return undefined;
    if (kind === "number") return Number(text);
    if (kind === "bytes") return textToBytes(String(text));
    const plain = kind === "record" && record ? record : value;
    for (const [key, item] of Object.entries(plain)) {
      const unmarked = unmark(item);
      if (unmarked !== item) (plain as Record<string, unknown>)[key] = unmarked;
    }
    return plain;
  };
  return unmark(value);
}
