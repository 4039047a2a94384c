/*
 * Gathers the license texts of the npm packages whose code went into the bundles. The build's
 * source maps name the source files, each path is cut back to its package folder, and every folder
 * gives one section of the text. A package without a license file makes the whole run fail.
 */
import { readdir, readFile, writeFile } from "node:fs/promises";
import { dirname, join, relative, resolve } from "node:path";

const licenseFile = /^(?:licen[cs]e|copying|notice|thirdpartynotices)/i;

/** Writes the licenses of all packages that are bundled into the build. Other packages keep theirs beside them. */
export async function writeLicenses(path: string, build: string, root: string): Promise<void> {
  // The editor is built by itself, without source maps.
  const folders = new Set([join(root, "node_modules/monaco-editor"), ...(await bundledPackages(build))]);
  const texts = await Promise.all([...folders].sort().map((folder) => describePackage(folder, root)));
  await writeFile(path, texts.join(`\n${"-".repeat(80)}\n\n`));
}

async function bundledPackages(build: string): Promise<readonly string[]> {
  const entries = await readdir(build, { recursive: true, withFileTypes: true });
  const maps = entries.filter(({ name }) => name.endsWith(".map"));
  const sources = maps.map(async ({ parentPath, name }) => {
    const path = join(parentPath, name);
    const map: { readonly sources: readonly string[] } = JSON.parse(await readFile(path, "utf8"));
    return map.sources.map((source) => resolve(dirname(path), source).replaceAll("\\", "/"));
  });
  return (await Promise.all(sources))
    .flat()
    .flatMap((source) => /^.*\/node_modules\/(?:@[^/]+\/)?[^/]+(?=\/)/.exec(source) ?? []);
}

async function describePackage(folder: string, root: string): Promise<string> {
  const { name, version, license } = JSON.parse(await readFile(join(folder, "package.json"), "utf8"));
  const files = (await readdir(folder)).filter((file) => licenseFile.test(file)).sort();
  if (files.length === 0) throw new Error(`${relative(root, folder)} has no license file.`);
  const texts = await Promise.all(files.map((file) => readFile(join(folder, file), "utf8")));
  return `${name} ${version} (${license ?? "see below"})\n\n${texts.map((text) => text.trim()).join("\n\n")}\n`;
}
