/*
 * Runs the migration on real temporary folders, because its result is what lies on disk
 * afterwards. The tests cover a full takeover, data that appears during the copy, a copy that
 * fails, and the two checks that decide whether a folder is in use and which entries are skipped.
 */
import { once } from "node:events";
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  readlink,
  stat,
  symlink,
  utimes,
  writeFile,
} from "node:fs/promises";
import { createServer } from "node:net";
import { tmpdir } from "node:os";
import { dirname, join } from "node:path";
import { Worker } from "node:worker_threads";
import { expect, test } from "vitest";
import { hasUserData, isSkippedLegacyEntry, migrateLegacyDataFolder } from "./migrate-data.ts";

/**
 * Keys are paths relative to the new folder, and parent folders are made as needed. Neither
 * userData nor legacy exists unless a path lies in it.
 */
async function applicationData(files: Readonly<Record<string, string>>) {
  const folder = await mkdtemp(join(tmpdir(), "migrate-"));
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, path)), { recursive: true });
    await writeFile(join(folder, path), text);
  }
  return { folder, userData: join(folder, "Tavrino"), legacy: join(folder, "Orvane") };
}

const read = (folder: string, name: string) => readFile(join(folder, name), "utf8");

test("the earlier application's data is taken over whole, except for caches and sealed secrets", async () => {
  const { folder, userData, legacy } = await applicationData({
    "Orvane/settings.json": JSON.stringify({
      theme: "dark",
      encryptedKey: "x",
      profiles: [{ id: "a", encryptedKey: "x" }, { id: "b" }],
      mcpServers: [{ id: "m", encryptedSecrets: "x" }],
    }),
    "Orvane/threads/a.json": "{}",
    "Orvane/Cache/data": "x",
    "OrvaneAI/settings.json": "{}",
    "Tavrino/browser/Preferences": "from a start without data",
    ".Tavrino-migrating-1/half": "x",
  });
  await symlink("threads/a.json", join(legacy, "link"));
  // utimes takes seconds, so 1000 here is the 1,000,000 milliseconds expected below.
  await utimes(join(legacy, "threads/a.json"), 1000, 1000);
  // Listening on a path creates a socket file, which the copy has to pass over. It stays open
  // until the migration has returned.
  const socket = createServer().listen(join(legacy, "socket"));
  const result = migrateLegacyDataFolder(folder, userData);
  socket.close();

  expect(result).toEqual({ from: legacy, copied: true });
  // Cache and the socket are missing, and so is the browser folder: it belonged to the former
  // Tavrino folder, which was moved aside whole.
  expect((await readdir(userData)).sort()).toEqual([
    ".migrated-from-legacy",
    "link",
    "settings.json",
    "threads",
  ]);
  // Only secrets that were there become null. Profile b had none and gets no new field.
  expect(JSON.parse(await read(userData, "settings.json"))).toEqual({
    theme: "dark",
    encryptedKey: null,
    profiles: [{ id: "a", encryptedKey: null }, { id: "b" }],
    mcpServers: [{ id: "m", encryptedSecrets: null }],
  });
  expect((await stat(join(userData, "settings.json"))).mode & 0o777).toBe(0o600);
  expect((await stat(join(userData, "threads/a.json"))).mtimeMs).toBe(1_000_000);
  expect(await readlink(join(userData, "link"))).toBe("threads/a.json");
  expect(await read(userData, ".migrated-from-legacy")).toBe(`${legacy}\n`);
  // The leftover .Tavrino-migrating-1 is gone, and OrvaneAI was not used because Orvane comes
  // first.
  expect((await readdir(folder)).sort()).toEqual([
    "Orvane",
    "OrvaneAI",
    "Tavrino",
    expect.stringMatching(/^Tavrino\.before-migration-\d+$/),
  ]);
  // The new folder now has the marker and settings, so a second call stops at its first check.
  expect(migrateLegacyDataFolder(folder, userData)).toEqual({ copied: false });
});

test("data that came while the copy was under way stays", async () => {
  const names = [...Array(500).keys()].map((name) => `Orvane/threads/${name}.json`);
  const { folder, userData } = await applicationData(Object.fromEntries(names.map((name) => [name, "{}"])));
  // The worker spins until a second entry, the temporary copy, appears beside Orvane. It then
  // creates the user's folder while the copy is still running.
  const program = `
    const { mkdirSync, readdirSync, writeFileSync } = require("node:fs");
    const { folder, userData } = require("node:worker_threads").workerData;
    while (readdirSync(folder).length < 2);
    mkdirSync(userData);
    writeFileSync(userData + "/settings.json", "{}");
  `;
  // It has to be another thread: the synchronous copy blocks this one, so no callback here could
  // run in between.
  const other = new Worker(program, { eval: true, workerData: { folder, userData } });
  await once(other, "online");
  expect(migrateLegacyDataFolder(folder, userData)).toEqual({ copied: false });
  // The check after the copy finds the new settings, so the copy is deleted and nothing is moved
  // aside.
  expect((await readdir(folder)).sort()).toEqual(["Orvane", "Tavrino"]);
  expect(await readdir(userData)).toEqual(["settings.json"]);
});

test("a copy that fails leaves everything as it was and says why", async () => {
  // The path makes settings.json a folder. Copying it works, but reading it to clear the secrets
  // fails with EISDIR, which is neither a missing file nor bad JSON and so is thrown on.
  const { folder, userData, legacy } = await applicationData({ "Orvane/settings.json/in the way": "" });
  const result = migrateLegacyDataFolder(folder, userData);
  expect(result).toEqual({ from: legacy, copied: false, error: expect.stringContaining("EISDIR") });
  expect(await readdir(folder)).toEqual(["Orvane"]);
});

test.each([
  ["settings.json", true],
  ["threads/a.json", true],
  [".migrated-from-legacy", true],
  ["browser/Preferences", false],
])("a folder with %s is in use: %s", async (path, expected) => {
  const { userData } = await applicationData({ [`Tavrino/${path}`]: "" });
  // An empty threads folder is there in each case, so the browser/Preferences row also shows that
  // it doesn't count as data.
  await mkdir(join(userData, "threads"), { recursive: true });
  expect(hasUserData(userData)).toBe(expected);
});

// Only the top folder and the folders directly in Partitions count: for Partitions/x/y/Cache the
// parent is one level too deep.
test.each([
  ["Cache", true],
  ["Partitions/x/Cache", true],
  ["Partitions/x/y/Cache", false],
  ["threads/Cache", false],
  ["Partitions/x/threads", false],
])("%s is left out: %s", (path, expected) => {
  // Works on the path text alone, so /old need not exist.
  expect(isSkippedLegacyEntry("/old", join("/old", path))).toBe(expected);
});
