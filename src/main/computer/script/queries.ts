/** What a script sees of an element. */
export interface ScriptElement {
  readonly id: number;
  readonly role: string;
  readonly label?: string;
  readonly value?: unknown;
  readonly actions?: readonly string[];
  readonly enabled?: boolean;
  readonly focused?: boolean;
}

export type Queries = ReturnType<typeof createQueries>;

/** Finding elements. The function's text runs in a script's worker, so it uses nothing from outside itself. */
export function createQueries() {
  type Fields = Readonly<Record<string, unknown>>;
  const isPattern = (query: unknown) => typeof query === "string" || query instanceof RegExp;
  // A bare text or pattern is short for the text field: "Save" becomes {text: "Save"}. A missing
  // query becomes {}, which sets no condition and so matches every element.
  const fieldsOf = (query: unknown) => (isPattern(query) ? { text: query } : (query ?? {})) as Fields;
  // In Turkish, "I" and "ı", and "İ" and "i" are pairs.
  const fold = (text: unknown) =>
    String(text)
      .toLowerCase()
      .replace(/\u0307/g, "")
      .replace(/ı/g, "i");
  const isSame = (one: unknown, other: unknown) => fold(one) === fold(other);
  // Accepts role names with the ax prefix, so "AXButton" and "Button" both give "button". An empty
  // role counts as none.
  const roleOf = ({ role }: Fields) => (role ? String(role).toLowerCase().replace(/^ax/, "") : undefined);

  function passes(pattern: unknown, value: unknown): boolean {
    if (pattern == null) return true;
    // An element without the field fails any condition on it, even an empty text.
    if (value == null) return false;
    // Unlike `test`, `search` doesn't go on from where a pattern with the flag "g" last matched.
    if (pattern instanceof RegExp) return String(value).search(pattern) >= 0;
    // Part of the value is enough, in any case: "save" finds "Save as…". Regular expressions
    // aren't folded and need their own i flag.
    return fold(value).includes(fold(pattern));
  }

  function find(elements: readonly ScriptElement[], query: unknown): ScriptElement[] {
    const fields = fieldsOf(query);
    const role = roleOf(fields);
    const { label, value, text, action, enabled, focused } = fields;
    // Every condition given must hold, and text may match either the label or the value. The
    // enabled and focused fields are compared strictly, so {enabled: false} skips an element that
    // doesn't report enabled at all.
    return elements.filter(
      (element) =>
        (role === undefined || isSame(role, element.role)) &&
        passes(label, element.label) &&
        passes(value, element.value) &&
        (passes(text, element.label) || passes(text, element.value)) &&
        (action == null || (element.actions ?? []).some((each) => isSame(each, action))) &&
        (enabled == null || enabled === element.enabled) &&
        (focused == null || focused === element.focused),
    );
  }

  const titleOf = (elements: readonly ScriptElement[]) =>
    String(elements.find(({ role }) => role === "Window")?.label ?? "");

  /** Tells the model what it could have asked for. */
  function whatIsThere(elements: readonly ScriptElement[], query: unknown): string {
    const title = titleOf(elements);
    const role = roleOf(fieldsOf(query));
    const usualRoles = ["Heading", "Button", "Link", "Tab", "MenuItem"];
    // With a role in the query only that role is listed, which shows near misses in the label;
    // otherwise the usual roles stand in.
    const names = elements
      .filter((element) => (role ? isSame(role, element.role) : usualRoles.includes(element.role)))
      .map(({ label, value }) => String(label || value || "").slice(0, 50))
      .filter(Boolean);
    // Duplicates go before the cut, so twenty "Delete" buttons take one of the twelve places.
    const listed = [...new Set(names)].slice(0, 12).map((name) => JSON.stringify(name));
    return (
      (title && ` Window: "${title.slice(0, 80)}".`) +
      (listed.length > 0 ? ` ${role ?? "Headings, buttons and links"} here: ${listed.join(", ")}.` : "")
    );
  }

  // JSON would turn a regular expression into {}, so it is written as text: {label: /Save/i}
  // becomes {"label":"/Save/i"}.
  const describe = (query: unknown): string =>
    isPattern(query)
      ? String(query)
      : JSON.stringify(query ?? {}, (_key, value) => (value instanceof RegExp ? String(value) : value));

  return { find, titleOf, whatIsThere, describe };
}
