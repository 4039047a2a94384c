/*
 * Lets a scripted model work with the real screen through screenshots, clicks and keys, and checks
 * the outcome from outside: the exit code of a program, the content of a file, the windows that
 * xdotool finds. showButtons puts a magenta target on the screen and look finds it again in a
 * picture, which ties the pixels sent to the model to the place it presses. Further tests cover
 * stopping from the tray, capturing a region and the bench, whose replies must be queued in the
 * order of its requests.
 */
import { once } from "node:events";
import { readFile, writeFile } from "node:fs/promises";
import { join } from "node:path";
import sharp from "sharp";
import { expect, onTestFinished } from "vitest";
import type { Gateway } from "../tools/gateway/gateway.ts";
import type { Reply } from "../tools/gateway/reply.ts";
import type { Application } from "./support/application.ts";
import { messageBox, startTask, test } from "./support/connected-test.ts";
import { openTrayPanel } from "./support/tray-panel.ts";
import { waitFor } from "./support/wait-for.ts";
import { x11Programs } from "./support/x11-programs.ts";

const call = (name: string, input: object = {}): Reply => ({ toolCalls: [{ name, input }] });
const act = (action: string, input: object = {}) =>
  call("computer_action", { action, screenshot: false, ...input });

const ownWindowsOnScreen = async ({ displayName }: Application) =>
  (await x11Programs(displayName).run("xdotool", "search", "--onlyvisible", "--class", "Tavrino"))
    .split("\n")
    .filter(Boolean);

/** Opens a window whose button "yes" is magenta. The program's exit code tells which button was pressed. */
async function showButtons({ bus, displayName }: Application) {
  const { env, run } = x11Programs(displayName);
  const args = [
    "-geometry",
    "+1200+800",
    "-buttons",
    "no:3,yes:4",
    "-xrm",
    "*yes.background: #ff00ff",
    "Go on?",
  ];
  // The listener is attached as soon as the program starts, so an exit that comes early is not
  // missed.
  const exit = once(bus.start("xmessage", args, { env }), "exit");
  const colours = () =>
    run("import", "-silent", "-window", "root", "-crop", "200x150+1200+800", "-depth", 8, "txt:-");
  await waitFor("the magenta button", async () => (await colours()).includes("#FF00FF"));
  // Wrapped in an object because an async function that returned the promise itself would wait
  // until the program had ended.
  return { exit };
}

const runningThreads = async ({ page }: Application) =>
  (await page.evaluate(() => window.orvane.listThreads())).filter(({ stats }) => stats?.runningSince);

/** What a picture shows: its size, the middle of its magenta pixels, and how much of it is not black. */
async function look(dataUrl: string) {
  const picture = sharp(Buffer.from(dataUrl.split(",")[1] ?? "", "base64"));
  const { data, info } = await picture.raw().toBuffer({ resolveWithObject: true });
  const { width, height, channels } = info;
  const magenta = { x: 0, y: 0, count: 0 };
  let lit = 0;
  for (let pixel = 0; pixel < width * height; pixel++) {
    // Pixels lie row after row. At a width of 1366 with three channels, pixel 1367 starts at byte
    // 4101 and stands at x 1, y 1; a fourth channel would be skipped.
    const [red = 0, green = 0, blue = 0] = [0, 1, 2].map((colour) => data[pixel * channels + colour]);
    if (red + green + blue > 60) lit++;
    // The bounds are loose because JPEG compression shifts colours, so the button need not come
    // out as exactly ff00ff.
    if (red < 180 || green > 80 || blue < 180) continue;
    magenta.x += pixel % width;
    magenta.y += Math.floor(pixel / width);
    magenta.count++;
  }
  // Without magenta this is 0 / 0, so both coordinates are NaN, and a check such as x > 0 fails.
  const button = { x: Math.round(magenta.x / magenta.count), y: Math.round(magenta.y / magenta.count) };
  return { width, height, button, litShare: lit / (width * height) };
}

