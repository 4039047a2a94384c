/** Folders that an agent may not read or change like others. */
import { basename, dirname, resolve, sep } from "node:path";
import { remember } from "../../../shared/remember.ts";
import { couldLieIn, hasWildcard } from "./path-pattern.ts";
import type { NamedPath } from "./paths-in-command.ts";
import type { Place } from "./place.ts";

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

const sensitiveFolders = remember((home: string) => sensitiveNames.map((name) => resolve(home, name)));

const liesIn = (folder: string, path: string): boolean =>
  path.startsWith(folder) && (path.length === folder.length || path.charAt(folder.length) === sep);

/** In a folder of keys or passwords, as the path is written or once its links are resolved. */
export function isSensitive({ path, isPattern }: NamedPath, { home, disk }: Place): boolean {
  const written = resolve(path);
  const real = isPattern ? realPattern(path, disk.realPath) : disk.realPath(path);
  const isIn = isPattern ? couldLieIn : liesIn;
  return sensitiveFolders(home).some(
    (folder) => isIn(folder, written) || isIn(folder, real) || isIn(disk.realPath(folder), real),
  );
}

/** Resolves the folders before the first wildcard. */
function realPattern(pattern: string, realPath: (path: string) => string): string {
  const folder = dirname(pattern);
  const start = hasWildcard(folder) ? realPattern(folder, realPath) : realPath(folder);
  return `${start}${sep}${basename(pattern)}`;
}

/**
 * A text such as a script names a folder of keys somewhere. Only what is written counts; paths that
 * are words of the command are looked at one by one.
 */
export function mentionsSensitiveFolder(text: string, { home }: Pick<Place, "home">): boolean {
  const runs = text.match(/(?:~|\$HOME|\$\{HOME\}|\/)[^\s'"`;&|<>()]*/g) ?? [];
  return runs.some((run) => {
    const path = run.replace(/^(?:~(?=\/|$)|\$HOME|\$\{HOME\})/, home);
    return path.startsWith("/") && sensitiveFolders(home).some((folder) => liesIn(folder, resolve(path)));
  });
}

/** In the application's own data, which no agent may touch, and not in a working folder that lies there. */
export function isProtected(
  { path, isPattern }: NamedPath,
  protectedPaths: readonly string[],
  { cwd, disk }: Place,
): boolean {
  const isIn = isPattern ? couldLieIn : liesIn;
  const written = resolve(path);
  const real = isPattern ? realPattern(path, disk.realPath) : disk.realPath(path);
  return protectedPaths.some(
    (folder) =>
      (isIn(folder, written) && !liesIn(cwd, written)) ||
      (isIn(disk.realPath(folder), real) && !liesIn(disk.realPath(cwd), real)),
  );
}

/** The text names the application's own data, in any of the ways in which one writes a path. */
export function mentionsProtected(
  text: string,
  protectedPaths: readonly string[],
  { cwd, home, disk }: Place,
): boolean {
  if (protectedPaths.length === 0) return false;
  const plain = text
    .replace(/\\\r?\n|['"]/g, "")
    .replace(/\\(.)/gs, "$1")
    .toLowerCase();
  const searched = cwd.length > 1 ? plain.replaceAll(cwd.toLowerCase(), " ") : plain;
  return protectedPaths
    .flatMap((path) => [path, disk.realPath(path)])
    .flatMap((path) => {
      const below =
        path.startsWith(`${home}/`) || path.startsWith(`${home}\\`) ? path.slice(home.length + 1) : "";
      return below ? [path, `~/${below}`, `$home/${below}`, `\${home}/${below}`, below] : [path];
    })
    .some((path) => path.length > 3 && searched.includes(path.toLowerCase()));
}
