/**
 * What makes one value another. Whoever keeps the former one needs no more: of a task of several megabytes only
 * the new words travel to a page, or to the disk.
 */
export type ValueChange =
  /** JSON leaves an undefined value out, and with it the field. */
  | { readonly set?: unknown }
  /** To the end of a text. */
  | { readonly append: string }
  /** To a list, whose entries from `at` on are replaced. */
  | { readonly at: number; readonly remove: number; readonly insert: readonly unknown[] }
  /** To a record or a list, by field or place. */
  | { readonly fields: Readonly<Record<string, ValueChange>>; readonly without?: readonly string[] };

/**
 * Nothing when the values are the same. Parts that are the same object count as unchanged and are not looked
 * at: who changes a value makes a new one.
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

/** Also runs in pages, as text: it may use nothing from outside. What has not changed stays the same object. */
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
