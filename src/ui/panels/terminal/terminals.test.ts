/*
 * Exercises `Terminals` without a real shell or screen: `open` builds it on a fake bridge, a plain
 * state store and emulators that only collect text. The tests play both sides, typing through the
 * events handed to an emulator and pushing messages through `receive`, then check the sessions,
 * the writes to the bridge and the screen text. They cover which terminal an action runs in, when
 * a terminal opens by itself, output that arrives before its session exists, and a shell that
 * fails to start.
 */
import { expect, test } from "vitest";
import type { Orvane } from "../../../bridge/orvane.ts";
import { createStore } from "../../base/state/store.ts";
import type { HostState } from "../panel.ts";
import type { EmulatorEvents } from "./emulator.ts";
import { Terminals } from "./terminals.ts";

const action = { id: "test", name: "Test", command: "npm test" };

function open(answers: Partial<Orvane> = {}) {
  const written: string[] = [];
  const screens: { readonly events: EmulatorEvents; text: string }[] = [];
  let count = 0;
  // Shells get the ids t1, t2 and so on in order of creation. `answers` is spread last, so a test
  // can replace any of the calls. The cast hides that `termHold` and `termResize` are absent: a
  // test that fires `onBacklog` or `onResize` must supply them.
  const orvane = {
    termCreate: async () => ({ ok: true, id: `t${++count}` }),
    termBusy: async () => false,
    termKill: async () => true,
    termWrite: (id: string, data: string) => void written.push(`${id} ${data}`),
    ...answers,
  } as Orvane;
  const state = createStore({ folder: "/p" } as HostState);
  const terminals = new Terminals({ orvane, state }, async () => (events) => {
    const screen = { events, text: "" };
    screens.push(screen);
    return {
      write(data) {
        screen.text += data;
      },
      attach() {},
      focus() {},
      dispose() {},
    };
  });
  terminals.start();
  const ids = () => terminals.store.get().sessions.map(({ id }) => id);
  return { terminals, state, written, screens, ids };
}

// Each case starts with t1 open, so t1 means it was reused and t2 that a new shell was made. The
// Up arrow, `\x1b[A`, counts as typing because it can recall a command. The cursor and colour
// replies in the last case match `isTerminalReport` and leave the prompt free.
test.each([
  { typed: [], isBusy: false, runsIn: "t1" },
  { typed: [], isBusy: true, runsIn: "t2" },
  { typed: ["rm -rf "], isBusy: false, runsIn: "t2" },
  { typed: ["\x1b[A"], isBusy: false, runsIn: "t2" },
  { typed: ["ls", "\r"], isBusy: false, runsIn: "t1" },
  { typed: ["ls", "\x03"], isBusy: false, runsIn: "t1" },
  { typed: ["\x1b[12;1R", "\x1b]11;rgb:0/0/0\x1b\\"], isBusy: false, runsIn: "t1" },
])("after $typed, busy: $isBusy, an action runs in $runsIn", async ({ typed, isBusy, runsIn }) => {
  const { terminals, written, screens } = open({ termBusy: async () => isBusy });
  await terminals.open();
  for (const data of typed) screens[0]?.events.onInput(data);
  await terminals.runAction(action);
  expect(written.at(-1)).toBe(`${runsIn} npm test\r`);
});

test("an action that shows the panel for the first time opens no second terminal", async () => {
  const { terminals, state, ids } = open();
  await terminals.runAction(action);
  // No session has /q as its folder, so the second action creates t2 although t1 is free. The
  // folder change and the toggles add nothing, because `runAction` has already marked the first
  // terminal as opened.
  state.set({ folder: "/q" });
  terminals.toggle();
  terminals.toggle();
  await terminals.runAction(action);
  expect(terminals.store.get().sessions.map(({ title }) => title)).toEqual(["Test", "Test"]);
  await terminals.open();
  terminals.activate("t1");
  terminals.close("t1");
  // Closing the active t1 activates the last remaining session, t3, and not its neighbour t2.
  expect([ids(), terminals.store.get().activeId]).toEqual([["t2", "t3"], "t3"]);
});

test("output that overtakes the answer is shown in order, and other windows' output is not", async () => {
  const { terminals, screens } = open({
    async termCreate() {
      // No session t1 exists yet, so these pushes are queued and replayed once the creation ends.
      // The one for "other" still matches no session then and is dropped.
      terminals.receive({ type: "term-data", id: "t1", data: "one " });
      terminals.receive({ type: "term-data", id: "other", data: "secret " });
      terminals.receive({ type: "term-exit", id: "t1", code: 0 });
      return { ok: true, id: "t1" };
    },
  });
  await terminals.open();
  terminals.receive({ type: "term-data", id: "t1", data: "two" });
  expect([screens[0]?.text, terminals.store.get().sessions[0]?.hasExited]).toEqual(["one two", true]);
});

test("an action whose shell can't start says why and types nothing", async () => {
  const { terminals, written } = open({ termCreate: async () => ({ ok: false, error: "No shell." }) });
  await terminals.runAction(action);
  // `create` turns the failure into the store's `error` and returns no id, so `runAction` stops
  // before writing the command.
  expect([terminals.store.get().error, written]).toEqual(["No shell.", []]);
});
