import { existsSync } from "node:fs";
import { cp, readFile } from "node:fs/promises";
import { dirname, join, relative } from "node:path";
import { ensureBuilt } from "../build.ts";
import { externalPackages } from "../external-packages.ts";
import { writeLicenses } from "./licenses.ts";

const root = join(import.meta.dirname, "../..");

/** Folders of the repository that the packaged code finds beside "main" and "page". */
const carriedFolders: readonly string[] = ["adapters"];

/** Packages also bring their tests, web sites and TypeScript sources. */
const isNeeded = (path: string): boolean => {
  const [, inPackage = ""] = /.*[\\/]node_modules[\\/](?:@[^\\/]+[\\/])?[^\\/]+(.*)/.exec(path) ?? [];
  return (
    !/\.map$/.test(path) &&
    !/[\\/](?:tests?|__tests__|examples|website|\.github)$|\.[cm]?tsx?$/.test(inPackage)
  );
};

/** Copies everything that belongs to one version of the application. */
export async function copyContents(target: string): Promise<void> {
  const build = join((await ensureBuilt("packaged")).main, "../..");
  const packages = await withDependencies(externalPackages);
  const copies = [
    ...["main", "page"].map((name) => ({ from: join(build, name), to: name })),
    ...carriedFolders.map((name) => ({ from: join(root, name), to: name })),
    ...packages.map((folder) => ({ from: folder, to: relative(root, folder) })),
  ];
  for (const { from, to } of copies) {
    await cp(from, join(target, to), {
      recursive: true,
      verbatimSymlinks: true,
      filter: isNeeded,
    });
  }
  await writeLicenses(join(target, "third-party-licenses.txt"), build, root);
}

/** Returns the folders of the packages and of all they depend on. Those for other systems are not installed. */
async function withDependencies(names: readonly string[]): Promise<readonly string[]> {
  const folders = new Set(names.flatMap((name) => findPackage(name, root) ?? []));
  // A set's loop also visits what is added meanwhile.
  for (const folder of folders) {
    const { dependencies, optionalDependencies } = JSON.parse(
      await readFile(join(folder, "package.json"), "utf8"),
    );
    for (const name of Object.keys({ ...dependencies, ...optionalDependencies })) {
      const found = findPackage(name, folder);
      if (found) folders.add(found);
    }
  }
  return [...folders];
}

function findPackage(name: string, from: string): string | undefined {
  const folder = join(from, "node_modules", name);
  if (existsSync(folder)) return folder;
  return from === root ? undefined : findPackage(name, dirname(from));
}
