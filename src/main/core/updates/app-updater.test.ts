/*
 * Runs the updater with its real client against a temporary installation and a local feed, and
 * judges the result by the folders on disk and the statuses reported. Each test opens its own
 * setup, may spoil the feed or wrap the client, then offers 2.0.0 and lets the updater reach a
 * phase. finishInstall stands for the end of a quit, so a version may become current only after
 * it. The quit and relaunch callbacks are mocks, which lets a test play a cancelled quit.
 */
import { createHash, generateKeyPairSync } from "node:crypto";
import { mkdir, mkdtemp, readdir, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { runChild } from "../../../shared/node/run-child.ts";
import type { UpdateStatus } from "../../../shared/system/updates.ts";
import { openFileServer } from "../testing/file-server.ts";
import { AppUpdater } from "./app-updater.ts";
import { createUpdateClient, type UpdateClient } from "./update-client.ts";
import { currentTarget, type FeedEntry, signFeedEntry } from "./update-feed.ts";

const createKeys = () =>
  generateKeyPairSync("ed25519", {
    publicKeyEncoding: { type: "spki", format: "pem" },
    privateKeyEncoding: { type: "pkcs8", format: "pem" },
  });
const { publicKey, privateKey } = createKeys();

/** Returns the folder of an installation that holds one version. */
async function createInstallation(version: string): Promise<string> {
  const folder = join(await mkdtemp(join(tmpdir(), "installation-")), "tavrino");
  await mkdir(join(folder, "versions", version), { recursive: true });
  await writeFile(join(folder, "versions", version, "main.js"), version);
  await writeFile(join(folder, "current"), version);
  return folder;
}

/** Version 1.0.0 runs, and the feed has 2.0.0. */
async function open(wrapClient = (client: UpdateClient) => client) {
  const folder = await createInstallation("1.0.0");
  // The parent folder is used as the working directory, so that the archive has "tavrino" as its
  // top folder.
  const source = join(await createInstallation("2.0.0"), "..");
  const { stdout: archive } = await runChild("tar", ["-cz", "tavrino"], { cwd: source });
  const feed = await openFileServer();
  // The change is spread last and replaces computed values before signing. A wrong digest or size
  // therefore carries a valid signature, and the test reaches the check behind it.
  const publish = (change: Partial<FeedEntry> = {}, key = privateKey) => {
    const sha512 = createHash("sha512").update(archive).digest("hex");
    const entry = {
      target: currentTarget,
      version: "2.0.0",
      archive: "archive",
      bytes: archive.length,
      sha512,
      ...change,
    };
    // The order of the values matters: the first is served as the entry and the second as its
    // signature.
    const [json = archive, signature = archive] = Object.values(signFeedEntry(entry, key));
    feed.files
      .set(`${currentTarget}.json`, json)
      .set(`${currentTarget}.json.sig`, signature)
      .set("archive", archive);
  };
  publish();
  const statuses: UpdateStatus[] = [];
  // By default quit goes straight to finishInstall, like a quit that nobody cancels. It may name
  // the updater before its declaration because it runs only later.
  const application = {
    runningTasks: vi.fn(() => 0),
    quit: vi.fn(() => updater.finishInstall()),
    relaunch: vi.fn(),
  };
  // The written type breaks a circle of inference, since the quit mock returns what the updater's
  // method returns and the updater is built from that mock.
  const updater: AppUpdater = new AppUpdater({
    ...application,
    client: wrapClient(createUpdateClient({ folder, runningVersion: "1.0.0", publicKey })),
    onStatus: (status) => statuses.push(status),
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  // Real timers come back first, so that closing the feed does not depend on a faked clock.
  onTestFinished(async () => {
    vi.useRealTimers();
    vi.restoreAllMocks();
    await feed[Symbol.asyncDispose]();
  });
  const offer = () =>
    updater.sync({ version: "2.0.0", feedUrl: `${feed.url}/`, downloadUrl: "", notesUrl: null });
  return {
    folder,
    feed,
    publish,
    statuses,
    application,
    updater,
    offer,
    async download(phase = "ready") {
      offer();
      await expect.poll(() => updater.current().phase).toBe(phase);
    },
    installed: async () => ({
      current: (await readFile(join(folder, "current"), "utf8")).trim(),
      versions: await readdir(join(folder, "versions")),
    }),
  };
}

const untouched = { current: "1.0.0", versions: ["1.0.0"] };

test("an update is downloaded once, over what a killed one left, and takes effect at an ordinary quit", async () => {
  const { folder, offer, download, statuses, updater, application, installed } = await open();
  // These stand for a half-unpacked archive, a half-filled folder of the offered version and a
  // stray older version. The assertions below expect all three to be gone while the running 1.0.0
  // stays.
  for (const name of [".incoming/tavrino", "2.0.0/half", "0.9.0"]) {
    await mkdir(join(folder, "versions", name), { recursive: true });
  }
  offer();
  await download();
  offer();
  // Three offers lead to one download, because sync ignores an offer for a version that is
  // downloading or ready. The 0 comes from sync itself; the progress callback starts from a shown
  // value of 0 and would not report it again.
  expect(statuses).toEqual([
    { phase: "downloading", version: "2.0.0", percent: 0 },
    { phase: "downloading", version: "2.0.0", percent: 100 },
    { phase: "ready", version: "2.0.0" },
  ]);
  expect((await installed()).current).toBe("1.0.0");
  await updater.finishInstall();
  expect(await installed()).toEqual({ current: "2.0.0", versions: ["1.0.0", "2.0.0"] });
  expect(await readdir(join(folder, "versions/2.0.0"))).toEqual(["main.js"]);
  expect(application.relaunch).not.toHaveBeenCalled();
});

// Each row damages a feed that open has already published correctly, so just one thing is wrong at
// a time. In the row for another version the signature holds, but the entry says 0.9.0 where the
// offer said 2.0.0.
test.each<[string, (opened: Awaited<ReturnType<typeof open>>) => unknown]>([
  ["another key", ({ publish }) => publish({}, createKeys().privateKey)],
  ["no signature", ({ feed }) => feed.files.delete(`${currentTarget}.json.sig`)],
  ["a wrong digest", ({ publish }) => publish({ sha512: "00" })],
  ["a wrong size", ({ publish }) => publish({ bytes: 10 })],
  ["another version", ({ publish }) => publish({ version: "0.9.0" })],
  ["another system", ({ publish }) => publish({ target: "aix-ppc64" })],
  ["a cut connection", ({ feed }) => feed.interruptions.set("archive", "cut")],
])("a feed with %s installs nothing", async (_, spoil) => {
  const opened = await open();
  spoil(opened);
  await opened.download("failed");
  expect(opened.updater.install(true)).toBe("unavailable");
  // The quit must still complete after a failure; activation is skipped because the phase is not
  // ready.
  await opened.updater.finishInstall();
  expect(await opened.installed()).toEqual(untouched);
});

test("quitting ends a download and removes it", async () => {
  const { feed, offer, statuses, updater, installed } = await open();
  feed.interruptions.set("archive", "silence");
  offer();
  // The second status is a progress report, so part of the archive has arrived before the quit
  // begins. Without this wait the quit could come before there is anything to remove.
  await expect.poll(() => statuses).toHaveLength(2);
  await updater.finishInstall();
  expect(await installed()).toEqual(untouched);
});

test("a version that is withdrawn when it is ready is not installed", async () => {
  const { download, updater, installed } = await open();
  await download();
  // Withdrawing sets the phase to idle at once, which prevents activation, and queues the removal
  // of the files. finishInstall waits for that queue, so the folder can be checked right after it.
  updater.withdraw(new Set(["2.0.0"]));
  await updater.finishInstall();
  expect(await installed()).toEqual(untouched);
});

test("a version that is withdrawn as its download ends never becomes ready", async () => {
  const { download, updater, installed } = await open((client) => ({
    ...client,
    // The withdrawal falls between the end of the client's work and the moment the updater hears
    // of it. The aborted signal then suppresses the ready status, and the queued removal runs
    // after the download has settled.
    download: (wanted) => client.download(wanted).then(() => updater.withdraw(new Set(["2.0.0"]))),
  }));
  await download("idle");
  await updater.finishInstall();
  expect(updater.current()).toEqual({ phase: "idle" });
  expect(await installed()).toEqual(untouched);
});

test("a restart waits for running tasks, unless it is put off", async () => {
  const { download, updater, application } = await open();
  await download();
  // Only the interval functions are faked, and only once the download is over, so file and network
  // work keeps its normal course.
  vi.useFakeTimers({ toFake: ["setInterval", "clearInterval"] });
  // The 3,000 ms equal the updater's polling interval, so one call fires one poll if a wait is
  // running and otherwise just sets the number of tasks.
  const pollWith = (runningTasks: number) => {
    application.runningTasks.mockReturnValue(runningTasks);
    vi.advanceTimersByTime(3_000);
    return updater.current();
  };
  pollWith(2);
  expect(updater.install(false)).toBe("waiting");
  expect(pollWith(1)).toMatchObject({ waitingFor: 1 });
  updater.cancelInstall();
  // Cancelling has cleared the interval, so reaching zero tasks triggers nothing, and waitingFor
  // is gone from the status.
  expect(pollWith(0)).toEqual({ phase: "ready", version: "2.0.0" });
  expect(application.quit).not.toHaveBeenCalled();

  pollWith(1);
  updater.install(false);
  pollWith(0);
  // The poll calls quit synchronously but does not hand back its promise. Waiting for the mock's
  // own result lets finishInstall reach the relaunch.
  await application.quit.mock.results[0]?.value;
  expect(application.relaunch).toHaveBeenCalledOnce();
});

test("a restart that the person cancels does not turn the next quit into one", async () => {
  const { download, updater, application, statuses } = await open();
  await download();
  // For one call quit resolves without running finishInstall, as when the person cancels it.
  application.quit.mockResolvedValueOnce();
  statuses.length = 0;
  expect(updater.install(true)).toBe("restarting");
  // The renewed ready status comes after the updater has dropped its pending restart, so it marks
  // the moment from which the next quit is an ordinary one.
  await expect.poll(() => statuses).toEqual([{ phase: "ready", version: "2.0.0" }]);
  await updater.finishInstall();
  expect(application.relaunch).not.toHaveBeenCalled();
});
