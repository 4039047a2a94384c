/*
 * Drives the quick chat, telemetry, announcements and dictation through the real windows, while
 * the gateway gives prepared answers. The tests share one application and depend on their order:
 * the first sets the shortcut, signs in and adds the projects "shop" and "blog", and the dictation
 * test looks for a task that the telemetry test has made. Page content is read through Playwright,
 * but whether the quick chat is shown is asked of the X server.
 */
import { existsSync } from "node:fs";
import { writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Locator, Page } from "playwright-core";
import { expect } from "vitest";
import { describeModel, syntheticModel } from "../src/main/core/dictation/testing/synthetic-model.ts";
import { openFileServer } from "../src/main/core/testing/file-server.ts";
import { closedGate } from "../tools/gateway/gate.ts";
import { findBarriers } from "./support/accessibility.ts";
import type { Application } from "./support/application.ts";
import { messageBox } from "./support/connected-test.ts";
import { createProject } from "./support/create-project.ts";
import { browserThatHears } from "./support/fake-microphone.ts";
import { test } from "./support/test.ts";
import { waitFor } from "./support/wait-for.ts";
import { x11Programs } from "./support/x11-programs.ts";

const telemetryPath = "/api/v1/telemetry/desktop";
const spoken = "Fix the failing test";

/**
 * With exact, "New" doesn't match "New task". Playwright ignores the option for a regular
 * expression, so those names carry their own anchors.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole("button", { name, exact: true });
const command = (text: string) => ({ toolCalls: [{ name: "run_commands", input: { commands: [text] } }] });

const xdotool = (application: Application, ...args: string[]) =>
  x11Programs(application.displayName).run("xdotool", ...args);
/**
 * Has to be the combination that the first test sets as quickChatShortcut. It goes through the X
 * server, not to a page, as a key press by Playwright would.
 */
const pressShortcut = (application: Application) => xdotool(application, "key", "ctrl+alt+q");

/**
 * The page exists while its window is hidden too, so later tests can fetch it before they press
 * the shortcut.
 */
const quickWindow = (application: Application) =>
  waitFor("the quick chat", () => application.windows().find((page) => page.url().endsWith("quick=1")));

/** Asks the X server: a page that is being driven always believes that it is shown and has the focus. */
const isShown = (application: Application) =>
  expect.poll(() => xdotool(application, "getwindowfocus", "getwindowname")).toContain("Quick Chat");
/**
 * Searches visible windows instead of asking for the focus, which a window can lose while it is
 * still shown. No output means that none was found.
 */
const isHidden = (application: Application) =>
  expect.poll(() => xdotool(application, "search", "--onlyvisible", "--name", "Quick Chat")).toBe("");

test("a quick chat that was opened before signing in works afterwards", async ({ application, gateway }) => {
  const { page } = application;
  await page.evaluate(() => window.orvane.setPreferences({ quickChatShortcut: "Control+Alt+Q" }));
  await expect.poll(() => xdotool(application, "getwindowfocus", "getwindowname")).toBe("Tavrino");
  await page.evaluate(() => window.orvane.toggleQuickWindow());
  const quick = await quickWindow(application);
  await isShown(application);
  await button(quick, "Add a project in the main window").waitFor();
  await messageBox(quick).fill("What is in the shop?");
  await messageBox(quick).press("Enter");
  await quick.getByText("Sign in from the main window first.").waitFor();
  // The same call succeeds from the main window. From the quick chat this change of mode is
  // refused.
  await expect(quick.evaluate(() => window.orvane.setPreferences({ mode: "full" }))).rejects.toThrow(
    "did not come from",
  );
  await quick.keyboard.press("Escape");
  await isHidden(application);

  const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
  await page.evaluate((given) => window.orvane.saveConnection(given), connection);
  for (const name of ["shop", "blog"]) {
    await createProject(join(application.bus.folder, name), { "a.txt": "one\n" });
    await application.pickFile(join(application.bus.folder, name));
    await page.evaluate(() => window.orvane.addProject());
  }
  // Only the main window is reloaded. The quick chat keeps the page it had before signing in, and
  // must notice the connection and the projects by itself.
  await page.reload();
  await pressShortcut(application);
  await isShown(application);
  await button(quick, "Model: Auto").waitFor();
  gateway.answer({ text: "One **file**." }, { text: "It says one." });
  // Nothing is typed here: the question that was refused before signing in is still in the message
  // box, and Enter sends it.
  await quick.keyboard.press("Enter");
  await quick.getByText("One file.").waitFor();
  await messageBox(quick).fill("And in it?");
  await button(quick, "Send").click();
  await quick.getByText("It says one.").waitFor();
  // The page has to show a message of its own for this failure; the test looks for that instead of
  // the body given here.
  gateway.answer({ status: 502, body: "fetch failed (connect ECONNREFUSED)" });
  await messageBox(quick).fill("And now?");
  await button(quick, "Send").click();
  await quick.getByText("Could not reach the gateway.").waitFor();

  await button(quick, "Open task").click();
  await isHidden(application);
  await page.getByRole("article").getByText("It says one.").waitFor();
});

