/*
 * Checks how release checks and the updater work together in builds of different kinds, with a
 * gateway that serves the manifest. The periodic check and the person's check are told apart by
 * what they return, by whether they start a download and by how many requests reach the gateway.
 * Downloads are meant to fail here, so the tests look at the phases around a download and not at
 * an installation.
 */
import { mkdtemp, readFile, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { Gateway } from "../../../../tools/gateway/gateway.ts";
import { openUpdates, type UpdatesOptions } from "./open-updates.ts";

const build = { version: "1.0.0", updatePublicKey: "key" };

async function open(change: Partial<UpdatesOptions> = {}) {
  const gateway = await Gateway.open();
  const userData = await mkdtemp(join(tmpdir(), "updates-"));
  // The file starts with text that is not an id, so that the last test can see it replaced by a
  // proper one.
  await writeFile(join(userData, "update-rollout-seed"), "no id");
  // Nothing answers https there, so a download fails.
  gateway.service.release = { version: "2.0.0", feedUrl: gateway.url.replace("http", "https") };
  const updates = await openUpdates({
    platform: "darwin",
    build,
    installationFolder: userData,
    userData,
    gatewayUrl: () => gateway.url,
    wantsBeta: () => false,
    onStatus() {},
    runningTasks: () => 0,
    quit: async () => {},
    ...change,
  });
  vi.spyOn(console, "error").mockImplementation(() => {});
  onTestFinished(async () => {
    // This aborts a download that is still running and waits for it to settle before the gateway
    // closes and the console mock is removed.
    await updates.updater.finishInstall();
    await gateway.close();
    vi.restoreAllMocks();
  });
  return { ...updates, gateway, userData };
}

// The columns are the build, its changes, the expected answer and the updater's phase afterwards.
// "automatic" is true only where the build can install, and only there does the check start a
// download.
test.each<[string, Partial<UpdatesOptions>, object, string]>([
  ["macOS", {}, { status: "available", automatic: true }, "downloading"],
  ["Windows", { platform: "win32" }, { status: "available", automatic: true }, "downloading"],
  ["Linux", { platform: "linux" }, { status: "available", automatic: false }, "idle"],
  ["development", { installationFolder: undefined }, { status: "available", automatic: false }, "idle"],
  ["no key", { build: { version: "1.0.0" } }, { status: "available", automatic: false }, "idle"],
  ["a store", { build: { ...build, isStoreBuild: true } }, { status: "store" }, "idle"],
  ["the newest version", { build: { ...build, version: "2.0.0" } }, { status: "current" }, "idle"],
])("a check in a build for %s", async (_, change, answer, phase) => {
  const { checks, updater } = await open(change);
  expect(await checks.checkForUpdate()).toMatchObject(answer);
  expect(updater.current().phase).toBe(phase);
});

test("after a failed download the person's check leads to the download page, and tries again", async () => {
  const { checks, updater } = await open();
  await checks.availableUpdate();
  // The failure has to be recorded first, because the next answer depends on the phase being
  // failed for this very version.
  await expect.poll(() => updater.current()).toEqual({ phase: "failed", version: "2.0.0" });
  expect(await checks.checkForUpdate()).toMatchObject({ automatic: false });
  // A failed phase makes handles answer false, hence the download page, but sync does not count it
  // as under way and starts again.
  expect(updater.current().phase).toBe("downloading");
});

test("the periodic check caches even a failure and respects the rollout; the person's check does neither", async () => {
  const { checks, gateway, userData } = await open({ platform: "linux" });
  // Two failures are queued. The first periodic check uses up one and the second is answered from
  // the cache, so the other is left for the person's check.
  gateway.answerAt("/api/v1/public/desktop-release", { status: 500 }, { status: 500 });
  expect([await checks.availableUpdate(), await checks.availableUpdate()]).toEqual([null, null]);
  expect(await checks.checkForUpdate()).toEqual({ status: "failed", current: "1.0.0" });
  await checks.checkForUpdate();
  // The person's successful check has renewed the cache, so this answer needs no request of its
  // own.
  expect(await checks.availableUpdate()).toMatchObject({ version: "2.0.0" });

  gateway.service.release = { version: "3.0.0", rolloutPercent: 0 };
  expect(await checks.checkForUpdate()).toMatchObject({ update: { version: "3.0.0" } });
  // The person's check offers 3.0.0 in spite of the 0 percent, while the periodic check applies
  // the rollout to the same manifest and finds nothing.
  expect(await checks.availableUpdate()).toBeNull();
  // One request comes from the first periodic check and three from the person's checks; the other
  // periodic checks were served from the cache.
  expect(gateway.requests).toHaveLength(4);
  expect(await readFile(join(userData, "update-rollout-seed"), "utf8")).toMatch(/^[0-9a-f-]{36}$/);
});
