import { spawn } from "node:child_process";
import { createHash } from "node:crypto";
import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync, writeFileSync } from "node:fs";
import { readdir, readFile } from "node:fs/promises";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { isProcessAlive } from "../src/shared/node/is-process-alive.ts";

const root = join(import.meta.dirname, "..");
const builds = join(root, "build");
const keptBuilds = 3;

/** What is wrong with the sources has been printed already. */
export class BuildFailure extends Error {}

export interface Build {
  /** The program that Node runs. */
  readonly main: string;
}

/**
 * Answers a build of the present sources, after making it if there is none. A build never changes: its
 * folder is named after its sources. So one can run while the next is made, and this process can count
 * on its build until it ends.
 */
export async function ensureBuilt(mode: "development" | "packaged" = "development"): Promise<Build> {
  let name = await nameOfSources(mode);
  while (!existsSync(join(builds, name))) {
    if (isBeingBuilt(name)) await wait(50);
    else name = await build(name, mode);
  }
  const users = join(builds, name, "users");
  mkdirSync(users, { recursive: true });
  writeFileSync(join(users, String(process.pid)), "");
  return { main: join(builds, name, "main/main.js") };
}

async function build(name: string, mode: string): Promise<string> {
  const started = performance.now();
  const unfinished = join(builds, `${name}.${process.pid}`);
  mkdirSync(unfinished, { recursive: true });
  // Test runners set NODE_ENV, which would give another build.
  const env = { ...process.env, NODE_ENV: undefined, TAVRINO_BUILD: unfinished };
  const vite = join(root, "node_modules/vite/bin/vite.js");
  const child = spawn(process.execPath, [vite, "build", "--app", "--mode", mode], {
    cwd: root,
    env,
    stdio: ["ignore", 2, 2],
  });
  const [code] = await once(child, "close");
  if (code !== 0) {
    rmSync(unfinished, { recursive: true });
    throw new BuildFailure("The application could not be built.");
  }
  // Files that were changed meanwhile may have gone in half, so that only this process gets that build.
  const finished = (await nameOfSources(mode)) === name ? name : `${name}-${process.pid}`;
  if (existsSync(join(builds, finished))) rmSync(unfinished, { recursive: true });
  else renameSync(unfinished, join(builds, finished));
  removeOldBuilds();
  console.error(`Built in ${((performance.now() - started) / 1000).toFixed(1)} s.`);
  return finished;
}

async function nameOfSources(mode: string): Promise<string> {
  const entries = await readdir(join(root, "src"), { recursive: true, withFileTypes: true });
  const sources = entries.filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name));
  const paths = sources.map((entry) => join(entry.parentPath, entry.name)).sort();
  const others = ["package-lock.json", "vite.config.ts", "tools/editor-plugin.ts"].map((path) =>
    join(root, path),
  );
  const files = [...others, ...paths];
  const contents = await Promise.all(files.map((path) => readFile(path)));
  const hash = createHash("sha1").update(mode);
  for (const [index, path] of files.entries()) {
    hash.update(`\0${path}\0`).update(contents[index] ?? "");
  }
  return `app-${hash.digest("hex").slice(0, 12)}`;
}

/** While it is being made, a build has its maker's process id behind its name. */
const makerOf = (entry: string) => Number(entry.split(".")[1]);

const isBeingBuilt = (name: string) =>
  listBuilds().some((entry) => entry.startsWith(`${name}.`) && isProcessAlive(makerOf(entry)));

const listBuilds = () =>
  existsSync(builds) ? readdirSync(builds).filter((entry) => entry.startsWith("app-")) : [];

function removeOldBuilds(): void {
  const changed = (entry: string) => statSync(join(builds, entry)).mtimeMs;
  const unused = listBuilds().filter((entry) => !processesOf(entry).some(isProcessAlive));
  for (const entry of unused.sort((a, b) => changed(b) - changed(a)).slice(keptBuilds)) {
    rmSync(join(builds, entry), { recursive: true, force: true });
  }
}

function processesOf(entry: string): number[] {
  if (entry.includes(".")) return [makerOf(entry)];
  const users = join(builds, entry, "users");
  return existsSync(users) ? readdirSync(users).map(Number) : [];
}
