/*
 * Runs the openers against small shell scripts in place of real programs. Each test gets a new
 * folder whose "bin" is the whole search path, so a program is installed only once the test has
 * written it. The scripts write what they were given to a log in that folder, which is read after
 * the call has returned. A second connection to a private bus plays the file manager.
 */
import { chmod, mkdir, mkdtemp, readFile, rm, writeFile } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openPrivateBus } from "../../../tests/support/private-bus.ts";
import { isProcessAlive } from "../../shared/node/is-process-alive.ts";
import { openAddress, openPath, revealPath } from "./open.ts";

let folder: string;
let env: NodeJS.ProcessEnv;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), "open-"));
  env = { PATH: join(folder, "bin") };
  await mkdir(join(folder, "bin"));
});
afterEach(() => rm(folder, { recursive: true }));

async function installProgram(name: string, script: string): Promise<void> {
  // The script inherits a search path that holds only the test's own programs, so it sets the
  // usual one to find tools such as `sleep`.
  await writeFile(join(folder, "bin", name), `#!/bin/sh\nPATH=/usr/bin:/bin\n${script}\n`);
  await chmod(join(folder, "bin", name), 0o755);
}
const logged = () => readFile(join(folder, "log"), "utf8");

test("an address reaches the browser as one argument, and a failure is told", async () => {
  await expect(openAddress("https://a.example", env)).rejects.toThrow("no program");
  await installProgram("x-www-browser", `printf '[%s]' "$@" > ${folder}/log`);
  await openAddress("https://a.example/?q=$(x)&b='c d'", env);
  // The brackets would show an argument that was split. URL parsing encodes the quotes and the
  // space, while `$(x)` arrives unchanged, which shows that no shell has evaluated it.
  expect(await logged()).toBe("[https://a.example/?q=$(x)&b=%27c%20d%27]");

  // This opener is tried before the browser installed above, and its failure ends the attempt:
  // only a missing program leads on to the next one.
  await installProgram("xdg-open", "exit 4");
  await expect(openAddress("https://a.example", env)).rejects.toThrow("code 4");
  await expect(openAddress("file:///etc/passwd", env)).rejects.toThrow("Not a web address");
});

test("a program that keeps running is neither waited for nor ended", async () => {
  // `exec` keeps the process id of the shell, so the logged number is that of the running `sleep`.
  await installProgram("xdg-open", `echo $$ > ${folder}/log; exec sleep 20`);
  await openPath(folder, env);
  const opened = Number(await logged());
  expect(isProcessAlive(opened)).toBe(true);
  process.kill(opened);
});

test("a file is shown in the file manager, else its nearest folder is opened", async () => {
  await expect(openPath(join(folder, "missing"), env)).rejects.toThrow("ENOENT");
  await installProgram("xdg-open", `printf '%s' "$1" > ${folder}/log`);
  const file = join(folder, "a b#.txt");
  await writeFile(file, "");
  const privateBus = await openPrivateBus();
  const bus = await privateBus.connect();
  // Nobody owns the file manager's name yet, so the call over the bus fails and the containing
  // folder is opened instead.
  await revealPath(file, bus, env);
  expect(await logged()).toBe(folder);

  const shown: unknown[] = [];
  const name = "org.freedesktop.FileManager1";
  const run = (addresses: unknown) => {
    shown.push(addresses);
    return [];
  };
  const manager = await privateBus.connect();
  manager.serve("/org/freedesktop/FileManager1", [
    { name, methods: { ShowItems: { takes: ["as", "s"], answers: [], run } } },
  ]);
  await manager.takeName(name);
  await revealPath(file, bus, env);
  // Neither "later" nor its child exists, so the file manager is not asked and `shown` keeps its
  // single entry. The nearest folder that exists is "bin".
  await revealPath(join(folder, "bin", "later", "still later"), bus, env);
  expect(shown).toEqual([[`file://${folder}/a%20b%23.txt`]]);
  expect(await logged()).toBe(join(folder, "bin"));
  await privateBus.close();
});
