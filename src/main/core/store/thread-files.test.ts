/*
 * Checks how threads are saved, listed, loaded and trashed, through the store and with real files.
 * Several tests change the folder behind the store's back, as another program or a crash would,
 * and expect the next call to notice. Small threads are written whole, while a large running one
 * gets a change file beside it, which the last test follows through a restart and a deleted
 * folder.
 */
import { appendFile, mkdir, readdir, rm, stat, utimes, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setImmediate as nextTurn } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import type { ThreadState } from "../../../shared/threads/thread.ts";
import { emptyThreadStats } from "../../../shared/threads/thread-statistics.ts";
import { openTestStore } from "./testing/open-test-store.ts";

/**
 * The text holds braces, quotes and a two-byte character to mislead a reader that only scans for
 * the summary. As JSON it takes about 30,000 bytes, below largeSize, so these threads are written
 * whole even while running.
 */
const thread = (id: string, updatedAt: number, title = id): ThreadState => ({
  items: [{ kind: "user", id: "i", text: '{"}é'.repeat(5000) }],
  usage: { inputTokens: 1, outputTokens: 2, cacheReadTokens: 3, estimatedCost: 0.5 },
  plan: [],
  running: true,
  summary: {
    id,
    title,
    projectPath: "/p",
    cwd: "/p",
    modelId: "m",
    budgetUsd: null,
    updatedAt,
    stats: { ...emptyThreadStats(1), runningSince: 5, runStartCost: 0 },
  },
});

test("a thread read from disk doesn't run, and what its last run cost is in its statistics", async () => {
  const { userData, ...store } = await openTestStore();
  await store.saveThread(thread("a/b", 1));
  // The slash would lead into another folder, so the file name has "_" instead. The id inside the
  // file stays "a/b".
  expect(await readdir(join(userData, "threads"))).toEqual(["a_b.json"]);
  const loaded = await store.loadThread("a/b");
  expect(loaded).toMatchObject({
    running: false,
    queue: [],
    sessionId: "a/b",
    items: thread("a/b", 1).items,
  });
  // Reading closes the run that was open when the thread was saved. Its cost is the usage of 0.5
  // less the runStartCost of 0.
  expect(loaded?.summary.stats).toEqual({
    ...emptyThreadStats(1),
    runs: 1,
    log: [{ at: 1, ms: 0, cost: 0.5, input: 0, output: 0, cache: 0, requests: 0, model: "m" }],
    costUsd: 0.5,
    inputTokens: 1,
    outputTokens: 2,
    cacheReadTokens: 3,
    requests: 0,
  });
  // A list reads the summary on its own, without the items, and must still arrive at the same
  // statistics as a full load.
  expect(await store.listThreads()).toEqual([loaded?.summary]);
  expect(await store.loadThread("b")).toBeUndefined();
});

test("the list follows every change in the folder and leaves out what holds no thread", async () => {
  const { userData, ...store } = await openTestStore();
  const folder = join(userData, "threads");
  const titles = async () => (await store.listThreads()).map(({ title }) => title);
  await Promise.all([store.saveThread(thread("a", 1)), store.saveThread(thread("b", 3, '\\"{ b'))]);
  // From before there were statistics, and in another order: read as a whole.
  const { stats: _, cwd: __, ...summary } = thread("c", 2).summary;
  await writeFile(join(folder, "c.json"), JSON.stringify({ ...thread("c", 2), summary }, null, 2));
  await writeFile(join(folder, "stray.json"), '{"summary":{"title":"no id"}}');
  // Cuts off "[]}" at the end. The summary in front is intact, but the file is no whole thread and
  // must not be listed.
  await writeFile(
    join(folder, "cut.json"),
    JSON.stringify({ summary: thread("d", 1).summary, items: [] }).slice(0, -3),
  );
  expect(await titles()).toEqual(['\\"{ b', "c", "a"]);
  expect((await store.listThreads())[1]).toMatchObject({ cwd: "/p", stats: { approx: true, runs: 1 } });

  // An unchanged folder is not scanned again.
  await utimes(folder, new Date(0), new Date(0));
  // listThreads keeps its result only if the folder's time is more than 100 ms old, hence the time
  // of 0 above. `toBe` then proves that the same array is returned.
  const first = await store.listThreads();
  expect(await store.listThreads()).toBe(first);
  // Not awaited on purpose: listThreads has to wait for pending writes itself.
  void store.saveThread(thread("a", 4, "x"));
  expect(await titles()).toEqual(["x", '\\"{ b', "c"]);
  await rm(join(folder, "b.json"));
  expect(await titles()).toEqual(["x", "c"]);
});

