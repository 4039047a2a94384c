/*
 * These tests let a model change a file in a small git repository and check how the change is
 * undone, taken back, branched from or chosen among several. openProject prepares the repository
 * and returns a reader for its one file, and change builds the model's reply that edits it. The
 * patch names the old line, so the file must hold that line when the reply is used, which ties the
 * steps of a test to their order.
 */
import { execFileSync } from "node:child_process";
import { readFile, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { expect } from "vitest";
import type { Reply } from "../tools/gateway/reply.ts";
import type { Application } from "./support/application.ts";
import { answerBothModels } from "./support/comparison.ts";
import { messageBox, startTask, test } from "./support/connected-test.ts";

/** A repository with one file, chosen for the next task. Returns what is in the file. */
async function openProject(application: Application, folder: string): Promise<() => Promise<string>> {
  const file = join(folder, "a.txt");
  await writeFile(file, "one\n");
  const git = (...args: readonly string[]) => execFileSync("git", args, { cwd: folder });
  git("init", "--quiet");
  git("add", ".");
  // The identity is given on the command line, so the commit does not depend on the git
  // configuration of the machine.
  git("-c", "user.name=Ada", "-c", "user.email=ada@example.com", "commit", "--quiet", "--message=first");
  await application.pickFile(folder);
  await application.page.evaluate(() => window.orvane.addProject());
  await application.page.reload();
  await application.page
    .getByRole("button", { name: basename(folder) })
    .first()
    .click();
  // Reads the disk anew on each call, which is what makes the result usable in a poll.
  return () => readFile(file, "utf8");
}

const change = (from: string, to: string): Reply => {
  // change("one", "two") gives a patch with "-one" and "+two" for a.txt.
  const input = `*** Begin Patch\n*** Update File: a.txt\n@@\n-${from}\n+${to}\n*** End Patch`;
  return { toolCalls: [{ name: "apply_patch", input: { input } }] };
};

test("changes are undone, also over the person's own, a message is taken back, and a task branches off", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  const content = await openProject(application, folder);
  gateway.answer(change("one", "two"), { text: "Two it is." });
  await startTask(page, "Make it two");
  const undo = page.getByRole("button", { name: "Undo", exact: true });
  await undo.waitFor();
  // An edit from outside after the model's step. The first Undo must therefore stop and ask, and
  // leave "mine" in place.
  await writeFile(join(folder, "a.txt"), "mine\n");
  await undo.click();
  await page.getByText("These files were modified after this step:").waitFor();
  expect(await content()).toBe("mine\n");
  await page.getByRole("button", { name: "Undo anyway" }).click();
  // "Undo anyway" restores the state before the step, so the file holds "one" and the person's
  // "mine" is gone. The next patch starts from that line.
  await expect.poll(content).toBe("one\n");

  gateway.answer(change("one", "three"), { text: "Three it is." });
  await messageBox(page).fill("Make it three");
  await page.keyboard.press("Enter");
  await page.getByText("Three it is.").waitFor();
  await undo.last().waitFor();
  // Taking the message back puts its text into the box again and reverts its change to the file.
  await page.getByRole("button", { name: "Undo send" }).last().click();
  await expect.poll(() => messageBox(page).inputValue()).toBe("Make it three");
  expect(await content()).toBe("one\n");

  // The second exchange is gone by now, so the last of these buttons belongs to the first answer,
  // and the branch must still contain "Two it is."
  await page.getByRole("button", { name: "Branch from here" }).last().click();
  await page.getByText("Branched from “Make it two”.").waitFor();
  await page.getByText("Two it is.").waitFor();
});

test("several models do the same task, and one result comes into the project", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  const content = await openProject(application, folder);
  await page.getByRole("button", { name: "Add and options" }).click();
  await page.getByRole("menuitem", { name: "Compare models" }).click();
  for (const name of [/^GPT-6 Luna/, /^Claude Opus/])
    await page.getByRole("menuitemcheckbox", { name }).click();
  await page.getByRole("button", { name: "Done", exact: true }).click();
  answerBothModels(gateway, change("one", "two"));
  await messageBox(page).fill("Make it two");
  await page.keyboard.press("Enter");
  // The locator is looked up when it is clicked, so it can be made before the results exist.
  const apply = page.getByRole("article").filter({ hasText: "GPT-6 Luna" }).getByRole("button");
  await apply.filter({ hasText: "Apply to project" }).click();
  await page.getByText("Applied GPT-6 Luna result to the main project (1 file).").waitFor();
  expect(await content()).toBe("two\n");
});
