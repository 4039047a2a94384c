export interface Lazy<Value> {
  /** Loads the value at the first call. */
  get(): Promise<Value>;
  /** Undefined while nobody has asked for the value. */
  peek(): Promise<Value> | undefined;
}

/** For a service whose code is loaded at its first use. */
export function lazy<Value>(load: () => Promise<Value>): Lazy<Value> {
  let loading: Promise<Value> | undefined;
  return { get: () => (loading ??= load()), peek: () => loading };
}
