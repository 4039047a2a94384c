/*
 * Checks the conversation page by acting as its user, while a scripted gateway plays the model:
 * approvals, plans, the message queue, rendering, scrolling, comparisons and the file list. Where
 * a model is needed, its replies are queued before the task starts, and the test then watches the
 * page or the next request. The order of the waits matters, since many checks look for something
 * that must not happen and would pass too early without a visible sign that the moment has come.
 * Runs that are given an endless reply are stopped by the test itself.
 */
import { mkdir, readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { beforeEach, expect } from "vitest";
import { runChild } from "../src/shared/node/run-child.ts";
import { answerBothModels } from "./support/comparison.ts";
import { messageBox, startTask, test } from "./support/connected-test.ts";
import { createProject } from "./support/create-project.ts";

const command = (text: string) => ({ toolCalls: [{ name: "run_commands", input: { commands: [text] } }] });
/** Writes the next task for two models. */
async function chooseComparison(page: Page): Promise<void> {
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page.getByRole("button", { name: "Add and options" }).click();
  await page.getByRole("menuitem", { name: "Compare models" }).click();
  const models = page.getByRole("menuitemcheckbox");
  await models.nth(0).click();
  await models.nth(1).click();
  await page.getByRole("button", { name: "Done" }).click();
}

/** Whether the lower edge of an element can be seen. */
const isInView = (element: Locator): Promise<boolean> =>
  element.evaluate((found) => found.getBoundingClientRect().bottom < window.innerHeight);
const request = (page: Page) => page.getByRole("group", { name: "Permission request" });

beforeEach<{ application: { page: Page } }>(async ({ application }) => {
  // The mode outlives a reload, so it is set anew for each test; those that need plan mode change
  // it themselves and reload once more.
  await application.page.evaluate(() => window.orvane.setPreferences({ mode: "ask" }));
  await application.page.reload();
});

test("the approval keys count only for a request that the person can see and press", async ({
  application: { page },
  gateway,
}) => {
  gateway.answer(command("git push"), { text: "Pushed." });
  await startTask(page, "Push it");
  await request(page).waitFor();
  await page.getByRole("button", { name: "Permission mode: Ask permission" }).click();
  await page.getByRole("option", { name: "Full access" }).click();
  await page.getByRole("alertdialog").waitFor();
  // This press and the one in the task search must not count, since something else has the
  // person's attention while the request stands behind it.
  await page.keyboard.press("Control+Enter");
  await page.keyboard.press("Escape");
  await page.getByRole("button", { name: "Search tasks" }).click();
  await page.keyboard.press("Control+Enter");
  await messageBox(page).focus();
  await page.evaluate(() => {
    // An event with repeat set is what a key that is held down sends, so this one must not approve
    // either.
    const held = { key: "Enter", ctrlKey: true, repeat: true, bubbles: true, cancelable: true };
    document.activeElement?.dispatchEvent(new KeyboardEvent("keydown", held));
  });
  // Still enabled, so none of the presses so far has answered the request; the next one must.
  await expect
    .poll(() =>
      request(page)
        .getByRole("button", { name: /^Allow/ })
        .isEnabled(),
    )
    .toBe(true);
  await page.keyboard.press("Control+Enter");
  await page.getByText("Pushed.").waitFor();
});

test("the approval keys carry out a long plan with code at its end", async ({
  application: { page },
  gateway,
}) => {
  const plan = `${"- Move a file\n".repeat(40)}\n\`\`\`sh\nnpm test\n\`\`\``;
  gateway.answer({ toolCalls: [{ name: "propose_plan", input: { plan } }] }, { text: "Carried out." });
  await startTask(page, "Tidy up");
  await page.getByRole("button", { name: /^Carry out this plan/ }).waitFor();
  await page.keyboard.press("Control+Enter");
  await page.getByText("Carried out.").waitFor();
});

test("a second press that follows at once does not answer the next request", async ({
  application: { page },
  gateway,
}) => {
  const next = (name: string) => request(page).getByText(`git push ${name}`).first().waitFor();
  const allow = request(page).getByRole("button", { name: /^Allow/ });
  gateway.answer(...["one", "two", "three"].map((name) => command(`git push ${name}`)), { text: "Pushed." });
  await startTask(page, "Push to all three");
  await next("one");
  // The clock stands still, so that the presses follow at once on a slow machine too.
  const stopClockAt = (time: number) =>
    page.evaluate((now) => Object.assign(performance, { now: () => now }), time);
  // The replaced function lies on the performance object itself and hides the built-in one, so
  // deleting it at the end of the test brings the real clock back.
  await stopClockAt(1e9);
  await page.keyboard.press("Control+Enter");
  await next("two");
  // No time has passed since the first press, so this one must leave the second request open. Only
  // after the clock jumps from 1e9 to 2e9 does a press count again.
  await page.keyboard.press("Control+Enter");
  expect(await allow.getAttribute("disabled")).toBeNull();
  await stopClockAt(2e9);
  await page.keyboard.press("Control+Enter");
  await next("three");
  // A detail of 2 marks the second click of a double click, which must not approve the third
  // request; the plain click after it does.
  await allow.dispatchEvent("click", { detail: 2 });
  expect(await allow.getAttribute("disabled")).toBeNull();
  await allow.click();
  await page.getByText("Pushed.").waitFor();
  await page.evaluate(() => Reflect.deleteProperty(performance, "now"));
});

test("a request that a new mode leaves open can still be answered", async ({
  application: { page },
  gateway,
}) => {
  gateway.answer(command("git push --force"), { text: "Never mind." });
  await startTask(page, "Push it hard");
  await request(page).getByRole("button", { name: "Switch to Smart approval" }).click();
  // Waits for the new mode to take effect before answering, since the point is that this request
  // survives the change.
  await page.getByRole("button", { name: "Permission mode: Smart approval" }).waitFor();
  await request(page).getByRole("button", { name: "Deny" }).click();
  await page.getByText("Never mind.").waitFor();
});

test("a deletion names what stands at the end of a long command, and shows all of it", async ({
  application: { page },
  gateway,
}) => {
  // Four thousand letters push the deletion past the part of the command that the preview shows at
  // first.
  gateway.answer(command(`echo ${"x".repeat(4_000)} && rm -rf ~/last-of-all`), { text: "Kept." });
  await startTask(page, "Clean up");
  const prompt = request(page);
  await prompt.getByText("To be deleted: ~/last-of-all.").waitFor();
  // Where people read from right to left, the path would otherwise say "last-of-all/~".
  expect(await prompt.locator("bdi[dir=ltr]").textContent()).toBe("~/last-of-all");
  await prompt.getByText("Details", { exact: true }).click();
  const preview = prompt.locator("pre");
  expect(await preview.innerText()).not.toContain("rm -rf");
  await prompt.getByRole("button", { name: "…" }).click();
  expect(await preview.innerText()).toContain("rm -rf ~/last-of-all");
  await prompt.getByRole("button", { name: "Don't delete" }).click();
  await page.getByText("Kept.").waitFor();
});

test("an answer can neither load nor run anything", async ({ application: { page }, gateway }) => {
  // The address lies on the gateway, which records its requests, so anything the page loaded or
  // ran would leave a trace there.
  const spy = `${gateway.url}/spy`;
  const text = [
    `![picture](${spy}?secret=1)`,
    `<img src="${spy}?secret=2"><script>fetch("${spy}")</script><iframe src="${spy}"></iframe>`,
    `<style>@import "${spy}";</style> [run](javascript:fetch("${spy}")) [data](data:text/html,x)`,
    "The end of it.",
  ].join("\n\n");
  gateway.answer({ text });
  await startTask(page, "Show me");
  await page.getByText("The end of it.").waitFor();
  const answer = page.getByRole("article").last();
  // The picture has become a link with its alternative text, and the javascript and data addresses
  // have not become links at all.
  expect(await answer.getByRole("link").allInnerTexts()).toEqual(["picture", spy]);
  expect(await answer.locator("img, script, iframe, style").count()).toBe(0);
  expect(gateway.requests.filter(({ path }) => path === "/spy")).toEqual([]);
});

test("what was taken out of one task's queue is not offered in another", async ({
  application: { page },
  gateway,
}) => {
  // Replies that never come keep both runs going, so a further message is queued and not sent.
  gateway.answer({ waitMs: Number.POSITIVE_INFINITY }, { waitMs: Number.POSITIVE_INFINITY });
  await startTask(page, "First task");
  await startTask(page, "Second task");
  await messageBox(page).fill("And then this");
  await page.keyboard.press("Enter");
  await page.getByRole("button", { name: "Remove from queue" }).click();
  await page.getByText("Message removed from the queue.").waitFor();
  await page.getByRole("tab", { name: "First task" }).click();
  // Shows that the first task is on the page; without this wait, the count could still be taken in
  // the second task.
  await page.getByRole("article").getByText("First task").waitFor();
  expect(await page.getByText("Message removed from the queue.").count()).toBe(0);
  for (const task of ["First task", "Second task"]) {
    await page.getByRole("tab", { name: task }).click();
    await page.getByRole("button", { name: "Stop", exact: true }).click();
    await page.getByText("Stopped.").waitFor();
  }
});

test("one key after the other moves a queued message to the front, and one more sends nothing", async ({
  application: { page },
  gateway,
}) => {
  gateway.answer({ waitMs: Number.POSITIVE_INFINITY });
  await startTask(page, "Take your time");
  const messages = page.getByRole("region", { name: "Queued messages" }).getByRole("listitem");
  // Each message must be in the list before the next is sent, so that Third is sure to be the
  // last.
  for (const [index, text] of ["First", "Second", "Third"].entries()) {
    await messageBox(page).fill(text);
    await page.keyboard.press("Enter");
    await messages.nth(index).waitFor();
  }
  await messageBox(page).fill("Half a thought");
  await messages.last().getByRole("button", { name: "Move up" }).focus();
  // Third moves from index 2 to 1 and then to 0. The key is pressed without a new focus, so the
  // focus has to travel with the message.
  for (const place of [1, 0]) {
    await page.keyboard.press("Enter");
    await messages.nth(place).getByText("Third").waitFor();
  }
  await expect.poll(() => page.locator(":focus").getAttribute("aria-label")).toBe("Move up");
  // At the front there is nowhere left to move, and the press must not fall through to the
  // composer and send the draft.
  await page.keyboard.press("Enter");
  expect(await messageBox(page).inputValue()).toBe("Half a thought");
  await messageBox(page).fill("");
  await page.getByRole("button", { name: "Stop", exact: true }).click();
  await page.getByText("Stopped.").waitFor();
});

test("a message that is refused stays in the composer, with the reason", async ({
  application: { page },
}) => {
  await chooseComparison(page);
  await messageBox(page).fill("Compare yourselves");
  await page.getByRole("button", { name: "Start comparison" }).click();
  // The draft is compared only after the refusal has appeared, because before that it would stand
  // there in any case.
  await page.getByRole("alert").waitFor();
  expect(await messageBox(page).inputValue()).toBe("Compare yourselves");
});

test("a dropped folder is refused in words, and a file beside it is attached", async ({
  application: { page },
  folder,
}) => {
  await mkdir(join(folder, "holiday"));
  await writeFile(join(folder, "notes.txt"), "Sun");
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await messageBox(page).waitFor();
  // The drag goes through the DevTools protocol, because a script in the page cannot make a drop
  // that carries real file paths.
  const session = await page.context().newCDPSession(page);
  const files = [join(folder, "holiday"), join(folder, "notes.txt")];
  const place = { x: 700, y: 400, data: { items: [], files, dragOperationsMask: 1 } };
  for (const type of ["dragEnter", "dragOver", "drop"] as const) {
    await session.send("Input.dispatchDragEvent", { type, ...place });
  }
  await page.getByText("This is not a file: holiday").waitFor();
  const attached = page.getByRole("button", { name: /^Remove / });
  expect(await attached.evaluateAll((all) => all.map((each) => each.ariaLabel))).toEqual([
    "Remove notes.txt",
  ]);
  await attached.click();
});

test("a plan's edits that follow each other at once are all kept", async ({
  application: { page },
  gateway,
}) => {
  await page.evaluate(() => window.orvane.setPreferences({ mode: "plan" }));
  await page.reload();
  gateway.answer({ text: "1. Read the code\n2. Change the code" }, { text: "It is done." });
  await startTask(page, "Plan it");
  const plan = page.getByRole("region", { name: "Plan" });
  await plan.getByRole("button", { name: "Read the code" }).click();
  await page.keyboard.type(" twice");
  // Leaving the field renames the step, and the same press marks the other one.
  await plan.getByRole("button", { name: "Mark as completed" }).nth(1).click();
  await plan.getByRole("button", { name: "Execute plan" }).click();
  await page.getByText("It is done.").waitFor();
  const sent = JSON.stringify(gateway.chats.at(-1)?.messages);
  // Both edits have to arrive. Had one been made from a state without the other, the rename or the
  // tick would be missing here. The backslash is doubled because the messages were turned into
  // JSON.
  expect(sent).toContain("1. [ ] Read the code twice\\n2. [x] Change the code");
});

test("a step that is added to a long plan comes into view", async ({ application: { page }, gateway }) => {
  await page.evaluate(() => window.orvane.setPreferences({ mode: "plan" }));
  await page.reload();
  gateway.answer({ text: Array.from({ length: 12 }, (_, step) => `${step + 1}. Step ${step}`).join("\n") });
  await startTask(page, "Plan it");
  const plan = page.getByRole("region", { name: "Plan" });
  await plan.getByRole("textbox").fill("Publish it");
  await page.keyboard.press("Enter");
  await expect
    .poll(() =>
      plan
        .getByRole("listitem")
        .last()
        .evaluate((row) => {
          // Both edges of the row must lie within the list, so a step that is only half visible
          // does not count.
          const { top, bottom } = row.getBoundingClientRect();
          const list = row.parentElement?.getBoundingClientRect();
          return row.textContent?.includes("Publish it") && list && top >= list.top && bottom <= list.bottom;
        }),
    )
    .toBe(true);
});

test("an answer that streams in leaves the view where the person has put it", async ({
  application: { page },
  gateway,
}) => {
  const lines = (count: number) => Array.from({ length: count }, (_, line) => `Line ${line}`).join("\n\n");
  // The first answer comes whole and fills the view; the second comes in pieces, so that the
  // person can scroll while it is still growing.
  gateway.answer({ text: lines(80) }, { text: `${lines(120)}\n\nThe end.`, pieceMs: 5 });
  await startTask(page, "Write a lot");
  await page.getByRole("article").getByText("Line 79").waitFor();
  await messageBox(page).fill("More");
  await page.keyboard.press("Enter");
  await page.getByRole("article").getByText("Line 3", { exact: true }).last().waitFor();
  await page.getByRole("article").last().hover();
  await page.mouse.wheel(0, -900);
  await page.getByRole("button", { name: "Jump to latest" }).waitFor();
  // The text and upper edge of whatever stands in the middle of the window. If the view moved with
  // the arriving text, at least one of them would change.
  const middle = () =>
    page.evaluate(() => {
      const { innerWidth, innerHeight } = window;
      const element = document.elementFromPoint(innerWidth / 2, innerHeight / 2);
      return [element?.textContent?.slice(0, 20), element?.getBoundingClientRect().top];
    });
  const before = await middle();
  // No Stop button means the stream has ended, so the whole answer has arrived by the time the
  // second measurement is taken.
  await expect.poll(() => page.getByRole("button", { name: "Stop", exact: true }).count()).toBe(0);
  expect(await middle()).toEqual(before);
  await page.getByRole("button", { name: "Jump to latest" }).click();
  await page.getByText("The end.").waitFor();
});

test("text can be selected while more of it arrives", async ({ application: { page }, gateway }) => {
  const text = Array.from({ length: 500 }, (_, index) => `word${index}`).join(" ");
  gateway.answer({ text, pieceMs: 15 });
  await startTask(page, "Write one long paragraph");
  const paragraph = page.getByRole("article").locator("p");
  await expect.poll(() => paragraph.textContent()).toContain("word20 ");
  const { x, y } = (await paragraph.boundingBox()) ?? { x: 0, y: 0 };
  await page.mouse.move(x + 5, y + 10);
  await page.mouse.down();
  await page.mouse.move(x + 100, y + 10);
  // More text has to arrive while the mouse button is still down, so the selection is extended
  // across a change of the paragraph.
  await expect.poll(() => paragraph.textContent()).toContain("word40 ");
  await page.mouse.move(x + 200, y + 10);
  await page.mouse.up();
  const selected = () => page.evaluate(() => document.getSelection()?.toString());
  const before = await selected();
  // Five pixels into the paragraph may be just before or behind the w, so the first letter is
  // optional.
  expect(before).toMatch(/^w?ord0 word1 word2/);
  await expect.poll(() => paragraph.textContent()).toContain("word499");
  expect(await selected()).toBe(before);
});

test("the view goes on following the end when much arrives before it has moved", async ({
  application: { page },
  gateway,
}) => {
  const text = Array.from({ length: 80 }, (_, line) => `Line ${line}`).join("\n\n");
  gateway.answer({ text });
  await startTask(page, "Write a lot at once");
  const end = page.getByRole("article").getByText("Line 79");
  await expect.poll(() => isInView(end)).toBe(true);
  // The end of the run draws the list anew.
  await page.getByRole("button", { name: "Stop", exact: true }).waitFor({ state: "detached" });
  await page.evaluate(() => {
    const list = document.querySelector("[data-row]")?.parentElement;
    const addition = document.createElement("p");
    addition.style.height = "500px";
    list?.append(addition);
    // Scroll events reach every ancestor before the view has followed the 500 added pixels. Taken
    // for scrolling by the person, the distance to the end would stop the view from following.
    for (let above = list; above; above = above.parentElement) above.dispatchEvent(new Event("scroll"));
  });
  await expect.poll(() => isInView(page.locator("[data-row] ~ p"))).toBe(true);
  expect(await page.getByRole("button", { name: "Jump to latest" }).count()).toBe(0);
});

test("who has read further up sees what comes of a new message", async ({
  application: { page },
  gateway,
}) => {
  const text = Array.from({ length: 80 }, (_, line) => `Line ${line}`).join("\n\n");
  gateway.answer({ text }, { text: "Here is more." });
  await startTask(page, "Write a lot first");
  await page.getByRole("article").getByText("Line 79").hover();
  // Until the run has ended, a message would only be queued.
  await page.getByRole("button", { name: "Stop", exact: true }).waitFor({ state: "detached" });
  await page.mouse.wheel(0, -1500);
  await page.getByRole("button", { name: "Jump to latest" }).waitFor();
  await messageBox(page).fill("More");
  await page.keyboard.press("Enter");
  await expect.poll(() => isInView(page.getByText("Here is more."))).toBe(true);
});

test("what the person opens at the end stays in view, and so do pinned messages during a search", async ({
  application: { page },
  gateway,
}) => {
  const text = Array.from({ length: 40 }, (_, line) => `Line ${line}`).join("\n\n");
  // The text of forty lines comes with the first command, so it belongs to the work that is folded
  // under the header, and opening it adds much height at the end.
  gateway.answer({ ...command("pwd"), text }, command("ls"), { text: "The end." });
  await startTask(page, "Look around");
  const header = page.getByRole("button", { name: /^Worked for/ });
  await header.click();
  // The view has moved once there is a way to the end.
  await page.getByRole("button", { name: "Jump to latest" }).waitFor();
  const pinned = page.getByRole("navigation", { name: "Pinned messages" });
  const box = async (element: Locator) => (await element.boundingBox()) ?? { y: 0, height: 0 };
  const tabs = await box(page.getByRole("tablist").first());
  // The header must stay between the tab strip and the lower edge of the window, although its
  // content opens below it.
  expect((await box(header)).y).toBeGreaterThan(tabs.y + tabs.height);
  expect(await isInView(header)).toBe(true);

  await page.getByRole("article").first().hover();
  await page.getByRole("button", { name: "Pin message" }).first().click();
  await pinned.waitFor();
  await page.keyboard.press("Control+f");
  const { y, height } = await box(pinned);
  // The search bar has to begin below the pinned messages, so that it covers none of them.
  expect((await box(page.getByRole("search").filter({ has: page.getByRole("textbox") }))).y).toBeGreaterThan(
    y + height,
  );
});

test("there is no way to the end of a conversation that has nothing left to scroll", async ({
  application: { page },
  gateway,
}) => {
  gateway.answer({ text: Array.from({ length: 80 }, (_, line) => `Line ${line}`).join("\n\n") });
  // The prompt of 151 lines returns to the composer when the send is undone, and the last check
  // compares it whole.
  const prompt = `Write a lot, and forget it${"\nline".repeat(150)}`;
  await startTask(page, prompt);
  await page.getByRole("article").getByText("Line 79").hover();
  await page.getByRole("button", { name: "Stop", exact: true }).waitFor({ state: "detached" });
  // Scrolling far up makes the button appear; once the undo has taken the message and its answer
  // away, nothing is left to scroll and it must go.
  await page.mouse.wheel(0, -9000);
  const jump = page.getByRole("button", { name: "Jump to latest" });
  await jump.waitFor();
  await page.getByRole("button", { name: "Undo send" }).click();
  await jump.waitFor({ state: "detached" });
  expect(await messageBox(page).inputValue()).toBe(prompt);
});

test("the result of a comparison can be applied, also when its agent has committed it", async ({
  application,
  gateway,
  folder,
}) => {
  const { page } = application;
  const project = join(folder, "compared");
  await createProject(project, { "a.txt": "one\n" });
  // Must come before addProject, which is given no path and gets the folder from the file choice
  // prepared here.
  await application.pickFile(project);
  await page.evaluate(async () => {
    await window.orvane.setPreferences({ mode: "ask" });
    await window.orvane.addProject();
  });
  await page.reload();
  await page.getByRole("button", { name: "compared", exact: true }).first().click();
  const patch = "*** Begin Patch\n*** Update File: a.txt\n@@\n-one\n+two\n*** End Patch";
  const edit = { toolCalls: [{ name: "apply_patch", input: { input: patch } }] };
  answerBothModels(gateway, edit);
  await chooseComparison(page);
  await messageBox(page).fill("Change it");
  await page.getByRole("button", { name: "Start comparison" }).click();
  // Both models must be waiting before the list of approvals is read, or only one would be
  // approved.
  await expect.poll(() => page.getByText("Waiting for your approval").count()).toBe(2);
  await page.evaluate(async () => {
    const requests = await window.orvane.listApprovals();
    for (const { approvalId } of requests)
      await window.orvane.respondApproval({ approvalId, approved: true });
  });
  const apply = page.getByRole("button", { name: "Apply to project" });
  await expect.poll(() => apply.first().isEnabled()).toBe(true);
  await page.keyboard.press("Tab");
  expect(await page.locator(":focus").textContent()).toBe("Open task");

  const copies = await page.evaluate(async () => (await window.orvane.listThreads()).map(({ cwd }) => cwd));
  // Name and address are passed along, so the commit works on a machine without a git identity.
  const commit = ["-c", "user.name=A", "-c", "user.email=a@example.com", "commit", "--all", "--message=x"];
  // The first two threads of the list are taken for the compared ones, each in a copy of the
  // project. After the commit their working trees hold no open change, so applying has to compare
  // with the state the copies began from.
  for (const cwd of copies.slice(0, 2)) await runChild("git", commit, { cwd });
  await page.reload();
  await expect.poll(() => apply.first().isEnabled()).toBe(true);
  await apply.first().click();
  await page.getByText("Check it in the Review tab.").waitFor();
  expect(await readFile(join(project, "a.txt"), "utf8")).toBe("two\n");
});

test("the files of a project that was left are not offered in the next one", async ({
  application,
  folder,
}) => {
  const { page, dataFolder } = application;
  for (const name of ["slow", "quick"]) {
    await createProject(join(folder, name), { [`${name}.txt`]: "" });
    await application.pickFile(join(folder, name));
    await page.evaluate(() => window.orvane.addProject());
  }
  // A wrapper around the real git that delays listing the slow project's files until it is released.
  const git = String((await runChild("sh", ["-c", "command -v git"])).stdout).trim();
  // Only a command line that contains the slow project's path and then ls-files is held up, and it
  // goes on as soon as the file go exists. Everything else passes straight to the real git.
  const script = `#!/bin/sh
case "$*" in *${folder}/slow*ls-files*) while [ ! -e '${folder}/go' ]; do sleep 0.05; done;; esac
exec ${git} "$@"`;
  await writeFile(join(dataFolder, "../programs/git"), script, { mode: 0o755 });

  await page.reload();
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page.getByRole("button", { name: "slow", exact: true }).first().click();
  await messageBox(page).fill("@");
  // The list for slow has been asked for and is stuck, so its answer can only come after the
  // project has changed.
  await page.getByText("Loading files…").waitFor();
  await page.getByRole("button", { name: "quick", exact: true }).first().click();
  await messageBox(page).fill("See @");
  await page.getByRole("option", { name: "quick.txt" }).waitFor();
  await writeFile(join(folder, "go"), "");
  // Waits for a listing of the slow project to succeed after its release, which gives the late
  // first answer time to arrive before the options are counted.
  await page.evaluate((root) => window.orvane.listFiles(root), join(folder, "slow"));
  expect(await page.getByRole("option").allInnerTexts()).toHaveLength(1);
  await page.getByRole("option", { name: "quick.txt" }).waitFor();
});
