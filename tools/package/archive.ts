/*
 * Builds an installation folder, packs it with tar and describes the archive for updates.
 * createArchive has writeInstallation fill a temporary folder, packs it there and moves the result
 * out. writeFeed comes after that, because it reads the finished archive back for its size and
 * hash.
 */
import { createHash } from "node:crypto";
import { cp, mkdir, mkdtemp, readFile, rename, rm, writeFile } from "node:fs/promises";
import { basename, dirname, join } from "node:path";
import type { PackageSettings } from "../../src/main/core/build-settings.ts";
import { archiveRoot } from "../../src/main/core/updates/update-client.ts";
import { currentTarget, signFeedEntry } from "../../src/main/core/updates/update-feed.ts";
import { brandIcon } from "../../src/shared/brand-mark.ts";
import { runChild } from "../../src/shared/node/run-child.ts";
import { copyContents } from "./contents.ts";

const launchers = process.platform === "win32" ? ["tavrino.cmd"] : ["tavrino"];
const desktopFiles = process.platform === "linux" ? ["tavrino.desktop", "add-to-menu"] : [];

/** Writes the archive that people unpack and that updates are taken from. Returns its path. */
export async function createArchive(outFolder: string, settings: PackageSettings): Promise<string> {
  const name = `tavrino-${settings.version}-${currentTarget}.tar.gz`;
  await mkdir(outFolder, { recursive: true });
  // Staging lies inside the output folder, so the rename below stays on one file system, and the
  // archive gets its final place only after tar has succeeded.
  const staging = await mkdtemp(join(outFolder, ".staging-"));
  try {
    await writeInstallation(join(staging, archiveRoot), settings);
    const { code, stderr } = await runChild("tar", ["-czf", name, archiveRoot], { cwd: staging });
    if (code !== 0) throw new Error(`tar failed: ${stderr}`);
    await rename(join(staging, name), join(outFolder, name));
    return join(outFolder, name);
  } finally {
    await rm(staging, { recursive: true, force: true });
  }
}

/** Writes the application into a folder, as it lies there after unpacking. */
export async function writeInstallation(folder: string, settings: PackageSettings): Promise<void> {
  const version = join(folder, "versions", settings.version);
  await copyContents(version);
  // The settings are spread last, so a name or type among them would win. With type "module", Node
  // reads this version's .js files as ES modules.
  const manifest = { name: "tavrino", type: "module", ...settings };
  await writeFile(join(version, "package.json"), `${JSON.stringify(manifest, null, 2)}\n`);
  // launch.cjs trims this text and uses it as a folder name: "1.2.0" loads
  // versions/1.2.0/main/main.cjs. It must therefore equal the folder chosen above.
  await writeFile(join(folder, "current"), `${settings.version}\n`);
  await writeFile(join(folder, "tavrino.svg"), brandIcon);
  for (const name of ["launch.cjs", "README.txt", ...launchers, ...desktopFiles]) {
    await cp(join(import.meta.dirname, "files", name), join(folder, name));
  }
}

/** Makes the archive's folder an update feed. */
export async function writeFeed(archive: string, version: string, privateKey: string): Promise<void> {
  const data = await readFile(archive);
  const sha512 = createHash("sha512").update(data).digest("hex");
  // Size and hash come from the same bytes in memory, so they describe the same content.
  const entry = { target: currentTarget, version, archive: basename(archive), bytes: data.length, sha512 };
  for (const [name, content] of Object.entries(signFeedEntry(entry, privateKey))) {
    await writeFile(join(dirname(archive), name), content);
  }
}
