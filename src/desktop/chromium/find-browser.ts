import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

export interface BrowserSearch {
  readonly platform: NodeJS.Platform;
  readonly env: Readonly<Record<string, string | undefined>>;
  exists(path: string): boolean;
}

/** Overrides the browser's path, for machines where it is installed in an unusual place. */
export const browserVariable = "TAVRINO_BROWSER";

/** Returns the path of an installed Chromium, Chrome or Edge, in this order. */
export function findBrowser(
  search: BrowserSearch = { platform: process.platform, env: process.env, exists: existsSync },
): string | undefined {
  const chosen = search.env[browserVariable];
  return chosen || browserPaths(search).find((path) => search.exists(path));
}

function browserPaths({ platform, env }: BrowserSearch): string[] {
  if (platform === "darwin") {
    const programs = ["Chromium", "Google Chrome", "Microsoft Edge"];
    return ["/Applications", `${env.HOME}/Applications`].flatMap((folder) =>
      programs.map((name) => `${folder}/${name}.app/Contents/MacOS/${name}`),
    );
  }
  if (platform === "win32") {
    const folders = [env.LOCALAPPDATA, env.PROGRAMFILES, env["PROGRAMFILES(X86)"]].filter(Boolean);
    const programs = [
      "Chromium\\Application\\chrome.exe",
      "Google\\Chrome\\Application\\chrome.exe",
      "Microsoft\\Edge\\Application\\msedge.exe",
    ];
    return programs.flatMap((program) => folders.map((folder) => `${folder}\\${program}`));
  }
  // Distributions put a wrapper script on the path, which takes a third of the start-up time and loads their
  // own extensions. The binary itself is tried first.
  const programs = [
    "/usr/lib/chromium/chromium",
    "/usr/lib/chromium-browser/chromium-browser",
    "/usr/lib64/chromium-browser/chromium-browser",
    "/opt/google/chrome/chrome",
    "/opt/microsoft/msedge/msedge",
  ];
  const names = ["chromium", "chromium-browser", "google-chrome", "google-chrome-stable", "microsoft-edge"];
  const folders = (env.PATH ?? "").split(delimiter).filter(Boolean);
  return [...programs, ...names.flatMap((name) => folders.map((folder) => join(folder, name)))];
}
