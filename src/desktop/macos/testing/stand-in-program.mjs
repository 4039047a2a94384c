// Stands in for the programs of macOS that the desktop layer runs. Arguments: a folder, the program's name,
// and the program's own. It reads state.json of that folder and appends what it does to the file "log".
import { appendFileSync, existsSync, readFileSync, renameSync, writeFileSync } from "node:fs";
import { basename, join } from "node:path";
import { runInNewContext } from "node:vm";

const [folder = "", program = "", ...args] = process.argv.slice(2);
const state = JSON.parse(readFileSync(join(folder, "state.json"), "utf8"));
const log = (/** @type {unknown[]} */ ...words) =>
  appendFileSync(join(folder, "log"), `${JSON.stringify(words)}\n`);

const print = (/** @type {string} */ text) => process.stdout.write(`${text}\n`);

/** @returns {never} */
function fail(/** @type {string} */ message, code = 1) {
  console.error(message);
  process.exit(code);
}

function security() {
  // Logged before the lock is checked, so refused calls count too. What comes on standard input is
  // not logged.
  log(program, ...args);
  if (state.isKeychainLocked) fail("User interaction is not allowed.", 36);
  // With `-i` the command comes on standard input, where `-s "My App"` is split into the words
  // `-s` and `My App`.
  const line = args[0] === "-i" ? readFileSync(0, "utf8") : undefined;
  const words = line?.match(/"[^"]*"|\S+/g)?.map((word) => word.replaceAll('"', "")) ?? args;
  const option = (/** @type {string} */ name) => words[words.indexOf(name) + 1] ?? "";
  const item = join(folder, `item ${option("-s")} ${option("-a")}`);
  if (words[0] === "add-generic-password") {
    if (existsSync(item) && !words.includes("-U")) fail("The specified item already exists.", 45);
    writeFileSync(item, option("-w"));
  } else if (existsSync(item)) print(readFileSync(item, "utf8"));
  else fail("The specified item could not be found in the keychain.", 44);
}

function osascript() {
  const rectangle = (/** @type {number[]} */ [x, y, width, height]) => ({
    origin: { x, y },
    size: { width, height },
  });
  const running = (/** @type {number} */ processIdentifier, /** @type {number} */ activationPolicy) => ({
    processIdentifier,
    activationPolicy,
    // In JavaScript for Automation, naming a method without arguments calls it, so reading `hide`
    // is the call.
    get hide() {
      return log("hide", processIdentifier);
    },
  });
  const defaultManager = {
    /** @type {(path: string, result: null, error: object) => boolean} */
    trashItemAtURLResultingItemURLError(path, _result, error) {
      // As in Cocoa, the reason goes into the error object that the caller passed, and the result
      // is false; nothing is thrown.
      if (state.trashFailure) Object.assign(error, { localizedDescription: state.trashFailure });
      else renameSync(path, join(folder, `trashed ${basename(path)}`));
      return !state.trashFailure;
    },
  };
  // Positions count from the bottom left of the first screen. Its visible part ends at 70 + 805 =
  // 875, which leaves 25 of 900 at the top.
  const cocoa = {
    NSURL: { fileURLWithPath: String },
    NSFileManager: { defaultManager },
    NSEvent: { mouseLocation: { x: 1500.4, y: 100 } },
    NSScreen: {
      screens: [
        { frame: rectangle([0, 0, 1440, 900]), visibleFrame: rectangle([0, 70, 1440, 805]) },
        { frame: rectangle([1440, 0, 1920, 1080]), visibleFrame: rectangle([1440, 0, 1920, 1055]) },
      ],
    },
    NSWorkspace: { sharedWorkspace: { runningApplications: [running(1, 0), running(2, 0), running(3, 1)] } },
  };
  const application = {
    includeStandardAdditions: false,
    displayNotification(/** @type {unknown[]} */ ...given) {
      // The script has to switch the standard additions on first, on this same object.
      if (!this.includeStandardAdditions) fail("Message not understood.");
      log("notification", ...given);
    },
  };
  // `$` carries the Cocoa classes, and calling it gives a new empty object, which can receive an
  // error.
  const globals = {
    $: Object.assign(() => ({}), cocoa),
    ObjC: { import() {}, unwrap: (/** @type {unknown} */ value) => value },
    Application: { currentApplication: () => application },
  };
  // The script comes on standard input, and the value of its last expression is printed as the
  // output.
  print(runInNewContext(readFileSync(0, "utf8"), globals));
}

if (program === "security") security();
else if (program === "osascript") osascript();
else if (program === "defaults") print(state.defaults?.[args[2] ?? ""] ?? fail("It does not exist"));
else if (program === "open") state.openFailure ? fail(state.openFailure) : log(program, ...args);
else {
  log(program, ...args, process.pid);
  // Signal 0 only tests whether the process named by the last argument exists. Once it is gone,
  // `kill` throws and the uncaught error ends this program, which the timer keeps running until
  // then.
  setInterval(() => process.kill(Number(args.at(-1)), 0), 200);
}
