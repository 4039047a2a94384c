/*
 * Tests the optimistic saving of preferences against a fake main process whose replies are held
 * back until a test releases them. Each save adds an entry to a queue, and the tests answer or
 * fail those entries in order to create overlapping changes. Fake timers make it possible to check
 * exactly how long a status stays.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { defaultPreferences } from "../../shared/settings/preferences.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { createPreferenceEdits, type PreferenceEdits, type PreferencePatch } from "./preference-edits.ts";

/** The settings as the main process stores them. It replies when the test lets it. */
let stored: PublicSettings;
/**
 * One entry per setPreferences call, in the order of the calls.
 */
let held: {
  readonly patch: PreferencePatch;
  answer(refused?: PreferencePatch): Promise<void>;
  fail(): Promise<void>;
}[];
let edits: PreferenceEdits;

beforeEach(() => {
  vi.useFakeTimers();
  stored = { ...defaultPreferences } as PublicSettings;
  held = [];
  edits = createPreferenceEdits(stored, {
    setPreferences: (patch) =>
      new Promise((resolve, reject) => {
        // Advancing by zero milliseconds lets the pending promise callbacks run, so the code after
        // the await in save has finished before a test looks at the store.
        const settle = async (act: () => void) => {
          act();
          await vi.advanceTimersByTimeAsync(0);
        };
        held.push({
          patch,
          answer: (refused) =>
            settle(() => {
              // The refused values are spread last and so override the patch, as when a change to
              // "dark" is answered with "light".
              stored = { ...stored, ...patch, ...refused };
              resolve(stored);
            }),
          fail: () => settle(() => reject(new Error("gone"))),
        });
      }),
    onSaved: () => {},
  });
});
afterEach(() => vi.useRealTimers());

const shown = () => edits.store.get().settings;
const status = (key: string) => edits.store.get().statuses[key];
/**
 * These are functions because the queue is refilled for each test; reading it at load time would
 * find nothing. Asking for a save that was never sent fails the test.
 */
const [first, second] = [0, 1].map((index) => () => held[index] ?? expect.unreachable());

test("a second quick click builds on the first", async () => {
  for (const skill of ["one", "two"]) {
    void edits.save("disabledSkills", ({ disabledSkills }) => ({
      disabledSkills: [...disabledSkills, skill],
    }));
  }
  // The second patch holds both skills although nothing was answered yet, since the change
  // function receives the optimistic settings.
  expect(held.map(({ patch }) => patch.disabledSkills)).toEqual([["one"], ["one", "two"]]);
  await first?.().answer();
  expect(shown().disabledSkills).toEqual(["one", "two"]);
  // The second save of the same row is still pending, so the first answer must not settle the
  // status.
  expect(status("disabledSkills")).toBe("saving");
  await second?.().answer();
  expect(status("disabledSkills")).toBe("saved");
});

test("an answer from before leaves later changes of other rows alone", async () => {
  void edits.save("theme", { theme: "dark" });
  void edits.save("accent", { accent: "blue" });
  // The answer carries accent "green", but the pending "blue" is laid over it again.
  await first?.().answer({ accent: "green" });
  expect(shown()).toMatchObject({ theme: "dark", accent: "blue" });
});

test("a reset is not called failed because a row was changed again meanwhile", async () => {
  void edits.save("all", { theme: "light", accent: "green" });
  void edits.save("theme", { theme: "dark" });
  // The later save took theme out of the reset's patch, so only accent is compared with the
  // answer.
  await first?.().answer({ theme: "dark" });
  expect(status("all")).toBe("saved");
});

test("what is refused, or not answered, shows what holds and says so for a while", async () => {
  void edits.save("theme", { theme: "dark" });
  await first?.().answer({ theme: "light" });
  expect([shown().theme, status("theme")]).toEqual(["light", "error"]);
  vi.advanceTimersByTime(3999);
  expect(status("theme")).toBe("error");
  // The new save must cancel the timer of the old error. Otherwise the next millisecond, the
  // 4000th, would wipe "saving".
  void edits.save("theme", { theme: "dark" });
  vi.advanceTimersByTime(1);
  expect(status("theme")).toBe("saving");
  // A failed request brings no settings, so the value from the last answer, "light", shows again.
  await second?.().fail();
  expect([shown().theme, status("theme")]).toEqual(["light", "error"]);
  vi.advanceTimersByTime(4000);
  expect(status("theme")).toBeUndefined();
});

test("what is typed stays until its own preference changes", () => {
  edits.setDraft("uiZoom", { text: "1x", error: "" });
  edits.take({ ...stored, theme: "dark" });
  expect(edits.store.get().drafts.uiZoom?.text).toBe("1x");
  edits.take({ ...stored, uiZoom: 90 });
  expect(edits.store.get().drafts.uiZoom).toBeUndefined();
});