test("of a deleted thread nothing is written any more", async () => {
  const { userData, ...store } = await openTestStore();
  const trashed: string[] = [];
  const trash = async (path: string) => {
    trashed.push(path);
    await rm(path);
  };
  await store.saveThread(thread("a", 1));
  // Not awaited, so that the trashing meets one write under way and, after the next save, one that
  // still waits.
  const saves = [store.saveThread(thread("a", 2))];
  // This one is being written when the next one comes.
  await nextTurn();
  saves.push(store.saveThread(thread("a", 3)));
  await store.trashThread("a", trash);
  // The dropped save must resolve too. If it rejected or stayed open, its caller would report an
  // error or hang.
  await Promise.all(saves);
  expect(trashed).toEqual([join(userData, "threads", "a.json")]);
  expect(await store.listThreads()).toEqual([]);
  // The file is gone, so `trash` must not be called again.
  await store.trashThread("a", trash);
  expect(trashed).toHaveLength(1);
});

test("a thread that can't be written says so, and can be once it's possible", async () => {
  const { userData, ...store } = await openTestStore();
  const path = join(userData, "threads", "a.json");
  await mkdir(join(path, "in the way"), { recursive: true });
  await expect(store.saveThread(thread("a", 1))).rejects.toThrow();
  // The list comes upon the folder named a.json, can't read it and logs that.
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  expect(await store.listThreads()).toEqual([]);
  log.mockRestore();
  await rm(path, { recursive: true });
  await store.saveThread(thread("a", 1));
  expect(await store.listThreads()).toHaveLength(1);
});

test("of a large thread at work only the changes are written, and none is lost", async () => {
  const { userData, ...store } = await openTestStore();
  const folder = join(userData, "threads");
  const item = (id: string, text: string) => ({ kind: "reasoning", id, text }) as const;
  // 300,000 characters exceed largeSize, which is 262,144 bytes, so the first save gives the file
  // a revision and later ones append to its change file.
  const large = { ...thread("a", 1), items: [item("1", "x".repeat(300_000)), item("2", "So")] };
  await store.saveThread(large);
  const whole = await stat(join(folder, "a.json"));
  // Covers an unchanged item, one whose text grows and one that is new.
  const grown = { ...large, items: [...large.items.slice(0, 1), item("2", "So far"), item("3", "é")] };
  await store.saveThread(grown);
  await store.saveThread({ ...grown, finishedAt: undefined, startedAt: 5 });
  // Equal size, times and inode show that neither save touched the main file.
  expect(await stat(join(folder, "a.json"))).toEqual(whole);
  expect((await store.loadThread("a"))?.items).toEqual(grown.items);

  // As after a crash in the middle of a write.
  const [changes = ""] = (await readdir(folder)).filter((name) => name.endsWith(".changes"));
  // The line has no line break at its end, by which readThreadFile knows that it is incomplete and
  // skips it.
  await appendFile(join(folder, changes), '{"fields":{"it');
  const { userData: _, ...restarted } = await openTestStore({ userData });
  // Opening the store has merged the complete changes into the thread's file and removed the
  // change file.
  expect(await readdir(folder)).toEqual(["a.json"]);
  expect(await restarted.loadThread("a")).toMatchObject({ items: grown.items, startedAt: 5 });
  expect(await restarted.loadThread("a")).not.toHaveProperty("revision");

  // The new writer knows of no earlier write, so this one is whole. The next is appended and makes
  // the list shorter, and the last, with the run over, is whole again and removes the change file.
  await restarted.saveThread(grown);
  await restarted.saveThread({ ...grown, items: large.items });
  await restarted.saveThread({ ...grown, running: false });
  expect(await readdir(folder)).toEqual(["a.json"]);
  expect((await restarted.loadThread("a"))?.items).toEqual(grown.items);

  await restarted.saveThread(large);
  await rm(folder, { recursive: true });
  expect(await restarted.listThreads()).toEqual([]);
  // The writer still remembers its last write, but the file is gone. Appending would leave changes
  // without the thread they belong to, so it has to write everything.
  await restarted.saveThread(grown);
  expect((await restarted.loadThread("a"))?.items).toEqual(grown.items);
});
