import { expect, test } from "vitest";
import { openServices } from "../testing/open-services.ts";
import { standInPrograms } from "../testing/stand-in-programs.ts";
import type { InputHelperStep } from "./windows-steps.ts";

/**
 * A mouse step reads as hex flags@x,y with the wheel data after a colon if it isn't 0. A key reads
 * as + or - and its code, with "e" for an extended key.
 */
function describeStep(step: InputHelperStep): string {
  if (step.op === "mouse")
    return `${step.flags.toString(16)}@${step.x},${step.y}${step.data ? `:${step.data}` : ""}`;
  if (step.op === "key") return `${step.up ? "-" : "+"}${step.vk}${step.ext ? "e" : ""}`;
  return step.op === "wait" ? `${step.ms}ms` : step.text;
}

// 8001 is the absolute flag 8000 with the move flag 1; 8002 and 8004 press and release the left
// button, 8008 and 8010 the right. Each string is one request, so every chord is sent on its own.
test.each([
  [
    { action: "double_click", x: 1366, y: 0 },
    ["8001@65535,0 50ms 8002@65535,0 8004@65535,0 40ms 8002@65535,0 8004@65535,0 40ms"],
  ],
  [{ action: "right_click", x: 0, y: 384 }, ["8001@0,32789 50ms 8008@0,32789 8010@0,32789 40ms"]],
  [{ action: "scroll" }, ["800@0,0:-120 20ms 800@0,0:-120 20ms"]],
  [{ action: "scroll", direction: "right", amount: 1, x: 0, y: 0 }, ["8001@0,0 1000@0,0:120 20ms"]],
  [
    { action: "key", keys: "Ctrl+cmd+Shift+T, win, F12, delete, [" },
    [
      "+17 +16 30ms +84 -84 30ms -16 -17 50ms",
      "+91e -91e 50ms",
      "+123 -123 50ms",
      "+46e -46e 50ms",
      "+219 -219 50ms",
    ],
  ],
  [{ action: "type", text: "hello" }, ["hello"]],
  [{ action: "type", text: "Hello" }, ["Hello", "+17 30ms +86 -86 30ms -17", "350ms"]],
  [{ action: "type", text: "a".repeat(201) }, ["+17 30ms +86 -86 30ms -17", "350ms"]],
])("the input helper's requests for %j", async (input, expected) => {
  const requests: string[] = [];
  const windowsInput = {
    preStart: () => void requests.push("start"),
    async send(steps: readonly InputHelperStep[]) {
      requests.push(steps.map(describeStep).join(" "));
      // Only "Hello" is reported as not typeable, which forces the change to pasting.
      return requests.at(-1) !== "Hello";
    },
  };
  const { use, act } = await openServices({ platform: "win32", windowsInput });
  await use("computer_screenshot");
  await act(input);
  // "start" comes first because the helper is started ahead of the input.
  expect(requests).toEqual(["start", ...expected]);
});

test("applications are started by cmd.exe, with nothing that it could take for a command", async () => {
  const programs = await standInPrograms();
  const windowsInput = { preStart() {}, send: async () => true };
  const { use, desktop } = await openServices({ platform: "win32", windowsInput, env: programs.env });
  const open = (input: object) => use("open_on_computer", input);
  await expect(open({ app: "note;pad" })).rejects.toThrow('"note;pad" is not a valid application name.');
  await expect(open({ app: "notepad", target: "a & calc" })).rejects.toThrow("cannot be passed");
  await open({ app: "notepad", target: "C:\\a b.txt" });
  // Without an application these targets go to the desktop, so cmd.exe appears just once in the
  // log.
  for (const target of ["MS-Settings:display", "C:\\a.txt"]) await open({ target });
  expect(await programs.takeLog()).toEqual(['cmd.exe /d /c start "" "notepad" "C:\\a b.txt"']);
  expect([desktop.openedAddresses, desktop.openedPaths]).toEqual([["MS-Settings:display"], ["C:\\a.txt"]]);
  // Error output of blanks only counts as empty, so the general message is shown.
  await programs.set({ failures: { "cmd.exe": " " } });
  await expect(open({ app: "nothing" })).rejects.toThrow("Could not open nothing.");
});