test("a task runs in the chosen project, and its approvals show all of a command", async ({
  application,
  gateway,
}) => {
  const quick = await quickWindow(application);
  await pressShortcut(application);
  await isShown(application);
  await button(quick, "New").click();
  await button(quick, /^Mode: /).click();
  await quick.getByRole("option", { name: /Ask permission/ }).click();
  await button(quick, /^Project: /).click();
  // Escape hides the whole window when no list is open. Here it may close just the list, or the
  // next click would find nothing.
  await quick.getByRole("listbox").press("Escape");
  await button(quick, /^Project: /).click();
  await quick.getByRole("option", { name: /^blog/ }).click();

  // The 90 repetitions add 270 characters, which push the end of the command out of the short
  // view. With -c, touch creates no file, so "approved" comes from the second command alone.
  // U+202E would reverse the display of what follows it, and must be spelled out.
  const long = `touch approved ${"-c ".repeat(90)}x\u202e; touch approved`;
  // One answer per request: the long command, then after its approval the deletion, then the
  // closing text.
  gateway.answer(command(long), command("git clean -fd"), { text: "Left it." });
  await messageBox(quick).fill("Make a file, then tidy up");
  await messageBox(quick).press("Enter");
  await button(quick, "…").click();
  await quick.getByText("x‹U+202E›; touch approved").waitFor();
  expect(await findBarriers(quick, application.page)).toEqual([]);
  await button(quick, "Approve once").click();
  await quick.getByText(/Nothing is deleted unless you press Delete\./).waitFor();
  // The second half of a double click.
  await button(quick, "Delete").dispatchEvent("click", { detail: 2 });
  await button(quick, "Don't delete").click();
  await quick.getByText("Left it.").waitFor();
  // Shows two things: the part of the command after the semicolon ran, and it ran in the chosen
  // project.
  expect(existsSync(join(application.bus.folder, "blog", "approved"))).toBe(true);

  // An answer that never comes keeps the task running until Stop is pressed.
  gateway.answer({ waitMs: Number.POSITIVE_INFINITY });
  // Taken before the message is sent, so the request can't slip by unnoticed.
  const asked = gateway.nextRequest();
  await messageBox(quick).fill("Go on");
  await messageBox(quick).press("Enter");
  await asked;
  await button(quick, "Stop").click();
  await expect.poll(() => messageBox(quick).evaluate((box) => box === document.activeElement)).toBe(true);
  await pressShortcut(application);
  await isHidden(application);
});

test("an answer is unread only when it came while the quick chat was hidden", async ({
  application,
  gateway,
}) => {
  const quick = await quickWindow(application);
  await pressShortcut(application);
  await isShown(application);
  // Starts a new chat for every question, so each becomes a task of its own, listed below under
  // the question as its title.
  const ask = async (question: string) => {
    await button(quick, "New").click();
    await messageBox(quick).fill(question);
    await messageBox(quick).press("Enter");
  };
  gateway.answer({ text: "Read at once." });
  await ask("Seen");
  await quick.getByText("Read at once.").waitFor();
  // Send is back once the answer has ended. Without this wait the end might fall into the next
  // step.
  await button(quick, "Send").waitFor();

  // The gate separates the text of the answer from its end: the text arrives in view, the window
  // is hidden, and then the answer is allowed to finish.
  const hidden = closedGate();
  gateway.answer({ text: "Still writing.", endsAfter: hidden.opened });
  await ask("Unseen");
  await quick.getByText("Still writing.").waitFor();
  await pressShortcut(application);
  await isHidden(application);
  hidden.open();
  const unread = () =>
    application.page.evaluate(async () => {
      const threads = await window.orvane.listThreads();
      return threads.filter((thread) => thread.unread).map(({ title }) => title);
    });
  // The whole list is compared, so "Seen" must be missing from it as well.
  await expect.poll(unread).toEqual(["Unseen"]);
});

