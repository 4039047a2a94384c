/*
 * Works through the right-hand panel on real git repositories: changes are accepted or reverted, a
 * branch is pushed and merged, a worktree is applied, and a plain folder becomes a repository.
 * openDetails brings each test to its tab and returns locators that are confined to the panel.
 * Results are checked on the page and again in the files or with git. Calls to gh get prepared
 * answers and are recorded. In several steps a file or commit is changed outside the application,
 * and the panel must not act on a state it hasn't shown.
 */
import { mkdir, readFile, rm, writeFile } from "node:fs/promises";
import { basename, join } from "node:path";
import { expect } from "vitest";
import { standInGhAt } from "../src/main/workspace/pull-requests/testing/stand-in-gh.ts";
import { findBarriers } from "./support/accessibility.ts";
import type { Application } from "./support/application.ts";
import { startTask, test } from "./support/connected-test.ts";
import { createProject, createRemote, git } from "./support/create-project.ts";

const numbered = Array.from({ length: 30 }, (_, line) => `line ${line + 1}\n`).join("");
const changedMeanwhile = "Nothing was done, because this has changed since it was shown.";

/** Chooses the folder as the project, and opens the right-hand panel on a tab. */
async function openDetails(application: Application, project: string, tab: string) {
  const { page } = application;
  await application.pickFile(project);
  await page.evaluate(() => window.orvane.addProject());
  await page.evaluate(() => window.orvane.setPreferences({ commitMessageSuggestion: true }));
  // The project and the preference were set through the bridge; the reload lets the page start
  // with them.
  await page.reload();
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page
    .getByRole("button", { name: basename(project) })
    .first()
    .click();
  await page.keyboard.press("Control+B");
  const details = page.getByRole("complementary", { name: "Details" });
  const showTab = (name: string) => details.getByRole("tab", { name }).click();
  await showTab(tab);
  return {
    page,
    details,
    showTab,
    button: (name: string | RegExp) => details.getByRole("button", { name, exact: true }),
    field: (name: string) => details.getByRole("textbox", { name, exact: true }),
    /** Waits until the selected tab shows the text. */
    sees: (text: string) => details.getByRole("tabpanel").getByText(text).first().waitFor(),
  };
}

test("changes are settled by hunk, by file and all at once, and only as they were shown", async ({
  application,
  gateway,
  folder,
}) => {
  await createProject(folder, { "a.txt": numbered, "gone.txt": "old\n" });
  const edited = numbered.replace("line 2\n", "two\n").replace("line 28\n", "twenty-eight\n");
  await writeFile(join(folder, "a.txt"), edited);
  await writeFile(join(folder, "new.txt"), `${"x".repeat(400_000)}\n`);
  // A zero byte makes git treat the file as binary.
  await writeFile(join(folder, "picture.bin"), Buffer.from([0, 1, 2]));
  await rm(join(folder, "gone.txt"));
  const { page, details, button, sees } = await openDetails(application, folder, "Review");
  // Counts one changed file, one deleted and two new ones.
  await details.getByRole("tab", { name: "Review 4" }).waitFor();
  await sees("Binary file; content is not shown.");

  // The AI review expects its findings as JSON in the text of the answer.
  const finding = { file: "a.txt", line: 2, severity: "high", title: "A word", body: "It was a number." };
  gateway.answer({ text: JSON.stringify({ findings: [finding] }) });
  await button(/^AI Review/).click();
  await sees("It was a number.");
  expect(await findBarriers(page)).toEqual([]);
  await button("Dismiss").click();
  await sees("Review findings (0)");

  // The focus moves on to the hunk that takes the place of the settled one.
  await button("Accept this change").first().press("Enter");
  await details.getByText("+two").waitFor({ state: "detached" });
  await button("Accept this change").and(page.locator(":focus")).waitFor();
  await page.keyboard.press("Tab");
  await page.keyboard.press("Enter");
  await sees("3 files pending");
  const kept = numbered.replace("line 2\n", "two\n");
  expect(await readFile(join(folder, "a.txt"), "utf8")).toBe(kept);
  // ":a.txt" names the staged version, so this shows that accepting a hunk stages it. The git
  // helper's output has no final line break.
  expect(await git(folder, "show", ":a.txt")).toBe(kept.trimEnd());

  const trashNew = details.getByRole("region", { name: "new.txt" }).getByText("Move file to Trash");
  // A trial click waits until the button could be pressed but doesn't press it. The panel is then
  // idle, and the write below happens without its knowledge.
  await button("Refresh").click({ trial: true });
  await writeFile(join(folder, "new.txt"), "never seen\n");
  // Refused, because the file is no longer the one shown. The panel then shows the new content,
  // and the same click works the second time.
  await trashNew.click();
  await sees(changedMeanwhile);
  await sees("+never seen");
  await trashNew.click();
  await sees("2 files pending");

  await button("Revert all").click();
  await button("Yes, revert all").click();
  await sees("No pending changes");
  // M in the first column is the staged edit; the blank second column says that the file equals
  // its staged version. The deleted file is back, and the new ones are gone.
  expect(await git(folder, "status", "--porcelain")).toBe("M  a.txt");
});

