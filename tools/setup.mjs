// Installs what the application and its tests need. It runs on a machine that has nothing but Node and
// npm, so it may use no package.
import { spawnSync } from "node:child_process";
import { existsSync, readFileSync } from "node:fs";
import { delimiter, join } from "node:path";
import { chosenTests } from "./chosen-tests.mjs";
import { findMissingPrograms } from "./missing-programs.mjs";

const root = join(import.meta.dirname, "..");
const oldestNode = [20, 19];

/**
 * A program or file that must be there, one of several that serve, and the Debian packages that bring it.
 *
 * @typedef {{ readonly oneOf: readonly string[], readonly packages: readonly string[] }} Need
 */

/** @type {readonly Need[]} */
const toUnitTest = [
  { oneOf: ["git"], packages: ["git"] },
  { oneOf: ["rg"], packages: ["ripgrep"] },
];

/** @type {readonly Need[]} */
const toStart = [
  ...toUnitTest,
  {
    oneOf: [
      process.env.TAVRINO_BROWSER || "chromium",
      "chromium-browser",
      "google-chrome",
      "google-chrome-stable",
      "microsoft-edge",
    ],
    packages: ["chromium", "chromium-sandbox"],
  },
  // The speech engine links to it.
  {
    oneOf: ["x86_64-linux-gnu/", "aarch64-linux-gnu/", "../lib64/", ""].map(
      (folder) => `/usr/lib/${folder}libgomp.so.1`,
    ),
    packages: ["libgomp1"],
  },
];

/** @type {readonly Need[]} */
const toStartWithoutDisplay = [
  { oneOf: ["Xvfb"], packages: ["xvfb"] },
  { oneOf: ["openbox"], packages: ["openbox"] },
  { oneOf: ["xprop"], packages: ["x11-utils"] },
];

/** @type {readonly Need[]} */
const toDrive = [
  { oneOf: ["dbus-daemon"], packages: ["dbus"] },
  { oneOf: ["gnome-keyring-daemon"], packages: ["gnome-keyring"] },
];

/** @type {readonly Need[]} */
const toTest = [
  ...toStartWithoutDisplay,
  ...toDrive,
  { oneOf: ["dunst"], packages: ["dunst"] },
  { oneOf: ["sshd"], packages: ["openssh-server"] },
  { oneOf: ["ssh-keygen"], packages: ["openssh-client"] },
  { oneOf: ["pgrep"], packages: ["procps"] },
  { oneOf: ["/usr/libexec/gcr-prompter"], packages: ["gcr"] },
  { oneOf: ["xdotool"], packages: ["xdotool"] },
  { oneOf: ["mousepad"], packages: ["mousepad"] },
  { oneOf: ["galculator"], packages: ["galculator"] },
  { oneOf: ["gnome-text-editor"], packages: ["gnome-text-editor"] },
  { oneOf: ["featherpad"], packages: ["featherpad"] },
  { oneOf: ["dbus-send"], packages: ["dbus-bin"] },
  { oneOf: ["gdbus"], packages: ["libglib2.0-bin"] },
  { oneOf: ["/usr/libexec/at-spi-bus-launcher"], packages: ["at-spi2-core", "libxtst6"] },
  { oneOf: ["mcs"], packages: ["mono-mcs"] },
  { oneOf: ["/usr/lib/mono/4.5/WindowsBase.dll"], packages: ["libmono-windowsbase4.0-cil"] },
  { oneOf: ["/usr/lib/mono/4.5/System.Drawing.dll"], packages: ["libmono-system-drawing4.0-cil"] },
  {
    oneOf: ["/usr/lib/mono/4.5/System.Web.Extensions.dll"],
    packages: ["libmono-system-web-extensions4.0-cil"],
  },
  {
    oneOf: ["/usr/lib/mono/4.5/System.Windows.Forms.dll"],
    packages: ["libmono-system-windows-forms4.0-cil"],
  },
  { oneOf: ["import"], packages: ["imagemagick"] },
  { oneOf: ["espeak-ng"], packages: ["espeak-ng"] },
  { oneOf: ["openssl"], packages: ["openssl"] },
  { oneOf: ["xclip"], packages: ["xclip"] },
  { oneOf: ["setxkbmap"], packages: ["x11-xkb-utils"] },
  { oneOf: ["/usr/share/fonts/truetype/noto"], packages: ["fonts-noto-core"] },
  { oneOf: ["/usr/share/fonts/opentype/noto"], packages: ["fonts-noto-cjk"] },
];

/** @type {readonly Need[]} */
const toTestWindows = [
  { oneOf: ["wine"], packages: ["wine", "wine64"] },
  { oneOf: ["ld"], packages: ["binutils"] },
];

const hasDisplay = Boolean(process.env.DISPLAY || process.env.WAYLAND_DISPLAY);
const toShow = [...toStart, ...(hasDisplay ? [] : toStartWithoutDisplay)];

/**
 * What each command uses. One that is not listed needs only the npm packages.
 *
 * @type {Readonly<Record<string, readonly Need[]>>}
 */
const needsByCommand = {
  start: toShow,
  dev: toShow,
  demo: [...toShow, ...toDrive],
  drive: [...toStart, ...toStartWithoutDisplay, ...toDrive],
  bench: [...toStart, ...toTest],
  test: [...toStart, ...toTest],
  unit: toUnitTest,
  "test-windows": [...toStartWithoutDisplay, ...toTestWindows],
};

/**
 * Folders with a package file of their own, and the commands that need them: the protocol adapters of the local
 * agents, and the real agents (about 750 MB) that only tests run.
 */
