/** Files that do more than hold data. */
import { relativeQuickly } from "../../../../shared/node/paths.ts";
import type { Place } from "../place.ts";

export const executableExtensions: ReadonlySet<string> = new Set(
  `.app .command .terminal .tool .sh .zsh .bash .csh .ksh .pkg .mpkg .dmg .workflow .action .scpt .scptd
  .applescript .osax .jar .py .rb .pl .js .mjs .cjs .php .prefpane .kext .bundle .plugin .saver .webloc .exe
  .bat .cmd .com .msi .ps1 .psm1 .vbs .vbe .wsf .lnk .scr .reg .hta .cpl .dll .msc .msix .appx .inetloc
  .fileloc .url .shortcut .mobileconfig .service .xpc .appex .framework .qlgenerator .mdimporter
  .component .desktop`.split(/\s+/),
);

/** Whether the file is executable, or is an application or installer bundle. */
export function isExecutableFile(path: string, { disk }: Place): boolean {
  const entry = disk.entry(path);
  if (entry?.kind === "file") return entry.executable;
  return entry !== undefined && /\.(?:app|bundle|pkg|mpkg|prefpane|workflow)\/?$/i.test(path);
}

/** Matches the path of a file that tools run by themselves. */
export const autoRun = new RegExp(
  [
    "(?:^|/)\\.git(?:/|$)",
    "(?:^|/)(?:\\.envrc|eslint\\.config\\.[cm]?[jt]s|\\.eslintrc\\.c?js)$",
    "(?:^|/)\\.vscode/(?:tasks|launch|settings)\\.json$",
    "(?:^|/)\\.(?:tavrino|orvaneai|husky|githooks)/",
  ].join("|"),
);

/** Whether changing the file makes tools run programs. */
export const isAutoRunFile = (path: string, place: Place): boolean => isCalled(autoRun, path, place);

/** Whether the file lists what is hidden from the agent. */
export const isIgnoreFile = (path: string, place: Place): boolean =>
  isCalled(/(?:^|\/)\.(?:tavrino|orvane)ignore$/, path, place);

/** The path below the working folder matches, as it is written or once links are resolved. */
function isCalled(pattern: RegExp, path: string, { cwd, platform, disk }: Place): boolean {
  const written = relativeQuickly(cwd, path);
  const real = relativeQuickly(disk.realPath(cwd), disk.realPath(path));
  return [written, real].some((each) => {
    const name = each.replaceAll("\\", "/");
    // These systems take ".GIT" for the same folder.
    return pattern.test(platform === "darwin" || platform === "win32" ? name.toLowerCase() : name);
  });
}