test("a branch is committed, published, force-pushed, and merged as a pull request", async ({
  application,
  gateway,
  folder,
}) => {
  const [project, remote] = [join(folder, "shop"), join(folder, "shop.git")];
  await createProject(project, { "a.txt": "one\n" });
  await createRemote(project, remote);
  const gh = standInGhAt(join(application.bus.folder, "programs"));
  // Answers are keyed by subcommand. These two describe a gh that isn't signed in and a branch
  // without a pull request.
  await gh.answer({
    "pr view": { error: "no pull requests found" },
    "auth status": { error: "not logged in" },
  });
  await writeFile(join(project, "a.txt"), "two\n");
  await writeFile(join(project, "b.txt"), "new\n");
  const { page, button, field, sees, showTab } = await openDetails(application, project, "Review");
  await button("Accept all").click();
  await sees("No pending changes");
  gateway.answer({ text: "It is two now." });
  await startTask(page, "Make it two");
  await page.getByText("It is two now.").waitFor();

  await showTab("Git");
  await sees("gh auth login");
  await button("New branch").click();
  // Typed without choosing a field, so the focus must have moved to the name. Git allows no ".."
  // in a branch name.
  await page.keyboard.type("two..");
  await sees("Invalid branch name");
  await field("New branch name").fill("two");
  await page.keyboard.press("Enter");
  await button("Branch: two").waitFor();
  // Accept all had staged both files. Now the commit holds a.txt alone, which the listing from the
  // remote confirms below.
  await button("Unstage b.txt").click();
  await sees("Staged for commit (1)");
  gateway.answer({ text: "Count to two" });
  await button("Suggest message").click();
  await expect.poll(() => field("Commit message").inputValue()).toBe("Count to two");
  await showTab("Usage");
  await sees("$18.40");
  // As if in a terminal.
  await writeFile(join(project, "c.txt"), "");
  await showTab("Git");
  // The unstaged b.txt and the new c.txt. The second appeared while another tab was open, so
  // returning to this one must read the state again.
  await sees("2 files awaiting review.");
  await rm(join(project, "c.txt"));
  await button("Commit").click();
  await sees("Staged for commit (0)");
  await button("Publish (-u)").click();
  await sees("Up to date");
  expect(await git(remote, "show", "--name-only", "--format=%s", "two")).toBe("Count to two\n\na.txt");

  await button("Refresh").click({ trial: true });
  // Amending replaces the commit that was published, so the branch and its remote part ways. The
  // first push is refused because the commit isn't the one shown, the next fails as an ordinary
  // push, and then forcing is offered.
  await git(
    project,
    "-c",
    "user.name=Ada",
    "-c",
    "user.email=a@example.com",
    "commit",
    "--amend",
    "-m",
    "Two",
  );
  await button("Push").click();
  await sees(changedMeanwhile);
  await button("Push (1)").click();
  await button(/^Force push/).click();
  await application.answerDialog("Cancel");
  await sees("Action cancelled.");
  await button(/^Force push/).click();
  await application.answerDialog("Push with --force-with-lease");
  await sees("Up to date");
  expect(await git(remote, "log", "-1", "--format=%s", "two")).toBe("Two");

  const addressOf = (number: number) => `https://github.com/ada/shop/pull/${number}`;
  const comments = [{ id: "c", author: { login: "mira" }, body: "Why not three?" }];
  // Sets the replies for creating and for viewing together, so both speak of the same pull
  // request.
  const answerWith = (number: number, state: string) => {
    const pr = { number, url: addressOf(number), title: "Make it two", state, comments };
    return gh.answer({ "pr create": { output: pr.url }, "pr view": { output: JSON.stringify(pr) } });
  };
  await gh.answer({ "pr view": { error: "no pull requests found" } });
  await button("Refresh PR status").click();
  await button("Create PR…").click();
  // The description is filled in from the agent's last answer.
  expect(await field("Pull Request description").inputValue()).toBe("## Summary\n\nIt is two now.\n");
  // Switched after the form has opened: until then gh has to report that there is no pull request.
  await answerWith(7, "OPEN");
  await button("Create PR").click();
  await button("Show review comments").click();
  await sees("Why not three?");
  expect(await findBarriers(page)).toEqual([]);
  gateway.answer({ text: "Three is too many." });
  await button("Fix this comment with agent").click();
  await page.getByText("Three is too many.").waitFor();
  // The agent gets the number of the pull request and the comment as a quotation.
  expect(JSON.stringify(gateway.chats.at(-1)?.messages.at(-1))).toMatch(/PR #7.*> Why not three\?/);

  // The comments of one pull request don't stay under the next.
  await button("Create new PR…").click();
  await answerWith(8, "OPEN");
  await button("Create PR").click();
  await sees("#8");
  // The button is offered again, so the comments opened for #7 have been folded away for #8.
  await button("Show review comments").waitFor();

  await showTab("Review");
  await page.getByRole("button", { name: "PR #8 · Open" }).click();
  await button(/^Merge method/).click();
  await page.getByRole("option", { name: /^Rebase and merge/ }).click();
  await button("Merge PR…").click();
  // Prepared before the dialog is answered, since the merge starts with that answer and the new
  // state is read after it.
  await answerWith(8, "MERGED");
  await application.answerDialog("Merge PR");
  await sees("PR #8 merged");
  await page.getByRole("button", { name: "PR #8 · Merged" }).waitFor();
  const calls = await gh.takeCalls();
  expect(calls).toContain("pr create --title Make it two --body ## Summary");
  // The double dash ends the options, so the address is taken as an argument.
  expect(calls).toContain(`pr merge --rebase -- ${addressOf(8)}`);
});

test("a task's worktree is applied and removed, and its cost is shown and exported", async ({
  application,
  gateway,
  folder,
}) => {
  const project = join(folder, "copied");
  await createProject(project, { "a.txt": "one\n" });
  const { page, details, button, sees } = await openDetails(application, project, "Review");
  const input = "*** Begin Patch\n*** Update File: a.txt\n@@\n-one\n+two\n*** End Patch";
  // Used for both requests of the task: 2 × 100,000 and 2 × 2,000 tokens give the 200,000 and
  // 4,000 in the exported line, and half of the $1.10 falls to each request.
  const usage = { inputTokens: 100_000, outputTokens: 2_000, cachedTokens: 0 };
  gateway.answer({ toolCalls: [{ name: "apply_patch", input: { input } }], usage }, { text: "Done.", usage });
  // The prompt begins with "=", which a spreadsheet would take for a formula, and contains a
  // comma. The worktree keeps the edit out of the project until it is applied.
  const task = {
    prompt: "=1+1, please",
    modelId: "claude-opus-5",
    mode: "edits",
    useWorktree: true,
  } as const;
  await page.evaluate((given) => window.orvane.startThread({ ...given, effort: "auto", budgetUsd: 5 }), {
    ...task,
    projectPath: project,
  });
  await page.getByRole("button", { name: "=1+1, please" }).first().click();
  await sees("+two");
  await button("Apply to project").click();
  await details.getByText("1 file applied to main project").waitFor();
  const undo = page.getByRole("button", { name: "Undo", exact: true });
  await undo.waitFor();
  expect(await readFile(join(project, "a.txt"), "utf8")).toBe("two\n");
  await button("Remove").click();
  await page.getByRole("alertdialog").getByText("1 file in this copy differs").waitFor();
  await page.getByRole("button", { name: "Move to Trash", exact: true }).click();
  await details.getByText("Removed. The branch still exists.").waitFor();
  // Undo goes away together with the copy.
  await undo.waitFor({ state: "hidden" });

  await page.keyboard.press("Control+I");
  const dialog = page.getByRole("dialog", { name: "Spend and working time" });
  await dialog.getByText("$1.10 / $5.00").waitFor();
  await dialog.getByRole("tab", { name: "All projects" }).click();
  await dialog.getByRole("columnheader", { name: "Gateway billed" }).waitFor();
  expect(await findBarriers(page)).toEqual([]);
  await page.keyboard.press("ArrowLeft");
  await dialog.getByRole("radio", { name: "7 days" }).check();
  await dialog.getByRole("img", { name: "Total over last 14 days: $1.10" }).waitFor();
  const csv = join(folder, "spend.csv");
  // The target is chosen in advance, for the file dialog that the export opens.
  await application.pickFile(csv);
  await dialog.getByRole("button", { name: "Export CSV" }).click();
  await dialog.getByText("Saved 1 task as CSV.").waitFor();
  // The file starts with a byte order mark, by which spreadsheets recognise UTF-8. An apostrophe
  // goes before the "=", and the comma puts the prompt in quotation marks. The pattern allows no
  // line break after the single row.
  expect(await readFile(csv, "utf8")).toMatch(
    /^\uFEFFProject,Task,.*\ncopied,"'=1\+1, please",claude-opus-5,.*,7 days,1,2,[\d.]+,1\.1000,200000,4000,0$/,
  );
  await page.keyboard.press("Control+I");
  await dialog.waitFor({ state: "detached" });
});

test("a folder becomes a repository, and one that has vanished is named", async ({ application, folder }) => {
  const project = join(folder, "plain");
  await mkdir(project);
  await writeFile(join(project, "a.txt"), "one\n");
  const { button, sees, showTab } = await openDetails(application, project, "Git");
  await button("Initialize git repository").click();
  await sees("No remote configured");
  await showTab("Review");
  // Waits until the panel is idle, so that no reading is under way when the folder is removed.
  await button("Refresh").click({ trial: true });
  await rm(project, { recursive: true });
  await button("Refresh").click();
  await sees(`Not found: ${project}`);
});
