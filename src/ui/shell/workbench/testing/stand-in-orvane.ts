/*
 * Builds a proxy that turns each property read into a recording function, except for onUpdate,
 * which subscribes to messages that the test sends with push.
 */
import type { Orvane } from "../../../../bridge/orvane.ts";
import type { UpdateMessage } from "../../../../bridge/updates.ts";
import { Emitter } from "../../../../shared/emitter.ts";

type Answers = { readonly [Name in keyof Orvane]?: Orvane[Name] };

/** A bridge for tests, without a main process: returns the given results, and records the calls. */
export function standInOrvane(answers: Answers) {
  const calls: (readonly [name: string, ...args: unknown[]])[] = [];
  const events = new Emitter<[message: UpdateMessage]>();
  const orvane = new Proxy(answers, {
    // Only given answers count as present, although reading any other name still yields a
    // function.
    has: (known, name) => name in known,
    get: (known, name: string) => {
      if (name === "onUpdate") {
        return (listener: (message: UpdateMessage) => void) => {
          return events.subscribe(listener);
        };
      }
      return (...args: unknown[]) => {
        calls.push([name, ...args]);
        const answer = known[name as keyof Orvane] as ((...args: unknown[]) => unknown) | undefined;
        // A call without a given answer succeeds with a bare ok, so tests must supply any further
        // fields they need.
        return answer ? answer(...args) : Promise.resolve({ ok: true });
      };
    },
  }) as unknown as Orvane;
  return {
    orvane,
    calls,
    push(message: UpdateMessage) {
      events.emit(message);
    },
  };
}
