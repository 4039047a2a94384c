/**
 * A difference between two values, so that for a task of several megabytes only the new words are sent to a
 * page or written to disk.
 */
export type ValueChange =
  /** JSON leaves an undefined value out, and with it the field. */
  | { readonly set?: unknown }
  /** Appended to a string. */
  | { readonly append: string }
  /** For an array: replaces its entries from `at` on. */
  | { readonly at: number; readonly remove: number; readonly insert: readonly unknown[] }
  /** For a record or an array, by key or index. */
  | { readonly fields: Readonly<Record<string, ValueChange>>; readonly without?: readonly string[] };

/**
 * Returns undefined if the values are equal. Identical objects count as unchanged without being compared,
 * since values are never changed in place.
 */
export function findChange(from: unknown, to: unknown): ValueChange | undefined {
  if (Object.is(from, to)) return undefined;
  if (typeof from === "string" && typeof to === "string" && from !== "" && to.startsWith(from)) {
    return { append: to.slice(from.length) };
  }
  if (Array.isArray(from) && Array.isArray(to)) return findListChange(from, to);
  if (!isPlainRecord(from) || !isPlainRecord(to)) return { set: to };
  const without = Object.keys(from).filter((name) => !Object.hasOwn(to, name));
  const names = Object.keys(to);
  const fields = changesOf(names, (name) =>
    Object.hasOwn(from, name) ? findChange(from[name], to[name]) : { set: to[name] },
  );
  return without.length > 0 ? { fields, without } : { fields };
}

function findListChange(from: readonly unknown[], to: readonly unknown[]): ValueChange {
  const shorter = Math.min(from.length, to.length);
  let at = 0;
  while (at < shorter && Object.is(from[at], to[at])) at++;
  let atEnd = 0;
  while (atEnd < shorter - at && Object.is(from.at(-1 - atEnd), to.at(-1 - atEnd))) atEnd++;
  const remove = from.length - at - atEnd;
  const insert = to.slice(at, to.length - atEnd);
  if (remove !== insert.length) return { at, remove, insert };
  const places = insert.map((_, index) => String(at + index));
  return { fields: changesOf(places, (place) => findChange(from[Number(place)], to[Number(place)])) };
}

const changesOf = (names: readonly string[], find: (name: string) => ValueChange | undefined) =>
  Object.fromEntries(
    names.flatMap((name) => {
      const change = find(name);
      return change ? [[name, change]] : [];
    }),
  );

/** A field named "__proto__" could not be changed on its own. */
function isPlainRecord(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null || Object.hasOwn(value, "__proto__")) return false;
  const prototype: unknown = Object.getPrototypeOf(value);
  return (prototype === Object.prototype || prototype === null) && !("toJSON" in value);
}

/**
 * Also runs in pages, as source text, so it must not refer to anything outside itself. Unchanged parts stay
 * the same objects.
 */
export function applyChange(value: unknown, change: ValueChange): unknown {
  if ("append" in change) return `${value}${change.append}`;
  if ("at" in change) {
    const list = value as readonly unknown[];
    return list.slice(0, change.at).concat(change.insert, list.slice(change.at + change.remove));
  }
  if (!("fields" in change)) return change.set;
  const copy = (Array.isArray(value) ? [...value] : { ...(value as object) }) as Record<string, unknown>;
  for (const name of change.without ?? []) delete copy[name];
  for (const [name, inner] of Object.entries(change.fields)) copy[name] = applyChange(copy[name], inner);
  return copy;
}
