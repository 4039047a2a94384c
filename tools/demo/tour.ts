/*
 * Walks through the application's window as a user would, by role and visible name, and pauses at
 * each `yield` so that the caller can show or photograph that state. Each step starts from what
 * the one before it left in the window, so their order is fixed. The middle part follows
 * `demoReplies` of the demo agent: a change to the replies there needs a matching change to the
 * waits here. The steps wait for visible signs of progress and not for fixed times.
 */
import { join } from "node:path";
import { createProject, createRemote } from "../../tests/support/create-project.ts";
import type { Driving } from "../../tests/support/driving.ts";
import { demoProject, demoTask } from "../gateway/demo-agent.ts";

/**
 * The folder's name matters beyond this file: `demoAgent` looks for "corner-shop" or "src/basket"
 * in the messages and otherwise says that no model is behind it.
 */
export const demoFolder = ({ folder }: Pick<Driving, "folder">): string => join(folder, "corner-shop");
export const demoRemote = (driving: Pick<Driving, "folder">): string => `${demoFolder(driving)}.git`;

/**
 * What a person does from signing in to pushing the agent's work, while the demo agent answers. Each yielded
 * value describes what the window shows now; the next step runs when it is requested.
 */
export async function* takeTour(driving: Driving, keyMs = 0): AsyncGenerator<string, void> {
  const { application, gateway } = driving;
  const { page } = application;
  const { keyboard } = page;
  // `exact` applies to names given as strings, and keeps "Undo" from matching a longer name.
  // Patterns ignore it.
  const button = (name: string | RegExp) => page.getByRole("button", { name, exact: true });

  const greeting = page.getByRole("dialog", { name: "Welcome to Tavrino" });
  await greeting.waitFor();
  yield "A new person is greeted";

  await greeting.getByRole("button", { name: "Other ways to connect" }).click();
  await greeting.getByRole("textbox", { name: "Server" }).fill(gateway.url);
  await greeting.getByRole("button", { name: "Sign in", exact: true }).click();
  // No browser takes part: the address that the application wanted to open is answered by `agree`.
  // The greeting goes away once the sign-in is through.
  await agree(await application.openedAddress());
  await greeting.waitFor({ state: "detached" });
  await button(/^Account menu: Ada Lovelace/).waitFor();
  yield "They have signed in with their browser";

  const project = demoFolder(driving);
  await createProject(project, demoProject);
  await createRemote(project, demoRemote(driving));
  await application.pickFile(project);
  await button("Add a folder to get started").click();
  await button("corner-shop").first().waitFor();
  await button(/^Permission mode/).click();
  yield "They have added a project, and choose what the agent may do by itself";

  await page.getByRole("option", { name: "Ask permission" }).click();
  await page.getByRole("textbox", { name: "Message", exact: true }).click();
  await keyboard.type(`${demoTask} Start with @bask`, { delay: keyMs });
  await page.getByRole("option", { name: "basket.js" }).waitFor();
  yield "They write what they want, and name a file of the project";

  await keyboard.press("Enter");
  await keyboard.press("Enter");
  const request = page.getByRole("group", { name: "Permission request" });
  // Needed three times, for the first test run, the patch and the second test run. Waiting until
  // the answered request is gone keeps the next wait from finding the old one.
  const allow = async () => {
    // Right after an answer the next question takes none.
    await request
      .getByRole("button", { name: /^Allow/, disabled: false })
      .first()
      .waitFor();
    await keyboard.press("Control+Enter");
    await request.waitFor({ state: "detached" });
  };
  await request.getByText("The agent wants to run this command.").waitFor();
  yield "The agent has read the code, and asks before it runs the tests";

  await allow();
  await request.getByText("The agent wants to modify these files.").waitFor();
  yield "It has found the fault, and asks before it changes the code";

  await allow();
  await request.getByText("The agent wants to run this command.").waitFor();
  await allow();
  await button(/^1 file changed/).click();
  yield "It has corrected the fault, and tells what it did";

  await button(/^Worked for/).click();
  yield "Each of its steps can be looked at";

  await button(/^Worked for/).click();
  await button("Undo").click();
  // The two buttons take each other's place, so the appearance of one shows that the click on the
  // other has taken effect.
  await button("Redo").waitFor();
  yield "They have taken the change back";

  await button("Redo").click();
  await button("Undo").waitFor();
  await keyboard.press("Control+B");
  const details = page.getByRole("complementary", { name: "Details" });
  await details.getByRole("tab", { name: "Review" }).click();
  await button("Accept this change").waitFor();
  yield "They want it after all, and review it line by line";

  await button("Accept this change").click();
  await details.getByText("No pending changes").waitFor();
  await details.getByRole("tab", { name: "Git" }).click();
  await details.getByRole("textbox", { name: "Commit message" }).click();
  await keyboard.type("Count the quantity of each item in the total", { delay: keyMs });
  yield "They have accepted the change, and describe it";

  await button("Commit").click();
  // The click waits for a button of this name, which counts the new commit, so the push can't
  // start before the commit is done.
  await button("Push (1)").click();
  await details.getByText("Up to date").waitFor();
  yield "They have committed and pushed it";

  await button("Spend and active time").click();
  await page.getByRole("dialog").getByText("Recent runs").waitFor();
  yield "They see what the task has cost";
  // Runs when the caller asks for one more step, which then reports that the tour is done.
  await keyboard.press("Escape");
}

/** Presses "Connect" on the gateway's page, which then calls the application. */
async function agree(address: string): Promise<void> {
  // Sends the address's own parameters back as a form, with the answer added: "?a=1" gives
  // "a=1&answer=yes". The gateway replies with a 303 redirect, and `fetch` follows it with a GET,
  // which is the call to the application.
  const { searchParams } = new URL(address);
  await fetch(address, { method: "POST", body: new URLSearchParams([...searchParams, ["answer", "yes"]]) });
}
