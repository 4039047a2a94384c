// Finds the build of the present sources. When nothing has changed, `npm start` needs no other part of the
// build; that this is plain JavaScript, which loads at once, makes it half a second quicker.
import { createHash } from "node:crypto";
import { existsSync, mkdirSync, readdirSync, readFileSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";

const root = join(import.meta.dirname, "..");
export const builds = join(root, "build");

/** The build errors have been printed already. */
export class BuildFailure extends Error {}

/** @typedef {"development" | "packaged"} BuildMode */

/**
 * Returns the program that Node runs, if the sources have been built as they are now. The build stays
 * there until this process ends.
 *
 * @param {BuildMode} mode
 * @returns {string | undefined}
 */
export function findBuild(mode = "development") {
  const name = nameOfSources(mode);
  return existsSync(join(builds, name)) ? claimBuild(name) : undefined;
}

export function claimBuild(/** @type {string} */ name) {
  const users = join(builds, name, "users");
  mkdirSync(users, { recursive: true });
  writeFileSync(join(users, String(process.pid)), "");
  return join(builds, name, "main/main.cjs");
}

/** Returns a build name that is a hash of the sources. */
export function nameOfSources(/** @type {BuildMode} */ mode) {
  const entries = ["src", "native/helper"].flatMap((folder) =>
    readdirSync(join(root, folder), { recursive: true, withFileTypes: true }),
  );
  const sources = entries.filter((entry) => entry.isFile() && !/\.test\.tsx?$/.test(entry.name));
  const others = [
    "package-lock.json",
    "vite.config.ts",
    "tools/external-packages.ts",
    "tools/editor-plugin.ts",
  ];
  const files = [
    ...others.map((path) => join(root, path)),
    ...sources.map((entry) => join(entry.parentPath, entry.name)).sort(),
  ];
  const states = createHash("sha1");
  for (const path of files) {
    const { size, mtimeMs, ctimeMs, ino } = statSync(path);
    states.update(`${path}\0${size} ${mtimeMs} ${ctimeMs} ${ino}\0`);
  }
  // Hashing all files takes ten times as long as checking their metadata, so the name is cached.
  const cacheFile = join(builds, `name-${mode}`);
  const state = states.digest("hex");
  const [knownState, knownName] = existsSync(cacheFile) ? readFileSync(cacheFile, "utf8").split(" ") : [];
  if (knownState === state && knownName) return knownName;

  const texts = createHash("sha1").update(mode);
  for (const path of files) texts.update(`\0${path}\0`).update(readFileSync(path));
  const name = `app-${texts.digest("hex").slice(0, 12)}`;
  mkdirSync(builds, { recursive: true });
  writeFileSync(cacheFile, `${state} ${name}`);
  return name;
}
