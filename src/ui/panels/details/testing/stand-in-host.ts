import { vi } from "vitest";
import type { Orvane } from "../../../../bridge/orvane.ts";
import { Emitter } from "../../../../shared/emitter.ts";
import { createStore } from "../../../base/state/store.ts";
import type { HostState } from "../../panel.ts";
import type { ActivityHost } from "../folder-activity.ts";

/** A window that shows "/project", and whose bridge calls wait until the test answers them. */
export function standInHost() {
  const calls: { name: string; args: unknown[]; resolve(answer: unknown): void }[] = [];
  const call =
    (name: string) =>
    (...args: unknown[]) =>
      new Promise((resolve) => calls.push({ name, args, resolve }));
  const state = createStore({ folder: "/project" } as HostState);
  const filesChanged = new Emitter();
  const host: ActivityHost = {
    orvane: new Proxy({}, { get: (_, name: string) => call(name) }) as Orvane,
    state,
    toast: vi.fn(),
    onFilesChanged: filesChanged.subscribe,
    reloadFiles: async () => void filesChanged.emit(),
  };
  return {
    host,
    show: (folder: string, id?: string) =>
      state.set({ folder, thread: id && { summary: { id } } } as HostState),
    waiting: () => calls.map(({ name, args }) => [name, ...args]),
    /** Resolves the oldest pending call of that function, and lets everything that waited for it run. */
    async answer(name: keyof Orvane, value: unknown) {
      const index = calls.findIndex((each) => each.name === name);
      if (index < 0) throw new Error(`Nothing has called ${name}.`);
      calls.splice(index, 1)[0]?.resolve(value);
      await new Promise((resolve) => setTimeout(resolve));
    },
  };
}
