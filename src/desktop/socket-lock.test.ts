/*
 * Claims the single-instance lock with real sockets in a temporary folder and checks three
 * situations: many starts at once, a holder that is killed, and a holder that is quitting. The
 * folder is made anew for each test and serves both as the runtime directory and as the parent of
 * the user-data paths, so tests can't meet each other's locks. A claim that yields an instance
 * holds the lock until it is disposed of; one that yields undefined has reached a holder.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { linux } from "./linux/linux.ts";

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "instance-"));
});
afterEach(() => rm(folder, { recursive: true }));

/**
 * The default callback accepts a second start. One that returns false leaves the other claim
 * waiting.
 */
const claim = (userData: string, onSecondStart = () => true) =>
  linux.claimSingleInstance({
    name: "app",
    userData: join(folder, userData),
    env: { XDG_RUNTIME_DIR: folder },
    onSecondStart,
  });

test("of many starts at once one is first, hears of all others, and leaves one lock behind", async () => {
  let seconds = 0;
  for (const round of [1, 2, 3]) {
    const starts = Array.from({ length: 12 }, () =>
      claim("data", () => {
        seconds += 1;
        return true;
      }),
    );
    const firsts = (await Promise.all(starts)).filter((instance) => instance !== undefined);
    expect(firsts).toHaveLength(1);
    // The count runs on over the rounds: 11, 22, 33.
    await expect.poll(() => seconds).toBe(11 * round);
    // Each claim removes its own `new-` socket, and whoever takes a lock removes the lower
    // numbers.
    expect(await readdir(join(folder, "app"))).toHaveLength(1);
    firsts[0]?.dispose();
  }
  // The lock's key is derived from the user-data path, so these two don't compete.
  const [one, other] = [await claim("data"), await claim("other data")];
  expect(other).toBeDefined();
  one?.dispose();
  other?.dispose();
});

test("a lock holds as long as its process lives, and a killed one blocks nobody", async () => {
  // The holder is a process of its own so that it can be killed. Its interval keeps it running,
  // because the listening server is unreferenced.
  const script = `import { linux } from ${JSON.stringify(join(import.meta.dirname, "linux/linux.ts"))};
    const claim = ${JSON.stringify({ name: "app", userData: join(folder, "data"), env: { XDG_RUNTIME_DIR: folder } })};
    console.log(await linux.claimSingleInstance({ ...claim, onSecondStart: () => true }) !== undefined);
    setInterval(() => {}, 1000);`;
  const holder = spawn(process.execPath, ["--import", "tsx", "--input-type=module", "-e", script], {
    stdio: ["ignore", "pipe", "inherit"],
  });
  expect(String(await once(holder.stdout, "data"))).toBe("true\n");
  expect(await claim("data")).toBeUndefined();

  // The kill leaves the socket's file behind. Connecting to it is refused, which lets the next
  // claim take the following number.
  holder.kill("SIGKILL");
  await once(holder, "exit");
  const next = await claim("data");
  expect(next).toBeDefined();
  next?.dispose();
});

test("a start while the first one is ending waits and takes its place", async () => {
  let asked = 0;
  const ending = await claim("data", () => {
    asked += 1;
    return false;
  });
  const starts = [claim("data"), claim("data")];
  // Both starts must be waiting on the holder before it goes, or they would merely find an ended
  // lock.
  await expect.poll(() => asked).toBe(2);
  // Drops the waiting connections, upon which both starts look at the lock again.
  ending?.dispose();
  const firsts = (await Promise.all(starts)).filter((instance) => instance !== undefined);
  expect(firsts).toHaveLength(1);
  firsts[0]?.dispose();
});
