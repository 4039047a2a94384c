/** Caches every result forever: for few keys and expensive values. */
export function memoize<Key, Value>(make: (key: Key) => Value): (key: Key) => Value {
  const values = new Map<Key, { readonly value: Value }>();
  return (key) => {
    const known = values.get(key);
    if (known) return known.value;
    const value = make(key);
    values.set(key, { value });
    return value;
  };
}

/** The same for unbounded keys, such as texts: only the latest few results are cached. */
export function memoizeLatest<Key, Value>(make: (key: Key) => Value, count = 4): (key: Key) => Value {
  const values = new Map<Key, { readonly value: Value }>();
  return (key) => {
    const known = values.get(key) ?? { value: make(key) };
    values.delete(key);
    values.set(key, known);
    for (const oldest of values.keys()) {
      if (values.size <= count) break;
      values.delete(oldest);
    }
    return known.value;
  };
}