const extraPackageFolders = {
  adapters: ["start", "dev", "package", "test"],
  "tests/peers": ["test"],
};

/**
 * Ends the process with an explanation when something is missing that it can't install.
 *
 * @param {string} command
 * @param {readonly string[]} args What `npm run` got for it.
 */
export function setUp(command, args) {
  requireNode();
  installNpmPackages(root, command !== "start");
  const chosen = command === "test" ? chosenTests(args) : undefined;
  if (chosen?.useApplication !== false) {
    for (const [folder, commands] of Object.entries(extraPackageFolders)) {
      if (commands.includes(command)) installNpmPackages(join(root, folder));
    }
  }
  const needs = chosen?.usePrograms === false ? toUnitTest : (needsByCommand[command] ?? []);
  const { platform } = process;
  if ((platform === "darwin" || platform === "win32") && needs.length > 0) {
    const missing = findMissingPrograms(platform, process.env, existsSync);
    if (missing.length > 0)
      stop(`Some programs are missing. Install them, then try again:\n\n  ${missing.join("\n  ")}\n`);
  }
  if (platform !== "linux") return;
  installDebianPackages(needs.filter((need) => !need.oneOf.some(exists)).flatMap((need) => need.packages));
}

function requireNode() {
  const [major = 0, minor = 0] = process.versions.node.split(".").map(Number);
  const [oldestMajor = 0, oldestMinor = 0] = oldestNode;
  if (major > oldestMajor || (major === oldestMajor && minor >= oldestMinor)) return;
  stop(`Tavrino needs Node ${oldestNode.join(".")} or newer; this is ${process.versions.node}.`);
}

/** @typedef {Record<string, { version?: string, optional?: boolean, dev?: boolean }>} Packages */

function installNpmPackages(/** @type {string} */ folder, needsDevPackages = true) {
  const installed = readPackages(join(folder, "node_modules/.package-lock.json"));
  // Packages for other systems are optional ones: they stand in the lock file, but are not installed.
  const isComplete = Object.entries(readPackages(join(folder, "package-lock.json"))).every(
    ([path, { version, optional, dev }]) => {
      const found = installed[path];
      return path === "" || (found ? found.version === version : optional || (dev && !needsDevPackages));
    },
  );
  if (isComplete) return;
  console.error("Installing npm packages …");
  // Unlike "npm ci" this leaves what is right in its place, and with it the programs that run from there.
  const args = ["install", "--no-save", "--prefix=.", "--loglevel=error"];
  // "--omit=dev" would also remove the development packages that are there already.
  const hasDevPackages = Object.values(installed).some(({ dev }) => dev);
  if (!needsDevPackages && !hasDevPackages) args.push("--omit=dev");
  const npm = process.env.npm_execpath;
  const { status } = npm
    ? spawnSync(process.execPath, [npm, ...args], { cwd: folder, stdio: ["ignore", "ignore", "inherit"] })
    : spawnSync("npm", args, { cwd: folder, stdio: ["ignore", "ignore", "inherit"], shell: true });
  if (status !== 0) stop("The npm packages could not be installed.");
}

/** @returns {Packages} */
function readPackages(/** @type {string} */ path) {
  return existsSync(path) ? JSON.parse(readFileSync(path, "utf8")).packages : {};
}

function installDebianPackages(/** @type {readonly string[]} */ names) {
  if (names.length === 0) return;
  const wanted = names.join(" ");
  if (!exists("apt-get"))
    stop(`Tavrino also needs these programs, named here as Debian names them: ${wanted}`);

  const install = `apt-get install --yes --no-install-recommends ${wanted}`;
  const administrator = findAdministrator();
  if (administrator === undefined) {
    // On a new machine there may be no package lists yet.
    const command = exists("sudo")
      ? `sudo apt-get update && sudo ${install}`
      : `su -c "apt-get update && ${install}"`;
    stop(`Some programs are missing. Install them with this, then try again:\n\n  ${command}\n`);
  }
  console.error(`Installing ${wanted} …`);
  const run = (/** @type {string} */ command) =>
    spawnSync(`${administrator} env DEBIAN_FRONTEND=noninteractive ${command}`, {
      shell: true,
      encoding: "utf8",
      stdio: ["inherit", "pipe", "pipe"],
      maxBuffer: 64 * 1024 * 1024,
    });
  // Package lists that are missing or old make the first attempt fail.
  if (run(install).status === 0) return;
  run("apt-get update");
  const { status, stdout, stderr } = run(install);
  if (status !== 0) stop(`${stdout}${stderr}\nThese programs could not be installed: ${wanted}`);
}

/** What stands before a command so that it runs as administrator; undefined where that isn't possible. */
function findAdministrator() {
  if (process.getuid?.() === 0) return "";
  if (!exists("sudo")) return undefined;
  if (spawnSync("sudo", ["-n", "true"], { stdio: "ignore" }).status === 0) return "sudo";
  return process.stdin.isTTY && !process.env.CI ? "sudo" : undefined;
}

function exists(/** @type {string} */ wanted) {
  if (wanted.startsWith("/")) return existsSync(wanted);
  // Programs for administrators are not on everyone's search path.
  const folders = [...(process.env.PATH ?? "").split(delimiter), "/usr/sbin"];
  return folders.some((folder) => existsSync(join(folder, wanted)));
}

/** @returns {never} */
function stop(/** @type {string} */ reason) {
  console.error(reason);
  process.exit(1);
}
