/*
 * Runs the whole settings store against real files in temporary folders and checks what reaches
 * settings.json and what comes back from it. To imitate a restart, a test opens a second store on
 * the first one's folder, so that only the disk and the test keychain carry anything over. Damaged
 * content is put in place before that second opening, because a store reads the file just once,
 * when it opens. Changes are awaited before the file is inspected, since their promises resolve
 * when the write is done.
 */
import { mkdir, readdir, readFile, rm, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { problemKey } from "../../../shared/system/problems.ts";
import { openTestStore } from "./testing/open-test-store.ts";

/**
 * Goes past the store to the file itself, so a value that is only held in memory can't satisfy a
 * test.
 */
const readStored = async (userData: string) =>
  JSON.parse(await readFile(join(userData, "settings.json"), "utf8"));

/**
 * A valid entry without id or secrets. Tests spread it and spoil one field at a time, so that this
 * field alone decides whether the entry is kept.
 */
const server = { name: "files", scope: "global", transport: "stdio", command: "npx", enabled: true };

test("what a person sets is there after a restart, with its secrets sealed", async () => {
  const { userData, ...store } = await openTestStore();
  // The address is given with a slash at its end and is expected back without it.
  await store.setConnection("https://example.org/", "clear-gateway", { email: "a@example.org", name: null });
  await store.setLocalAgentKey("claude", "sk-clear-agent");
  const { id } = await store.upsertMcpServer({ ...server, secrets: { TOKEN: "clear-token" } });
  await store.setPreferences({ uiZoom: 120 });

  const stored = await readFile(join(userData, "settings.json"), "utf8");
  // Each of the three secrets contains "clear", so one search finds whichever of them was written
  // unsealed.
  expect(stored).not.toContain("clear");
  // Windows has no such modes; there the folder of the person's data is closed to others.
  if (process.platform !== "win32")
    expect((await stat(join(userData, "settings.json"))).mode & 0o777).toBe(0o600);

  // Uses the same keychain name as the first store. With another one, decrypt would throw.
  const later = await openTestStore({ userData });
  expect(later.gatewayUrl()).toBe("https://example.org");
  expect(later.apiKey()).toBe("clear-gateway");
  expect(later.localAgentKey("claude")).toBe("sk-clear-agent");
  // The preview shows the first three and the last four characters: "sk-clear-agent" becomes
  // "sk-…gent".
  expect(later.localAgentKeyInfo()).toEqual({ claude: { preview: "sk-…gent" } });
  expect(later.mcpSecrets(id)).toEqual({ TOKEN: "clear-token" });
  expect(later.prefs().uiZoom).toBe(120);
  const shown = await later.publicSettings();
  expect(shown).toMatchObject({ hasKey: true, signedInAs: { email: "a@example.org", name: null } });
  expect(JSON.stringify(shown)).not.toContain("clear");
});

// The store is opened before the folder takes the file's place. Otherwise the opening would move
// the folder away as an unreadable file, and the writes would succeed.
test("failed writes are one problem, which a successful one ends", async () => {
  const { userData, ...store } = await openTestStore();
  const problems = async () => (await store.publicSettings()).problems;
  const file = join(userData, "settings.json");
  // Nothing can be moved into the place of a folder with content.
  await mkdir(join(file, "content"), { recursive: true });
  await expect(store.setPreferences({ uiZoom: 120 })).rejects.toThrow();
  const first = await problems();
  expect(first).toMatchObject([{ kind: "unsaved-settings" }]);
  // Lets the clock move on, so that a second failure that took a new time would differ from the
  // first. reportWrites keeps the time of the first failure until a write succeeds.
  await setTimeout(2);
  await expect(store.setPreferences({ uiZoom: 130 })).rejects.toThrow();
  expect((await problems())?.map(problemKey)).toEqual(first?.map(problemKey));
  await rm(file, { recursive: true });
  // Doesn't wait for the retry after five seconds: each write clears that timer and tries at once.
  await store.setPreferences({ uiZoom: 140 });
  expect(await problems()).toBeUndefined();
});

test("without a keychain secrets are held until the end, and the answers say so", async () => {
  const { userData, ...store } = await openTestStore({ keychain: "" });
  // False means that the key isn't stored for good. The call still resolves, because the rest of
  // the change was written.
  expect(await store.setConnection("https://example.org", "clear")).toBe(false);
  expect(await store.setLocalAgentKey("codex", "clear")).toBe(false);
  const answer = await store.upsertMcpServer({ ...server, secrets: { TOKEN: "clear" } });
  expect(answer.persistedSecrets).toBe(false);
  // The held key has to survive the switch to a profile, although the profile's entry on disk
  // can't contain it.
  await store.switchProfile(await store.saveProfile("Work"));
  expect(store.apiKey()).toBe("clear");
  expect(store.keyFingerprint()).toMatch(/^[0-9a-f]{16}$/);
  expect(store.mcpSecrets(answer.id)).toEqual({ TOKEN: "clear" });
  expect(await store.publicSettings()).toMatchObject({ hasKey: true, keychainAvailable: false });
  expect(await readFile(join(userData, "settings.json"), "utf8")).not.toContain("clear");

  // This store has a keychain, yet finds no key: the first one left nothing sealed in the file.
  const later = await openTestStore({ userData });
  expect(later.hasKey()).toBe(false);
  expect(later.keyFingerprint()).toBe("");
});

// The first text makes readJson throw, the second parses but is no record. Both have to end in
// moveToBackup.
test.each([
  ["text that is no JSON", '{"uiZoom": 120,'],
  ["JSON that holds no settings", "[]"],
])("%s gives the defaults and is kept under a dated name", async (_case, text) => {
  const { userData } = await openTestStore();
  await writeFile(join(userData, "settings.json"), text);
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const store = await openTestStore({ userData });
  log.mockRestore();
  // Forces a write, which replaces settings.json. From then on the damaged text exists only in the
  // backup.
  await store.addProject("/project");
  expect(store.gatewayUrl()).toBe("https://gateway.example");
  expect((await readStored(userData)).projects).toHaveLength(1);
  // The name continues with an ISO time, whose year begins with 2. If there is no such file, the
  // next line tries to read the folder itself and fails the test.
  const kept = (await readdir(userData)).find((name) => name.startsWith("settings-unreadable-2"));
  expect(await readFile(join(userData, kept ?? ""), "utf8")).toBe(text);
});

// A folder can't be hard-linked, so this takes the other way through moveToBackup, the rename.
// Unless the folder is moved away, the save below can't put a file in its place.
test("what stands in the place of the settings and can't be read is kept, too", async () => {
  const { userData } = await openTestStore();
  await mkdir(join(userData, "settings.json"));
  const log = vi.spyOn(console, "error").mockImplementation(() => {});
  const store = await openTestStore({ userData });
  log.mockRestore();
  await store.save();
  expect(await readStored(userData)).toMatchObject({ theme: "system" });
  expect(await readdir(userData)).toContainEqual(expect.stringMatching(/^settings-unreadable-2/));
});

test("one entry that can't be used never costs the others", async () => {
  const { userData } = await openTestStore();
  const hook = { id: "h", projectPath: "*", event: "after_edit", command: "x", timeoutSec: 5, enabled: true };
  const schedule = { id: "s", name: "n", projectPath: "/p", prompt: "x", frequency: "daily" };
  // Mixes usable and unusable values in nearly every list. A bad field that can be done without is
  // dropped or reset, as with `pinned` or `history`, while a bad field that the entry needs costs
  // the whole entry, as with the host "-x".
  const stored = {
    uiZoom: 500,
    theme: "dark",
    notASetting: 1,
    gatewayUrl: 5,
    projects: [null, "/p", {}, { path: 5 }, { path: "/p/q", pinned: "yes" }],
    profiles: [{ name: "no id" }, { id: "p", name: "Work", gatewayUrl: "https://example.org" }],
    localAgentKeys: { claude: { encrypted: "x" }, someone: { encrypted: "x", preview: "y" } },
    mcpServers: [
      { ...server, id: "m" },
      { ...server, id: "n", name: "a b" },
      { ...server, id: "o", transport: "x" },
    ],
    hooks: [hook, { ...hook, event: "later" }, { ...hook, id: undefined }],
    sshConnections: [
      { id: "c", name: "n", host: "-x" },
      { id: "d", name: "n", host: "h", port: 22 },
    ],
    schedules: [
      { ...schedule, history: "none", nextRunAt: "soon" },
      { ...schedule, frequency: "yearly" },
    ],
    accountUsage: [
      { at: 1, cost: 2 },
      { at: "1", cost: 2 },
    ],
    approvedRuleProjects: ["/p", 5],
    prefsSetByUser: ["theme", "notASetting"],
  };
  await writeFile(join(userData, "settings.json"), JSON.stringify(stored));
  const store = await openTestStore({ userData });
  await store.save();
  // Compares the whole file, so an unknown key such as `notASetting` would fail it. ownPrefs()
  // fills in the preferences that aren't under test, and the keys after it override them. A zoom
  // of 500 becomes 100 and not the nearest allowed value, as 140 is accepted above.
  expect(await readStored(userData)).toEqual({
    ...store.ownPrefs(),
    theme: "dark",
    uiZoom: 100,
    gatewayUrl: "https://gateway.example",
    encryptedKey: null,
    projects: [{ path: "/p/q", name: "q" }],
    profiles: [{ id: "p", name: "Work", gatewayUrl: "https://example.org", encryptedKey: null }],
    activeProfileId: null,
    signedInAs: null,
    localAgentKeys: {},
    mcpServers: [expect.objectContaining({ id: "m", disabledTools: [], timeoutSec: 30 })],
    hooks: [hook],
    sshConnections: [{ id: "d", name: "n", host: "h", port: 22 }],
    schedules: [expect.objectContaining({ id: "s", history: [], nextRunAt: null })],
    accountUsage: [{ at: 1, cost: 2 }],
    approvedRuleProjects: ["/p"],
    prefsSetByUser: ["theme"],
  });
});