test("telemetry sends nothing until it is accepted, and then nothing of the person's", async ({
  application,
  gateway,
}) => {
  const uploads = () => gateway.requests.filter(({ path }) => path === telemetryPath).map(({ body }) => body);
  // A start and the end of a session are both reported once telemetry is accepted. Here neither
  // may cause an upload.
  await application.restart();
  expect(uploads()).toEqual([]);

  const { page } = application;
  await page
    .getByRole("region", { name: /usage data/i })
    .getByRole("button")
    .first()
    .click();
  await expect.poll(uploads).toHaveLength(1);
  // The word "secret" goes into the instructions, the question and the answer, so a single search
  // finds whichever of them leaks into an upload.
  await page.evaluate(() => window.orvane.setPreferences({ customInstructions: "secret habits" }));
  await button(page, "New task").first().click();
  gateway.answer({ text: "A secret answer." });
  await messageBox(page).fill("A secret question");
  await button(page, "Send").click();
  await page.getByText("A secret answer.").waitFor();
  // The task has to be over before the restart, or its outcome would not be "done".
  await button(page, "Stop").waitFor({ state: "detached" });
  await application.restart();

  const sent = JSON.stringify(uploads());
  for (const part of [
    "app_started",
    '"feature":"settings"',
    '"key":"customInstructions"',
    '"outcome":"done"',
    "app_session_ended",
  ]) {
    expect(sent).toContain(part);
  }
  // The slash rules out file paths and web addresses of every kind. The names of both projects and
  // the gateway's key are searched for too.
  expect(sent).not.toMatch(new RegExp(`secret|shop|blog|/|${gateway.key}`));
});

test("a new version and a special day are announced until they are dismissed", async ({
  application,
  gateway,
}) => {
  gateway.service.release = { version: "99.0.0" };
  gateway.service.logos["v=1"] = '<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 4 1"></svg>';
  // The query "v=1" is the key under which the picture was stored above.
  const logo = { light: "/api/v1/public/theme/logo?v=1" };
  // The period from 2020 to 2999 makes the theme current on whatever day the test runs.
  gateway.service.theme = {
    id: "a",
    preset: "newYear",
    effect: "snow",
    startsAt: "2020",
    endsAt: "2999",
    logo,
  };
  await application.restart();
  const { page } = application;
  await page.getByText("Happy New Year from Tavrino!").waitFor();
  await page.getByRole("img", { name: "Tavrino" }).waitFor();
  await page.locator("canvas").waitFor();
  await page.getByText("Tavrino 99.0.0 is available.").waitFor();
  expect(await findBarriers(page)).toEqual([]);

  // In a low window the strips scroll, and leave the message box where it can be seen.
  const column = page.getByRole("main");
  // A part with y 200 and height 70 ends at 270. One without a box counts as 0.
  const bottom = async (part: Locator) => {
    const { y = 0, height = 0 } = (await part.boundingBox()) ?? {};
    return y + height;
  };
  await column.evaluate((element) => element.style.setProperty("height", "270px"));
  expect(await bottom(messageBox(page))).toBeLessThan(await bottom(column));
  await column.evaluate((element) => element.style.removeProperty("height"));
  await button(page, "Hide greeting").click();
  await page.getByText("Happy New Year from Tavrino!").waitFor({ state: "detached" });

  await button(page, "Hide this update").click();
  await page.getByRole("menuitem", { name: "File" }).click();
  // Dismissing the strip doesn't make the application forget the version: a check from the menu
  // still leads to the setup page.
  await page.getByRole("menuitem", { name: "Check for Updates…" }).click();
  expect(await application.openedAddress()).toBe(`${gateway.url}/setup`);
  // The gateway serves the next test as well, which would otherwise start with the greeting.
  gateway.service.theme = null;
});

