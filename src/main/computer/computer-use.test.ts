import { PNG } from "pngjs";
import { afterEach, expect, test, vi } from "vitest";
import type { AgentTool } from "../../agent/tool.ts";
import type { UpdateMessage } from "../../bridge/updates.ts";
import { StandInDesktop } from "../../desktop/testing/stand-in.ts";
import { defaultPreferences } from "../../shared/settings/preferences.ts";
import type { Platform } from "../../shared/system/platform.ts";
import { ComputerUse } from "./computer-use.ts";
import { noWindowsInput } from "./testing/open-services.ts";

afterEach(() => void vi.useRealTimers());

/**
 * By default this is Linux without a helper, with computer control allowed.
 */
function open({ platform = "linux" as Platform, hasHelper = false, computerControl = true } = {}) {
  const desktop = new StandInDesktop();
  const pushes: UpdateMessage[] = [];
  const helperCalls: string[] = [];
  const computerUse = new ComputerUse({
    platform,
    desktop,
    env: {},
    screensDir: async () => "",
    prefs: () => ({ ...defaultPreferences, computerControl }),
    broadcast: (message) => pushes.push(message),
    showApp() {},
    windowsInput: noWindowsInput,
    helper: { isAvailable: async () => hasHelper, call: async (method) => helperCalls.push(method) },
    helperTools: async () => ["computer_state", "computer_act"].map((name) => ({ name }) as AgentTool),
  });
  // One string for each computer-use broadcast, with the thread ids joined by commas. An empty
  // string therefore means that the last thread is gone; step broadcasts are left out.
  const lists = () => pushes.flatMap((push) => (push.type === "computer-use" ? [push.threads.join()] : []));
  return { computerUse, desktop, lists, helperCalls };
}

const helperHeading =
  "Working through Tavrino Computer Helper (use this instead of screenshots and pixel clicks)";

test.each([
  [{}, "computer_screenshot computer_action open_on_computer", ["Linux"]],
  [{ computerControl: false }, "computer_screenshot open_on_computer", undefined],
  [
    { hasHelper: true },
    "computer_state computer_act computer_screenshot open_on_computer",
    ["Linux", helperHeading],
  ],
  [
    { hasHelper: true, computerControl: false },
    "computer_state computer_screenshot open_on_computer",
    undefined,
  ],
  [{ platform: "darwin" }, "computer_screenshot computer_action open_on_computer run_applescript", ["macOS"]],
  [
    { platform: "win32", hasHelper: true },
    "computer_state computer_act computer_screenshot open_on_computer",
    [helperHeading, "Windows, the way an expert works"],
  ],
] as const)("tools and prompt for %j", async (options, tools, headings) => {
  // Both calls start together, so the prompt cannot rely on toolsFor having found the helper
  // already.
  const { computerUse } = open(options);
  // The engine composes a session's first prompt while it collects the tools.
  const [[prompt], offered] = await Promise.all([
    computerUse.introduction(),
    computerUse.toolsFor({ summary: {} }),
  ]);
  expect(offered.map(({ name }) => name).join(" ")).toBe(tools);
  // The first three blocks of the prompt are skipped and the rest reduced to their first lines.
  // With control off there is no prompt, hence undefined.
  expect(
    prompt
      ?.split("\n\n")
      .slice(3)
      .map((part) => part.split("\n")[0]),
  ).toEqual(headings);
  // A remote thread gets no tools, whatever the platform, helper or preference.
  expect(await computerUse.toolsFor({ summary: { remote: {} } })).toEqual([]);
});

test("a thread uses the computer during a call however long, and for 30 s after the last one", async () => {
  const { computerUse, desktop, lists, helperCalls } = open({ hasHelper: true });
  // Loads the services and records that the helper is available; without this the final
  // restore_front would not be sent. It runs before the timers are faked.
  await computerUse.toolsFor({ summary: {} });
  vi.useFakeTimers();
  const thread = { id: "a" };
  const begin = (toolCallId: string, toolName: string) =>
    computerUse.stepBegan(thread, { toolCallId, toolName, input: {} });
  // Not a computer tool, so it must not mark the thread as active.
  begin("0", "read_files");
  expect(lists()).toEqual([]);
  begin("1", "computer_state");
  computerUse.stepEnded(thread, "1", false);
  // Begins within the 30 s after the first call, so the thread stays listed without a second
  // broadcast.
  begin("2", "computer_script");
  desktop.ownWindows.show();
  desktop.ownWindows.putAway();
  vi.advanceTimersByTime(600_000);
  computerUse.stepEnded(thread, "2", false);
  // One millisecond short of the 30 s: nothing has been announced, brought back or restored yet.
  vi.advanceTimersByTime(29_999);
  expect([lists(), desktop.ownWindows.areShowing, helperCalls]).toEqual([["a"], false, []]);
  vi.advanceTimersByTime(1);
  expect([lists(), desktop.ownWindows.areShowing, helperCalls]).toEqual([["a", ""], true, ["restore_front"]]);
});

test("the tray's Stop stops every thread that uses the computer, and the tray goes", async () => {
  const { computerUse, desktop, lists } = open();
  computerUse.onStopRequest(async (id) => computerUse.runEnded({ id }));
  for (const id of ["a", "b"])
    computerUse.stepBegan({ id }, { toolCallId: "1", toolName: "computer_screenshot", input: {} });
  // The tray is shown without being awaited, so its arrival has to be polled for.
  await expect.poll(() => desktop.trays.size).toBe(1);
  const [tray] = desktop.trays;
  const { width, data } = PNG.sync.read(Buffer.from(tray?.options.icon ?? []));
  // Four bytes per pixel, in the order red, green, blue, alpha.
  const pixel = (x: number, y: number) =>
    [...data.subarray(4 * (y * width + x), 4 * (y * width + x + 1))].join();
  // The corner is fully transparent, while the other two points are opaque blue and opaque white.
  expect([pixel(0, 0), pixel(32, 17), pixel(32, 7)]).toEqual([
    "47,109,246,0",
    "47,109,246,255",
    "255,255,255,255",
  ]);

  desktop.chooseFromMenu("Stop", tray?.menu);
  // The end of a call that was under way comes later.
  computerUse.stepEnded({ id: "a" }, "1", true);
  // The threads leave one after the other, and the late stepEnded adds no broadcast. With no
  // thread left, stopAll returns false.
  expect([lists(), desktop.trays.size, await computerUse.stopAll()]).toEqual([
    ["a", "a,b", "b", ""],
    0,
    false,
  ]);
});
