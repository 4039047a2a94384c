import { expect, test, vi } from "vitest";
import { createStore } from "./store.ts";

test("listeners hear of changes only, and a function changes the latest state", () => {
  const store = createStore({ count: 1, name: "a" });
  const listener = vi.fn();
  const end = store.subscribe(listener);
  store.set({ count: 1 });
  expect(listener).not.toHaveBeenCalled();
  store.set(({ count }) => ({ count: count + 1 }));
  store.set(({ count }) => ({ count: count + 1 }));
  expect(store.get()).toEqual({ count: 3, name: "a" });
  expect(listener).toHaveBeenCalledTimes(2);
  end();
  store.set({ name: "b" });
  expect(listener).toHaveBeenCalledTimes(2);
});
