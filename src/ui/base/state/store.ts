import { useCallback, useSyncExternalStore } from "react";
import { Emitter } from "../../../shared/emitter.ts";

/**
 * State that lives outside React, so that a push of the main process renders only what shows the
 * part that changed. Later operations read what is true then, never what a render captured.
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
 * A part of a store's state; the component renders again only when that part is another value. Select
 * what is in the state, never a record or list made anew.
 */
export function useStore<State extends object, Part>(
  store: ReadonlyStore<State>,
  select: (state: State) => Part,
): Part {
  const read = useCallback(() => select(store.get()), [store, select]);
  return useSyncExternalStore(store.subscribe, read);
}
