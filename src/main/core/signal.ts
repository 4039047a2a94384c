import type { Unsubscribe } from "../../desktop/desktop.ts";

/** Something that happens again and again, and that others want to hear of. */
export interface Signal<Value> {
  emit(value: Value): void;
  /** Listeners are called in the order in which they came. */
  subscribe(listener: (value: Value) => void): Unsubscribe;
}

export function createSignal<Value = void>(): Signal<Value> {
  const listeners = new Set<(value: Value) => void>();
  return {
    emit(value) {
      for (const listener of [...listeners]) listener(value);
    },
    subscribe(listener) {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };
}
