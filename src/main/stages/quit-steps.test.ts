import { setImmediate } from "node:timers/promises";
import { expect, test } from "vitest";
import { disposeStages, QuitSteps } from "./quit-steps.ts";

test("the settings are saved after the tasks have ended, even when another step fails", async () => {
  const events: unknown[] = [];
  const [first, second] = [new QuitSteps(), new QuitSteps()];
  first.add("files", () => events.push("saved"));
  second.add("tasks", () => setImmediate().then(() => events.push("tasks ended")));
  second.add("inputs", () => {
    throw new Error("stuck");
  });
  await disposeStages([first, second], (error) => events.push(error));
  expect(events).toEqual([new Error("stuck"), "tasks ended", "saved"]);
});
