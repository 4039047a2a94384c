import { useCallback, useEffect, useRef, useState } from "react";

export interface Query<Value> {
  /** Undefined until the first result arrives. */
  readonly value: Value | undefined;
  readonly isLoading: boolean;
  /** Keeps the previous value on screen until the new one arrives. */
  reload(): Promise<void>;
}

/**
 * Loads on mount and again whenever `load` changes, so `load` must be stable. A result that a later call has
 * overtaken is dropped; a result of `undefined` keeps the previous value.
 */
export function useQuery<Value>(load: () => Promise<Value | undefined>): Query<Value> {
  const [value, setValue] = useState<Value>();
  const [isLoading, setIsLoading] = useState(true);
  const latest = useRef(0);
  const reload = useCallback(async () => {
    const call = ++latest.current;
    setIsLoading(true);
    try {
      const loaded = await load();
      if (call === latest.current && loaded !== undefined) setValue(loaded);
    } finally {
      if (call === latest.current) setIsLoading(false);
    }
  }, [load]);
  useEffect(() => void reload(), [reload]);
  return { value, isLoading, reload };
}
