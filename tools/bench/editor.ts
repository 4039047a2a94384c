/*
 * Measures the editor and the file tree with large inputs. The first opening of a file is timed
 * after a restart and set beside the bare editor in an otherwise empty page, in alternating
 * rounds. The other measurements then share the window that the last round leaves behind, one
 * after another: further files, minified JSON, and a long folder. Each relies on that window
 * already showing the project's files.
 */
import { mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { createProject } from "../../tests/support/create-project.ts";
import { startDriving } from "../../tests/support/driving.ts";
import { showProject } from "../../tests/support/show-project.ts";
import type { Measurement } from "../bench.ts";
import { editorFolder } from "../editor-plugin.ts";
import { builds } from "../find-build.mjs";
import { openBarePage } from "./support/bare-page.ts";
import { frameTime } from "./support/frame-time.ts";
import { median } from "./support/median.ts";
import { keyToCharacter, timeToText } from "./support/time-to-text.ts";
import { windowBlocks } from "./support/window-blocks.ts";

const rounds = 3;
const twoFramesMs = 34;
const lines = ".view-lines";
/**
 * The first name serves the first openings. The other eleven give one sample each as further
 * files.
 */
const names = [..."abcdefghijkl"];

/**
 * For "a" the first line declares a_0 and the last a_2999. The name with _0 is the text that tells
 * when a file is shown.
 */
const source = (name: string) =>
  Array.from(
    { length: 3_000 },
    (_, line) => `export const ${name}_${line} = (x: number) => x * ${line};\n`,
  ).join("");

/**
 * All on one line, since no indentation is asked for. The entries come to a little over 1.9
 * million characters, so the cut falls inside the array and the text ends without its closing
 * bracket.
 */
const minified = JSON.stringify(
  Array.from({ length: 26_000 }, (_, id) => ({
    id,
    name: `Item ${id}`,
    tags: ["a", "b"],
    price: { amount: id },
  })),
).slice(0, 1_900_000);

/** Files of 3,000 lines, and a folder of 10,000 entries. */
export async function measure(): Promise<readonly Measurement[]> {
  await using driving = await startDriving();
  const { application, gateway, folder } = driving;
  const { page } = application;
  await createProject(folder, {
    ...Object.fromEntries(names.map((name) => [`${name}.ts`, source(name)])),
    ".gitignore": "many\n",
    "minified.json": minified,
  });
  await mkdir(join(folder, "many"));
  // One after another, so that thousands of files are not open at once.
  for (let index = 0; index < 10_000; index++) await writeFile(join(folder, `many/entry-${index}.txt`), "");
  await page.evaluate((given) => window.orvane.saveConnection(given), {
    gatewayUrl: gateway.url,
    apiKey: gateway.key,
  });

  const first = [];
  for (let round = 0; round < rounds; round++) {
    const reference = await openInBarePage(application.displayName);
    // The restart gives each round a new window that has not loaded the editor, without which only
    // the first round would time a first opening.
    await application.restart();
    await showProject(application, folder);
    await application.page.getByRole("tab", { name: "Files" }).click();
    first.push({ reference, ours: await openFromTree(application.page, "a") });
  }
  return [
    {
      name: "first file open in the editor",
      unit: "ms",
      ours: median(first.map(({ ours }) => ours)),
      reference: median(first.map(({ reference }) => reference)),
      goal: 1.2,
    },
    ...(await measureOpenEditor(application.page)),
    ...(await measureMinified(application.page)),
    ...(await measureLongFolder(application.page)),
  ];
}

async function measureMinified(page: Page): Promise<readonly Measurement[]> {
  // The text can show before the editor is done with the file, so the extra second catches blocks
  // that come later.
  const opening = await windowBlocks(page, async () => {
    await entry(page, "minified.json").click();
    await page.locator(lines).getByText("Item 0").first().waitFor();
    await page.waitForTimeout(1_000);
  });
  const typing = await windowBlocks(page, async () => {
    // No click comes before this: the keys go to the file that was just opened.
    await page.keyboard.type("hello", { delay: 100 });
    await page.waitForTimeout(1_000);
  });
  const row = { unit: "ms", goal: 100 } as const;
  return [
    { name: "longest block: opening minified JSON of 1.9 MB", ours: opening.longestMs, ...row },
    { name: "longest block: typing into it", ours: typing.longestMs, ...row },
  ];
}

const entry = (page: Page, name: string) => page.getByRole("treeitem", { name, exact: true });

const openFromTree = (page: Page, name: string) =>
  timeToText(page, lines, `${name}_0`, () => entry(page, `${name}.ts`).click());

async function openInBarePage(display: string): Promise<number> {
  await using bare = await openBarePage(display, editorFolder(builds));
  // JSON.stringify turns the source into a quoted literal with its line breaks escaped, so it can
  // stand inside the script's text.
  const open = `(async () => {
    document.body.innerHTML = '<link rel="stylesheet" href="/editor.css"><div style="width: 1256px; height: 790px">';
    const { editor } = await import("/editor.js");
    editor.create(document.querySelector("div"), { value: ${JSON.stringify(source("a"))}, language: "typescript" });
  })()`;
  // The await is needed. Without it the bare page would be disposed of on return, before the time
  // is known.
  return await timeToText(bare.page, lines, "a_0", () => bare.page.evaluate(open));
}

async function measureOpenEditor(page: Page): Promise<readonly Measurement[]> {
  const further = [];
  // Leaves out "a", which the last round has already opened. The second before each opening lets
  // the previous file's work settle.
  for (const name of names.slice(1)) {
    await page.waitForTimeout(1_000);
    further.push(await openFromTree(page, name));
  }
  return [
    { name: "a further file in the editor", unit: "ms", ours: median(further), goal: 100 },
    {
      name: "key to character in the editor",
      unit: "ms",
      ours: await keyToCharacter(page, lines),
      goal: twoFramesMs,
    },
  ];
}

async function measureLongFolder(page: Page): Promise<readonly Measurement[]> {
  // This click expands the folder for the first time, so the time includes reading its 10,000
  // entries.
  const ours = await timeToText(page, '[role="tree"]', "entry-0", () => entry(page, "many").click());
  const scroll = async () => {
    // The pointer is still on the folder's row from the click, so the wheel scrolls the tree, by
    // up to 24,000 pixels.
    for (let step = 0; step < 100; step++) {
      await page.mouse.wheel(0, 240);
      await page.waitForTimeout(16);
    }
  };
  return [
    { name: "a folder of 10,000 entries, with its listing", unit: "ms", ours, goal: 300 },
    await frameTime(page, "scrolling 10,000 entries of the tree", scroll),
  ];
}
