/*
 * Starts the application with a monitor module preloaded and takes the longest block in three
 * phases: a first run in a long thread, streaming into that thread, and the first snapshot of a
 * large repository. Each phase goes through longestBlock, which signals the application's process
 * before the work and reads a number from a shared file after it. The phases must keep their
 * order: the second one measures the answer that the first one started, and stops that thread
 * before the third sends its message.
 */
import { mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { pathToFileURL } from "node:url";
import { Application } from "../../tests/support/application.ts";
import { waitFor } from "../../tests/support/wait-for.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";
import { makeLargeRepository } from "./support/large-repository.ts";

const goal = 30;
const streamingMs = 8_000;

/** How long the main process is blocked by the largest inputs. Nothing can be stopped during a block. */
export async function measure(): Promise<readonly Measurement[]> {
  const folder = await mkdtemp(join(tmpdir(), "blocks-"));
  const file = join(folder, "longest");
  const monitor = pathToFileURL(join(import.meta.dirname, "support/longest-block.mjs"));
  // The path travels in the module's URL, since the module runs in the application's process while
  // this one reads the file.
  monitor.searchParams.set("file", file);
  const [project, gateway] = await Promise.all([makeLargeRepository(), Gateway.open()]);
  const application = await Application.start([`--import=${monitor}`]);
  const longestBlock = async (work: () => Promise<unknown>) => {
    // The signal must come before the work and the read after it. The 400 ms leave the monitor
    // time to write its number.
    process.kill(application.processId, "SIGUSR2");
    await work();
    await wait(400);
    return Number(await readFile(file, "utf8"));
  };
  const send = (threadId: string) =>
    application.page.evaluate(
      (id) => window.orvane.sendMessage({ threadId: id, prompt: "Go on", mode: "ask" }),
      threadId,
    );
  try {
    const { dataFolder } = application;
    const connection = { gatewayUrl: gateway.url, apiKey: gateway.key };
    await application.page.evaluate((given) => window.orvane.saveConnection(given), connection);
    // 1,500 turns of two items each make the 3,000 items that the rows name. The files are in
    // place before the restart, so the application starts with them.
    await writeFile(join(dataFolder, "threads/long.json"), storedThread("long", folder, 1_500));
    await writeFile(join(dataFolder, "threads/large.json"), storedThread("large", project, 1));
    await writeFile(join(dataFolder, "threads/short.json"), storedThread("short", folder, 1));
    await application.restart();

    // The first session loads code, which is not measured here.
    gateway.answer({ text: "Done." });
    // The wait for the request is set up before the message goes out, so that a quick request
    // cannot slip past it.
    await Promise.all([gateway.nextRequest(), send("short")]);
    await wait(2_000);

    // 20,000 times five characters is an answer of 100,000, slow enough to go on into the
    // streaming phase.
    gateway.answer({ text: "word ".repeat(20_000), pieceMs: 15 });
    const opening = await longestBlock(async () => {
      await Promise.all([gateway.nextRequest(), send("long")]);
      await wait(2_000);
    });
    const streaming = await longestBlock(async () => {
      await wait(streamingMs);
      // The thread is stopped inside the measured span, so the cost of stopping counts as well.
      await application.page.evaluate(() => window.orvane.stopThread("long"));
      await wait(2_000);
    });

    gateway.answer({ text: "Done." });
    // A missing thread or an item without a finished run gives a falsy value, and the polling goes
    // on.
    const hasSnapshot = () =>
      application.page.evaluate(async () =>
        (await window.orvane.getThread("large"))?.items.some(
          (item) => item.kind === "user" && item.run?.after,
        ),
      );
    const snapshot = await longestBlock(async () => {
      await send("large");
      await waitFor("the snapshot", hasSnapshot);
    });
    return [
      { name: "longest block: first run in a task of 3,000 items", unit: "ms", ours: opening, goal },
      { name: "longest block: streaming into 3,000 items", unit: "ms", ours: streaming, goal },
      { name: "longest block: first snapshot of 50,000 files", unit: "ms", ours: snapshot, goal },
    ];
  } finally {
    await application.close();
    await gateway.close();
    // The folders go last, after the application that works in them has closed.
    await Promise.all([folder, project].map((path) => rm(path, { recursive: true, force: true })));
  }
}

function storedThread(id: string, projectPath: string, turns: number): string {
  const at = Date.now();
  // Turn 2 becomes the items u2 and a2, and the answer has 1,520 characters. The flat call turns
  // the pairs into one list in the order of the conversation.
  const items = Array.from({ length: turns }, (_, turn) => [
    { kind: "user", id: `u${turn}`, text: `Step ${turn}`, at },
    { kind: "assistant", id: `a${turn}`, text: "Some words — here. ".repeat(80), streaming: false, at },
  ]).flat();
  return JSON.stringify({ summary: { id, title: id, projectPath, modelId: "auto", updatedAt: at }, items });
}