/** Lets the test ask whether the microphone is open. */
const watchMicrophone = `{
  const tracks = [];
  const open = navigator.mediaDevices.getUserMedia.bind(navigator.mediaDevices);
  navigator.mediaDevices.getUserMedia = async (wanted) => {
    const stream = await open(wanted);
    tracks.push(...stream.getTracks());
    return stream;
  };
  window.isMicrophoneOpen = () => tracks.some((track) => track.readyState === "live");
}`;

test("speech is put at the caret or sent, and the microphone is open only meanwhile", async ({
  application,
  gateway,
}) => {
  const { folder } = application.bus;
  await using server = await openFileServer();
  const model = syntheticModel(spoken);
  server.files.set("model", model);
  const source = { url: server.url, models: { fast: describeModel("model", model) } };
  await writeFile(join(folder, "models.json"), JSON.stringify(source));
  // Both variables are read by a new process, hence the restart after them.
  application.env.TAVRINO_TEST_SPEECH_MODELS = join(folder, "models.json");
  application.env.TAVRINO_BROWSER = await browserThatHears(folder, spoken);
  await application.restart();
  const { page } = application;
  // Belongs after the restart, which brings a new page, and before the first dictation, since
  // tracks opened earlier wouldn't be recorded.
  await page.evaluate(watchMicrophone);
  const isMicrophoneOpen = () => page.evaluate("isMicrophoneOpen()");
  const microphone = button(page, /^Dictate/);
  const listening = button(page, /^Listening/);
  /** Waits until the button has glowed for speech, and has recorded long enough for the engine. */
  const speak = async () => {
    const level = () => listening.evaluate((element) => Number(element.style.getPropertyValue("--level")));
    await expect.poll(level).toBeGreaterThan(0.1);
    // The timer counts from 0:02 on; the lookahead turns away 0:00 and 0:01.
    await listening.getByText(/^0:(?!0[01])/).waitFor();
  };
  const otherTask = page.getByRole("navigation").getByText("A secret question");
  await otherTask.waitFor();
  await button(page, "New task").first().click();

  // The download halts at 50%, where the button that shows the progress also cancels it. Without
  // the interruption it could finish before the click.
  server.interruptions.set("model", "silence");
  await microphone.click();
  await button(page, "Download (60 MB)").click();
  await button(page, "Downloading speech model… 50%").click();
  await page.getByText("The download was cancelled.").waitFor();
  server.interruptions.clear();
  await microphone.click();
  await button(page, "Download (60 MB)").click();
  await page.getByText("Speech model ready.").waitFor();

  await messageBox(page).fill("abcd");
  // Puts the caret between "b" and "c". The spoken words land there with a space on either side,
  // so "abcd" becomes "ab Fix the failing test cd".
  await messageBox(page).evaluate((box: HTMLTextAreaElement) => box.setSelectionRange(2, 2));
  await microphone.press("Space");
  await speak();
  expect(await isMicrophoneOpen()).toBe(true);
  // Sent to whatever has the focus, so the button must have kept it while its name changed from
  // Dictate to Listening.
  await page.keyboard.press("Space");
  await expect.poll(() => messageBox(page).inputValue()).toBe(`ab ${spoken} cd`);
  // Not polled: the microphone must already be closed when the text appears.
  expect(await isMicrophoneOpen()).toBe(false);
  await messageBox(page).fill("");

  // Two ways to abandon a recording. The second also switches to the other task, in which the rest
  // of the test takes place.
  for (const leave of [() => page.keyboard.press("Escape"), () => otherTask.click()]) {
    await microphone.press("Enter");
    await listening.waitFor();
    await leave();
    await listening.waitFor({ state: "detached" });
    expect(await isMicrophoneOpen()).toBe(false);
  }

  gateway.answer({ text: "It passes now." });
  await button(page, /^Speak/).press("Enter");
  await speak();
  // Typed during the recording. The spoken message is sent on its own, and this draft must neither
  // go with it nor be lost.
  await messageBox(page).fill("typed meanwhile");
  await listening.click();
  await page.getByText("It passes now.").waitFor();
  await page.getByRole("article").getByText(spoken, { exact: true }).waitFor();
  expect(await messageBox(page).inputValue()).toBe("typed meanwhile");
});
