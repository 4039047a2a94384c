// On macOS and Windows nothing is installed for the person; they are told what is missing and how to get it.
import { posix, win32 } from "node:path";

/**
 * Returns a line for each program that the application needs and that is not there.
 *
 * @param {"darwin" | "win32"} platform
 * @param {NodeJS.ProcessEnv} env
 * @param {(path: string) => boolean} exists
 * @returns {string[]}
 */
export function findMissingPrograms(platform, env, exists) {
  return (platform === "darwin" ? macPrograms(env) : windowsPrograms(env))
    .filter(({ paths }) => !paths.some(exists))
    .map(({ name, install }) => `${name}: ${install}`);
}

const browser = "Chromium, Chrome or Edge";

function macPrograms(/** @type {NodeJS.ProcessEnv} */ env) {
  // The application adds these two to its search path.
  const folders = [...(env.PATH ?? "").split(":"), "/opt/homebrew/bin", "/usr/local/bin"].filter(Boolean);
  const onPath = (/** @type {string} */ name) => folders.map((folder) => posix.join(folder, name));
  const browsers = ["/Applications", `${env.HOME}/Applications`].flatMap((folder) =>
    ["Chromium", "Google Chrome", "Microsoft Edge"].map(
      (name) => `${folder}/${name}.app/Contents/MacOS/${name}`,
    ),
  );
  return [
    ...(env.TAVRINO_BROWSER
      ? []
      : [{ name: browser, paths: browsers, install: "brew install --cask google-chrome" }]),
    { name: "git", paths: onPath("git"), install: "xcode-select --install" },
    { name: "ripgrep", paths: onPath("rg"), install: "brew install ripgrep" },
  ];
}

function windowsPrograms(/** @type {NodeJS.ProcessEnv} */ env) {
  const folders = (env.PATH ?? "").replaceAll('"', "").split(";").filter(Boolean);
  const onPath = (/** @type {string} */ name) => folders.map((folder) => win32.join(folder, `${name}.exe`));
  const browsers = [env.LOCALAPPDATA, env.PROGRAMFILES, env["PROGRAMFILES(X86)"]].flatMap((folder) => [
    `${folder}\\Chromium\\Application\\chrome.exe`,
    `${folder}\\Google\\Chrome\\Application\\chrome.exe`,
    `${folder}\\Microsoft\\Edge\\Application\\msedge.exe`,
  ]);
  return [
    ...(env.TAVRINO_BROWSER
      ? []
      : [{ name: browser, paths: browsers, install: "winget install Microsoft.Edge" }]),
    { name: "git", paths: onPath("git"), install: "winget install Git.Git" },
    { name: "ripgrep", paths: onPath("rg"), install: "winget install BurntSushi.ripgrep.MSVC" },
  ];
}