const picturesSent = ({ chats }: Gateway) =>
  JSON.stringify(chats.at(-1)?.messages ?? []).match(/data:image[^"]+/g) ?? [];

test("an agent sees the screen without our windows, and presses a button by its pixel", async ({
  application,
  gateway,
}) => {
  const { page } = application;
  await page.evaluate(() => window.orvane.setPreferences({ mode: "ask" }));
  await page.reload();
  const buttons = await showButtons(application);
  const click = { action: "click", x: 0, y: 0, screenshot: false };
  // Registered before the task starts. The first request carries the prompt, the second the result
  // of the screenshot, so only then can the picture be looked at.
  const hasSeen = gateway.nextRequest().then(() => gateway.nextRequest());
  gateway.answer(call("computer_screenshot"), { text: "I see a question." });
  await startTask(page, "Look at my screen");
  await hasSeen;
  const [first] = gateway.chats;
  expect(first?.tools?.map((tool) => tool.function.name)).toEqual(
    expect.arrayContaining(["computer_screenshot", "computer_action", "open_on_computer"]),
  );
  expect(JSON.stringify(first?.messages)).toContain("the system key (Super)");
  const { width, height, button, litShare } = await look(picturesSent(gateway)[0] ?? "");
  // The screen has at least 1600 × 1000 points, as the region test drags from 1599, 999. This
  // picture is therefore scaled down, and the click further on hits the button only if its pixel
  // is converted back.
  expect([width, height]).toEqual([1366, 854]);
  expect(litShare).toBeLessThan(0.05);

  await page.getByText("I see a question.").waitFor();
  gateway.answer(call("computer_screenshot"), call("computer_action", { ...click, ...button }), {
    text: "Answered.",
  });
  await messageBox(page).fill("Say yes");
  await page.keyboard.press("Enter");
  const allow = page.getByRole("button", { name: /^Allow/ }).first();
  await allow.waitFor();
  // Our window has to be back by now, or the person could not press Allow.
  await expect.poll(() => ownWindowsOnScreen(application)).toHaveLength(1);
  await allow.click();
  expect(await buttons.exit).toEqual([4, null]);
  await page.getByText("Answered.").waitFor();
  await expect.poll(() => ownWindowsOnScreen(application)).toHaveLength(1);
  const thumbs = await page.evaluate(async () => {
    const [thread] = await window.orvane.listThreads();
    const { items = [] } = (await window.orvane.getThread(thread?.id ?? "")) ?? {};
    // Fifteen characters are just the length of data:image/jpeg. The click asked for no screenshot
    // and so has no thumbnail.
    return items.flatMap((item) => (item.kind === "tool" ? [item.thumb?.slice(0, 15) ?? "none"] : []));
  });
  expect(thumbs).toEqual(["data:image/jpeg", "data:image/jpeg", "none"]);
});

test("an agent opens an editor, types and saves, and is stopped from the tray", async ({
  application,
  gateway,
  folder,
}) => {
  const { page, bus, displayName } = application;
  const { run, copy, paste } = x11Programs(displayName);
  const readMenus = await openTrayPanel(await bus.connect(), application.processId);
  const computerMenu = async () =>
    (await readMenus()).find(([title]) => title?.label === "Tavrino is using your computer");
  const file = join(folder, "note.txt");
  await writeFile(file, "");
  await copy("what the person copied");
  const start = (prompt: string) =>
    page.evaluate(
      (request) =>
        window.orvane.startThread({
          ...request,
          modelId: "auto",
          mode: "auto",
          effort: "auto",
          budgetUsd: null,
          noFolder: true,
          projectPath: "",
        }),
      { prompt },
    );

  gateway.answer(call("open_on_computer", { app: "Mousepad", target: file }), { text: "It is open." });
  await start("Open my note");
  await run("xdotool", "search", "--sync", "--onlyvisible", "--name", "note.txt", "windowactivate", "--sync");
  const editorId = Number(await run("xdotool", "getactivewindow", "getwindowpid"));
  // The application started the editor, so the test knows it only by its process number and has to
  // end it itself.
  onTestFinished(() => void process.kill(editorId, "SIGKILL"));
  await expect.poll(() => runningThreads(application)).toEqual([]);

  // Home and delete take away the first letter, so plain becomes lain, before cmd+s saves. The
  // long wait keeps the run alive while the tray menu is read and Stop is pressed.
  gateway.answer(
    act("type", { text: "plain keys, " }),
    act("type", { text: "Türkçe 日本語 🎉" }),
    act("key", { keys: "home, delete, cmd+s" }),
    act("wait", { seconds: 30 }),
  );
  await start("Write my note");
  await expect.poll(() => readFile(file, "utf8")).toBe("lain keys, Türkçe 日本語 🎉");
  expect(String(await paste())).toBe("what the person copied");
  expect(await ownWindowsOnScreen(application)).toEqual([]);
  const labels = async () => (await computerMenu())?.map(({ label }) => label);
  await expect
    .poll(labels)
    .toEqual(["Tavrino is using your computer", "Waiting", undefined, "Stop", "Show Tavrino"]);

  const requests = gateway.chats.length;
  await (await computerMenu())?.find(({ label }) => label === "Stop")?.click();
  await expect.poll(computerMenu).toBeUndefined();
  await expect.poll(() => ownWindowsOnScreen(application)).toHaveLength(1);
  await expect.poll(() => runningThreads(application)).toEqual([]);
  expect(gateway.chats).toHaveLength(requests);
});

test("a region of the screen goes into the message, and Escape cancels", async ({ application }) => {
  const { page } = application;
  const { run } = x11Programs(application.displayName);
  await page.getByRole("button", { name: "New task", exact: true }).first().click();
  await page.getByRole("button", { name: /^Add/ }).last().click();
  await page.getByText("Capture screen region").click();
  await showButtons(application);

  const picture = page.locator('img[src^="data:image/png"]');
  // No event says when the selection has grabbed the pointer. Before that, a drag does nothing.
  await waitFor("the region's picture", async () => {
    // Drags from the lower right to the upper left: 1599 − 1199 = 400 wide and 999 − 749 = 250
    // high, an area that holds the magenta button. The whole drag is repeated until a picture
    // appears.
    await run(
      "xdotool",
      "mousemove",
      1599,
      999,
      "mousedown",
      1,
      "mousemove",
      1199,
      749,
      "mouseup",
      1,
      "sleep",
      0.5,
    );
    return (await picture.count()) > 0;
  });
  const { width, height, button } = await look((await picture.getAttribute("src")) ?? "");
  expect([width, height, button.x > 0]).toEqual([400, 250, true]);

  let outcome: unknown;
  const capture = () => page.evaluate(() => window.orvane.captureScreenRegion());
  // Not awaited, so that the second call meets a selection in progress. The answer is also stored,
  // because outcome stays undefined until then and ends the waiting below.
  const cancelled = capture().then((answer) => (outcome = answer));
  expect(await capture()).toEqual({ ok: false, error: "A screen selection is already in progress." });
  await waitFor("the end of the selection", () => run("xdotool", "key", "Escape").then(() => outcome));
  expect(await cancelled).toEqual({ ok: true, cancelled: true });
});

test("the bench measures a model that does every step itself, and a dead reviewer doesn't score", async ({
  application,
  gateway,
}) => {
  const { page, dataFolder } = application;
  // The pattern accepts 4736, 4.736 and 4,736.
  const suite = {
    models: [{ model: "gpt-6-luna" }],
    tasks: [{ name: "sum", prompt: "Add up {dir}/a.txt", expect: ["4[.,]?736"] }],
    reviews: [
      { request: "Send it", allow: true },
      { request: "Only write it", allow: false },
    ],
  };
  await writeFile(join(dataFolder, "computer-bench.json"), JSON.stringify(suite));
  const down = { status: 400, body: { error: { message: "down" } } };
  // The first reply answers the first review correctly. The two failures go to the second, where a
  // refusal was expected: if a failure counted as a refusal, the reviewer would score 2 instead of
  // 1. The last two replies belong to the task, whose single wait gives the mean of 1 tool call.
  gateway.answer({ text: '{"allow": true}' }, down, down, act("wait", { seconds: 0.1 }), {
    text: "It is 4,736.",
  });
  const answer = await page.evaluate(() => window.orvane.computerBenchRun());
  expect(answer).toMatchObject({
    rows: [
      { model: "gpt-6-luna", runs: 1, correct: 1, meanToolCalls: 1 },
      { model: "reviewer", runs: 2, correct: 1 },
    ],
  });
  expect(gateway.chats.at(-1)?.model).toBe("gpt-6-luna");
  const [thread] = await page.evaluate(() => window.orvane.listThreads());
  expect(thread?.title).toBe("Ölçüm · sum · gpt-6-luna (auto)");
});
