/*
 * Four copies of the application are started together in a fresh home folder that holds data under
 * the earlier name. Three have to end by themselves with code 0 and one has to stay with a single
 * window. The test then compares the combined output and the copied folder with what one single
 * takeover would leave.
 */
import { spawn } from "node:child_process";
import { mkdir, mkdtemp, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test } from "vitest";
import { runChild } from "../src/shared/node/run-child.ts";
import { ensureBuilt } from "../tools/build.ts";
import { endingWithUs } from "./support/ending-with-us.ts";
import { hideAgents } from "./support/hide-agents.ts";
import { endProgram } from "./support/private-bus.ts";
import { openPrivateDisplay } from "./support/private-display.ts";

test("several starts at once open one window and take the earlier application's data over once", async () => {
  const [{ main }, display, home] = await Promise.all([
    ensureBuilt(),
    openPrivateDisplay(),
    mkdtemp(join(tmpdir(), "home-")),
  ]);
  onTestFinished(display.close);
  const configuration = join(home, ".config");
  const earlier = join(configuration, "Orvane");
  await mkdir(join(earlier, "threads"), { recursive: true });
  // Copying 300 files takes a while, which gives the starts a chance to overlap with it.
  const threads = [...Array(300).keys()].map((number) => `${number}.json`);
  for (const name of threads) await writeFile(join(earlier, "threads", name), "{}");
  await writeFile(join(earlier, "settings.json"), JSON.stringify({ uiZoom: 110, encryptedKey: "sealed" }));

  // All starts share this home, runtime folder and display, so they can meet each other.
  const env = { ...(await hideAgents(home)), XDG_RUNTIME_DIR: home, DISPLAY: display.name };
  const start = () => {
    const child = spawn(...endingWithUs(process.execPath, [main]), {
      env,
      stdio: ["ignore", "pipe", "pipe"],
    });
    onTestFinished(() => endProgram(child));
    const told: string[] = [];
    for (const stream of [child.stdout, child.stderr]) stream?.on("data", (text) => told.push(String(text)));
    return { child, told };
  };
  const starts = Array.from({ length: 4 }, start);
  // exitCode is null while a process is running, so the survivor is not in this list.
  const ended = () => starts.filter(({ child }) => child.exitCode !== null);
  await expect.poll(() => ended().map(({ child }) => child.exitCode)).toEqual([0, 0, 0]);

  const findWindows = async () => {
    const { stdout } = await runChild("xdotool", ["search", "--onlyvisible", "--name", "^Tavrino$"], { env });
    // Empty output would split into one empty string, which the filter drops, so no window counts
    // as 0.
    return String(stdout).trim().split("\n").filter(Boolean);
  };
  await expect.poll(findWindows).toHaveLength(1);
  // The output of all four together must be this one line: a second copy or any other message
  // would show up here.
  expect(starts.map(({ told }) => told.join("")).join("")).toBe(
    `Copied the data folder from ${earlier} to ${join(configuration, "Tavrino")}\n`,
  );
  // No half-finished copy may remain under a similar name.
  expect((await readdir(configuration)).filter((name) => /orvane|tavrino/i.test(name)).sort()).toEqual([
    "Orvane",
    "Tavrino",
  ]);
  expect((await readdir(join(configuration, "Tavrino/threads"))).sort()).toEqual([...threads].sort());
  const settings = JSON.parse(await readFile(join(configuration, "Tavrino/settings.json"), "utf8"));
  // The zoom is carried over, but the encrypted key is not.
  expect(settings).toMatchObject({ uiZoom: 110, encryptedKey: null });
});
