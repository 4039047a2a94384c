import { spawn } from "node:child_process";
import { once } from "node:events";
import { existsSync, mkdirSync, readdirSync, renameSync, rmSync, statSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as wait } from "node:timers/promises";
import { isProcessAlive } from "../src/shared/node/is-process-alive.ts";
import { BuildFailure, type BuildMode, builds, claimBuild, nameOfSources } from "./find-build.mjs";

const root = join(import.meta.dirname, "..");
const keptBuilds = 3;

export interface Build {
  /** The program that Node runs. */
  readonly main: string;
}

/**
 * Returns a build of the current sources, building it if needed. A build is immutable: its folder is named
 * after the hash of its sources. So one can run while the next is built, and this process can rely on its
 * build until it exits.
 */
export async function ensureBuilt(mode: BuildMode = "development"): Promise<Build> {
  let name = nameOfSources(mode);
  while (!existsSync(join(builds, name))) {
    if (isBeingBuilt(name)) await wait(50);
    else name = await build(name, mode);
  }
  return { main: claimBuild(name) };
}

async function build(name: string, mode: BuildMode): Promise<string> {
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
  // Files that changed during the build may be only partly in it, so such a build is private to this process.
  const finished = nameOfSources(mode) === name ? name : `${name}-${process.pid}`;
  if (existsSync(join(builds, finished))) rmSync(unfinished, { recursive: true });
  else renameSync(unfinished, join(builds, finished));
  removeOldBuilds();
  console.error(`Built in ${((performance.now() - started) / 1000).toFixed(1)} s.`);
  return finished;
}

/** A build in progress has the building process's id appended to its name. */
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
