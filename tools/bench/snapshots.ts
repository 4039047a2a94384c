/*
 * Measures the cost of snapshots in three situations: the first snapshot of a project, a further
 * one without changes, and the first request of a task. Each is paired with a reference, which is
 * git for the first two and an empty folder for the third. The three share one large repository
 * and run in sequence, and measure removes it at the end, even after a failure. Each measurement
 * makes and deletes its own temporary folders.
 */
import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { keptMemory } from "../../src/main/engine/snapshots/snapshot-store.ts";
import { Snapshots } from "../../src/main/engine/snapshots/snapshots.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import { Application } from "../../tests/support/application.ts";
import type { Measurement } from "../bench.ts";
import { Gateway } from "../gateway/gateway.ts";
import { makeLargeRepository } from "./support/large-repository.ts";
import { median } from "./support/median.ts";
import { timeOf } from "./support/time-of.ts";

const rounds = 11;
const firstRounds = 3;

/** What undo costs a task in a project of 50,000 files. */
export async function measure(): Promise<readonly Measurement[]> {
  const project = await makeLargeRepository();
  try {
    // The entries are awaited in order, so one measurement does not slow another down.
    return [
      await measureFirstSnapshot(project),
      await measureSnapshot(project),
      await measureFirstRequest(project),
    ];
  } finally {
    await rm(project, { recursive: true, force: true });
  }
}

/**
 * The first command of the first task in a project waits for this. Compares it with "git add", alternately.
 */
async function measureFirstSnapshot(project: string): Promise<Measurement> {
  const ours: number[] = [];
  const reference: number[] = [];
  for (let round = 0; round < firstRounds; round++) {
    const ending = new AbortController();
    // Every round gets a new folder, so that both git and the snapshots start with nothing stored.
    const folder = await mkdtemp(join(tmpdir(), "first-snapshot-"));
    // GIT_DIR lies outside the project, so the reference fills a repository of its own and leaves
    // the project's index alone. The entries after process.env override variables of the same
    // name.
    const env = { ...process.env, ...keptMemory, GIT_DIR: join(folder, "plain.git"), GIT_WORK_TREE: project };
    // The repository is created outside the timed call, so the reference is the cost of "git add"
    // alone.
    await runChild("git", ["init", "--quiet"], { cwd: project, env });
    reference.push(await timeOf(() => runChild("git", ["add", "--all"], { cwd: project, env })));
    const settings = { snapshotsDir: async () => folder };
    const snapshots = new Snapshots({ settings, trash: async () => {}, signal: ending.signal });
    ours.push(await timeOf(() => snapshots.snapshot(project, "before the first run")));
    // Tidying would slow the next round down.
    ending.abort();
    await rm(folder, { recursive: true, force: true });
  }
  const name = "keep it for the first time";
  return { name, unit: "ms", ours: median(ours), reference: median(reference), goal: 1.5 };
}

/** Compares a snapshot of an unchanged project with plain git, alternately. */
async function measureSnapshot(project: string): Promise<Measurement> {
  // One folder and one Snapshots serve all rounds here, because this is about what a snapshot
  // costs once the files are already stored.
  const folder = await mkdtemp(join(tmpdir(), "snapshots-"));
  const ending = new AbortController();
  const snapshots = new Snapshots({
    settings: { snapshotsDir: async () => folder },
    trash: async () => {},
    signal: ending.signal,
  });
  const ours: number[] = [];
  const reference: number[] = [];
  // The first round indexes all files, and the next one waits until they are packed.
  for (let round = -1; round <= rounds; round++) {
    const times = [
      await timeOf(() => runChild("git", ["status"], { cwd: project })),
      await timeOf(() => snapshots.snapshot(project, "before a run")),
    ] as const;
    // Rounds -1 and 0 are dropped, and rounds 1 to 11 leave 11 values.
    if (round < 1) continue;
    reference.push(times[0]);
    ours.push(times[1]);
  }
  // The signal comes before the deletion, so that background work is told to end before its folder
  // disappears.
  ending.abort();
  await rm(folder, { recursive: true, force: true });
  const name = "keep a project's state";
  return { name, unit: "ms", ours: median(ours), reference: median(reference), goal: 1.5 };
}

/**
 * From sending a message to the model's first request, in that project and in an empty folder, alternately.
 */
async function measureFirstRequest(project: string): Promise<Measurement> {
  const [application, gateway, empty] = await Promise.all([
    Application.start(),
    Gateway.open(),
    mkdtemp(join(tmpdir(), "empty-project-")),
  ]);
  const { page } = application;
  await page.evaluate((connection) => window.orvane.saveConnection(connection), {
    gatewayUrl: gateway.url,
    apiKey: gateway.key,
  });
  for (const path of [project, empty]) {
    await application.pickFile(path);
    await page.evaluate(() => window.orvane.addProject());
  }
  // Starts a task and resolves with the time until its request arrives, but returns only when the
  // application is at rest again, so that one round does not run into the next.
  const timeIn = async (projectPath: string) => {
    // The wait is set up before the task starts, so a quick request is not missed. Requests to
    // other paths do not end it.
    const request = gateway.nextRequest("/api/v1/chat/completions");
    const time = await timeOf(async () => {
      // The answer of startThread is deliberately not awaited: the clock stops at the request,
      // whether the answer has come by then or not.
      void page.evaluate((path) => {
        const task = { projectPath: path, prompt: "Hello", modelId: "gpt-6-luna", mode: "ask" } as const;
        return window.orvane.startThread({ ...task, effort: "auto", budgetUsd: null });
      }, projectPath);
      await request;
    });
    // Any thread that still runs could send requests or use the processor during the next round.
    await page.waitForFunction(async () =>
      (await window.orvane.listThreads()).every(({ stats }) => stats.runningSince === undefined),
    );
    await wait(500);
    return time;
  };
  const ours: number[] = [];
  const reference: number[] = [];
  for (let round = 0; round <= rounds; round++) {
    // The empty folder comes first, so times[0] is the reference and times[1] is ours. Swapping
    // the calls means swapping both lines below too.
    const times = [await timeIn(empty), await timeIn(project)] as const;
    if (round === 0) continue;
    reference.push(times[0]);
    ours.push(times[1]);
  }
  // The application closes before the gateway it talks to, and the empty folder goes once nothing
  // has it open as a project.
  await application.close();
  await gateway.close();
  await rm(empty, { recursive: true, force: true });
  const name = "message to first request";
  return { name, unit: "ms", ours: median(ours), reference: median(reference), goal: 1.5 };
}
