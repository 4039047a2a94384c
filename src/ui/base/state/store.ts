import { useCallback, useSyncExternalStore } from "react";
import { Emitter } from "../../../shared/emitter.ts";

/**
 * State that lives outside React, so that a push from the main process renders only the components that show
 * the changed part. Operations read the current state, never one captured by a render.
 */
export interface Store<State extends object> extends ReadonlyStore<State> {
  /** Merges a change. A function gets the state as it is at that moment. */
  set(change: Partial<State> | ((state: State) => Partial<State>)): void;
}

export interface ReadonlyStore<State extends object> {
  get(): State;
  subscribe(listener: () => void): () => void;
}

export function createStore<State extends object>(initial: State): Store<State> {
  let state = initial;
  const changes = new Emitter();
  return {
    get: () => state,
    set(change) {
      const changed = typeof change === "function" ? change(state) : change;
      const isSame = Object.entries(changed).every(([key, value]) =>
        Object.is(state[key as keyof State], value),
      );
      if (isSame) return;
      state = { ...state, ...changed };
      changes.emit();
    },
    subscribe: changes.subscribe,
  };
}

/**
 * Selects a part of a store's state; the component renders again only when that value changes. Select what is
 * in the state, never a new object or array.
 */
export function useStore<State extends object, Part>(
  store: ReadonlyStore<State>,
  select: (state: State) => Part,
): Part {
  const read = useCallback(() => select(store.get()), [store, select]);
  return useSyncExternalStore(store.subscribe, read);
}
