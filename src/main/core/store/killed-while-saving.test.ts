/*
 * Runs a small saving program in child processes and kills each one at a different moment, to show
 * that an interrupted save leaves complete files behind. The program is kept as text, bundled once
 * into a temporary folder and started with the store folders as arguments. Four loops share the
 * work, and after each kill they check the files on disk, then reopen the store and check that
 * nothing else remains.
 */
import { spawn } from "node:child_process";
import { once } from "node:events";
import { mkdtemp, readdir, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { build } from "vite";
import { expect, test } from "vitest";
import { openTestStore } from "./testing/open-test-store.ts";

const processes = 40;
const storesInEach = 5;

/**
 * Saves settings and a thread in each folder until it is killed. Each saved state shows by itself whether it
 * is complete.
 */
const program = `
  import { openTestStore } from ${JSON.stringify(join(import.meta.dirname, "testing/open-test-store.ts"))};
  const save = async (store, digit) => {
    const text = digit.repeat(5000);
    const items = Array(50).fill({ kind: "user", id: "i", text });
    await Promise.all([
      store.setPreferences({ customInstructions: text }),
      store.saveThread({ summary: { id: "a" }, items, usage: {}, last: text }),
    ]);
  };
  const stores = await Promise.all(process.argv.slice(2).map((userData) => openTestStore({ userData })));
  await Promise.all(stores.map((store) => save(store, "0")));
  process.stdout.write("saved");
  for (const store of stores) {
    (async () => {
      for (let round = 1; ; round++) await save(store, String(round % 10));
    })();
  }
`;

/**
 * The bundle runs from the temporary folder, where package imports couldn't be resolved, so
 * `noExternal` puts the dependencies into the one output file.
 */
const buildProgram = (folder: string) =>
  build({
    configFile: false,
    logLevel: "error",
    plugins: [
      {
        name: "program",
        // Null leaves all other ids to Vite's own resolution.
        resolveId: (id) => (id === "program" ? id : null),
        load: (id) => (id === "program" ? program : null),
      },
    ],
    ssr: { noExternal: true },
    build: {
      ssr: true,
      outDir: folder,
      rolldownOptions: { input: "program", output: { entryFileNames: "program.mjs" } },
    },
  });

/**
 * The files are read before a store is opened on the folder, so that they are seen as the kill
 * left them.
 */
async function expectWholeFiles(userData: string): Promise<void> {
  const { customInstructions } = JSON.parse(await readFile(join(userData, "settings.json"), "utf8"));
  // Text cut short, or with the digits of two rounds, differs from its first digit repeated 5000
  // times.
  expect(customInstructions).toBe(String(customInstructions[0]).repeat(5000));
  const thread = JSON.parse(await readFile(join(userData, "threads", "a.json"), "utf8"));
  expect(thread.items).toHaveLength(50);
  // One round uses the same text for the items and for `last`, so a difference would mean a
  // mixture of two rounds.
  expect(thread.last).toBe(thread.items[0].text);

  // Unfinished writes are removed at the next start.
  await openTestStore({ userData });
  expect([await readdir(userData), await readdir(join(userData, "threads"))]).toEqual([
    ["settings.json", "threads"],
    ["a.json"],
  ]);
}

test("200 stores whose process is killed while they save have each file whole, old or new", async () => {
  const folder = await mkdtemp(join(tmpdir(), "killed-"));
  await buildProgram(folder);
  // One iterator serves all four loops. Each takes the next number from it, so no folder is used
  // twice.
  const numbers = Array.from({ length: processes }, (_, number) => number).values();
  const killOneByOne = async () => {
    for (const number of numbers) {
      const folders = Array.from({ length: storesInEach }, (_, store) => join(folder, `${number}-${store}`));
      const child = spawn(process.execPath, [join(folder, "program.mjs"), ...folders]);
      // The program prints only after its first save in all its folders, so from here on both
      // files must exist.
      await once(child.stdout, "data");
      // The delay runs from 0 to 19 ms, as with 19 ms for number 39, so that the kills hit
      // different stages of a save.
      await wait(number % 20);
      child.kill("SIGKILL");
      // Checking earlier could read files that the child is still changing.
      await once(child, "exit");
      await Promise.all(folders.map(expectWholeFiles));
    }
  };
  await Promise.all([killOneByOne(), killOneByOne(), killOneByOne(), killOneByOne()]);
  await rm(folder, { recursive: true });
});
