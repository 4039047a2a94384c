/** Folders that an agent may not read or change like others. */
import { basename, dirname, resolve, sep } from "node:path";
import { memoize } from "../../../../shared/memoize.ts";
import { isInside, resolveQuickly } from "../../../../shared/node/paths.ts";
import type { Place } from "../place.ts";
import type { Disk } from "./disk.ts";
import { couldLieIn, hasWildcard } from "./path-pattern.ts";
import type { NamedPath } from "./paths-in-command.ts";
import { isInProcess } from "./process-links.ts";

/** Keys, passwords and browser profiles, below the home folder. A single file counts like a folder. */
const sensitiveNames = [
  ".ssh",
  ".aws",
  ".gnupg",
  ".gpg",
  ".kube",
  ".docker",
  ".config/gh",
  ".config/gcloud",
  ".azure",
  ".netrc",
  ".npmrc",
  ".pypirc",
  ".git-credentials",
  "AppData/Roaming/gcloud",
  "AppData/Roaming/gnupg",
  "AppData/Roaming/Microsoft/Credentials",
  "AppData/Local/Microsoft/Credentials",
  "AppData/Roaming/Mozilla/Firefox",
  "AppData/Local/Google/Chrome/User Data",
  "AppData/Local/Microsoft/Edge/User Data",
  "Library/Keychains",
  "Library/Cookies",
  "Library/Application Support/Google/Chrome",
  "Library/Application Support/Firefox",
  "Library/Safari",
];

const sensitiveStart = new RegExp(
  [...new Set(sensitiveNames.map((name) => name.replace(/\/.*/, "").replace(".", "\\.")))].join("|"),
);

/** Where keys, passwords and browser profiles lie. */
export const sensitivePathsBelow = memoize((home: string) =>
  sensitiveNames.map((name) => resolve(home, name)),
);

const liesIn = (folder: string, path: string): boolean =>
  path.startsWith(folder) && (path.length === folder.length || path.charAt(folder.length) === sep);

/** Returns a test for paths in folders of keys or passwords, as written or with links resolved. */
export function sensitivePaths({ home, disk }: Place): (path: NamedPath) => boolean {
  const folders = [...sensitivePathsBelow(home), ...realSensitiveFolders(home, disk)];
  return ({ path, isPattern }) => {
    const isIn = isPattern ? couldLieIn : liesIn;
    const written = resolveQuickly(path);
    const real = isPattern ? realPattern(path, disk.realPath) : disk.realPath(path);
    return isInProcess(real) || folders.some((folder) => isIn(folder, written) || isIn(folder, real));
  };
}

/** Whether a sensitive folder lies below this one, which is given with its links resolved. */
export const holdsSensitivePath = (realFolder: string, { home, disk }: Place): boolean =>
  realSensitiveFolders(home, disk).some(
    (folder) => isInside(realFolder, folder) && disk.entry(folder) !== undefined,
  );

/** Returns the real paths of the sensitive folders that exist. */
function realSensitiveFolders(home: string, disk: Disk): readonly string[] {
  const existing = disk.names(home);
  const links = disk.links(home);
  const realHome = disk.realPath(home);
  return sensitiveNames.flatMap((name) => {
    const first = name.replace(/\/.*/, "");
    if (!existing.includes(first)) return [];
    return first !== name || links.includes(first)
      ? [disk.realPath(resolve(home, name))]
      : [resolve(realHome, name)];
  });
}

/** Resolves the folders before the first wildcard. */
function realPattern(pattern: string, realPath: (path: string) => string): string {
  const folder = dirname(pattern);
  const start = hasWildcard(folder) ? realPattern(folder, realPath) : realPath(folder);
  return `${start}${sep}${basename(pattern)}`;
}

/**
 * Whether a text such as a script names a folder of keys anywhere. Only the literal text counts; paths that
 * are words of the command are checked one by one.
 */
export function mentionsSensitiveFolder(text: string, { cwd, home }: Place): boolean {
  if (!sensitiveStart.test(text)) return false;
  const runs = text.match(/(?:~|\$HOME|\$\{HOME\}|\.\.\/|\/)[^\s'"`;&|<>()]*/g) ?? [];
  return runs.some((run) => {
    const path = run.replace(/^(?:~(?=\/|$)|\$HOME|\$\{HOME\})/, home);
    return (
      /^(?:\/|\.\.)/.test(path) &&
      sensitivePathsBelow(home).some((folder) => liesIn(folder, resolve(cwd, path)))
    );
  });
}

/**
 * Whether the path is in the application's own data, which no agent may touch, and not in a working folder
 * that lies there.
 */
export function isProtected(
  { path, isPattern }: NamedPath,
  protectedPaths: readonly string[],
  { ownFolder, disk }: Place,
): boolean {
  const isIn = isPattern ? couldLieIn : liesIn;
  const written = resolveQuickly(path);
  const real = isPattern ? realPattern(path, disk.realPath) : disk.realPath(path);
  return protectedPaths.some(
    (folder) =>
      (isIn(folder, written) && !liesIn(ownFolder, written)) ||
      (isIn(disk.realPath(folder), real) && !liesIn(disk.realPath(ownFolder), real)),
  );
}

/**
 * Whether a text names the application's own data, in any spelling of the path. `forms` are the text with and
 * without quoting and expansions.
 */
export function mentionsProtected(
  forms: readonly string[],
  protectedPaths: readonly string[],
  { ownFolder, home, disk }: Place,
): boolean {
  const names = protectedPaths
    .flatMap((path) => [path, disk.realPath(path)])
    .flatMap((path) => {
      const below =
        /^[/\\]/.test(path.slice(home.length)) && path.startsWith(home) ? path.slice(home.length + 1) : "";
      if (below.length > 3) return [below];
      return below ? [path, `~/${below}`, `$home/${below}`, `\${home}/${below}`] : [path];
    })
    .filter((name) => name.length > 3)
    .map((name) => name.toLowerCase());
  return forms.some((form) => {
    const text = form.toLowerCase();
    const found = names.filter((name) => text.includes(name));
    if (found.length === 0 || ownFolder.length < 2) return found.length > 0;
    const elsewhere = text.replaceAll(ownFolder.toLowerCase(), " ");
    return found.some((name) => elsewhere.includes(name));
  });
}
