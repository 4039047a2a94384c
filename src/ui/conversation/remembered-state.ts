import { createContext, useContext, useState } from "react";

/**
 * What was expanded in a conversation. Items that are scrolled away are unmounted, and come back as they
 * were.
 */
export const RememberedStates = createContext<Map<string, unknown> | undefined>(undefined);

/** Like `useState`, but a component with the same key finds the value again. */
export function useRememberedState<Value>(key: string, initial: Value) {
  const states = useContext(RememberedStates);
  const [value, setValue] = useState(() => (states?.has(key) ? (states.get(key) as Value) : initial));
  const change = (next: Value) => {
    states?.set(key, next);
    setValue(next);
  };
  return [value, change] as const;
}
