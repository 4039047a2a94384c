/*
 * Follows one hook through saving, editing, switching and removal with a real test store. The
 * confirmation records its questions and returns the current answer, so the growing count of
 * questions shows which changes need consent again.
 */
import { expect, test } from "vitest";
import type { HookInput } from "../../shared/settings/hooks.ts";
import { openTestStore } from "../core/store/testing/open-test-store.ts";
import { hookHandlers } from "./hooks.ts";
import type { Question } from "./support/confirm.ts";

const hook: HookInput = {
  projectPath: "*",
  event: "task_done",
  command: "npm test",
  timeoutSec: 10,
  enabled: true,
};

test("a command is kept once the person has allowed it, and asked about again when it does something else", async () => {
  const settings = await openTestStore();
  await settings.addProject("/p");
  const questions: Question[] = [];
  // Read at each question, so assigning it changes how the next one is answered.
  let answer: "yes" | "no" | "no-window" = "no";
  const confirm = async (question: Question) => {
    questions.push(question);
    return answer;
  };
  const { hooksSave, hooksToggle, hooksRemove } = hookHandlers({ settings, confirm });
  await expect(hooksSave(hook)).rejects.toThrow("Hook command was not approved.");
  answer = "no-window";
  await expect(hooksSave(hook)).rejects.toThrow("Could not open the approval dialog.");
  // Neither refusal may leave a hook behind.
  expect(settings.hooks()).toEqual([]);

  answer = "yes";
  const [saved] = (await hooksSave(hook)).settings.hooks;
  expect(questions.at(-1)).toMatchObject({
    detail: "Event: When task finishes\nScope: All projects\nCommand:\n\nnpm test",
    button: "Allow command and save",
  });
  await hooksSave({ ...saved, timeoutSec: 20, enabled: false });
  // Three questions so far: "no", "no-window" and "yes". Another timeout or switching off doesn't
  // change what the command does, so none was added.
  expect(questions).toHaveLength(3);
  await hooksSave({ ...saved, projectPath: "/p" });
  await hooksSave({ ...saved, projectPath: "/p", command: "rm -rf build" });
  // A wider or narrower scope and a different command each ask once more, which makes five.
  expect(questions).toHaveLength(5);
  // The s flag lets the dots run across line breaks.
  expect(questions[4]?.detail).toMatch(/^Event.*\nScope: \/p\n.*rm -rf build\n\nWARNING/s);

  await settings.setPreferences({ blockedCommands: ["npm publish"] });
  // A blocked command is refused outright, and 301 seconds is one too many. The unchanged count
  // below proves that neither reached the person.
  await expect(hooksSave({ ...hook, command: "npm publish" })).rejects.toThrow("npm publish");
  await expect(hooksSave({ ...hook, timeoutSec: 301 })).rejects.toThrow("between 1 and 300 seconds");
  expect(questions).toHaveLength(5);

  const id = saved?.id ?? "";
  expect((await hooksToggle({ id, enabled: false })).hooks).toMatchObject([{ id, enabled: false }]);
  expect((await hooksRemove(id)).hooks).toEqual([]);
});
