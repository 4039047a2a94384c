// Plays one of the programs of macOS or Windows, and notes what it was asked to do. As osascript it runs
// JavaScript for Automation over as much of the system's interfaces as the application uses.
import { appendFileSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { runInNewContext } from "node:vm";

const [folder = "", name = "", ...args] = process.argv.slice(2);
/** @type {import("./stand-in-programs.ts").StandInState} */
const state = JSON.parse(readFileSync(join(folder, "state.json"), "utf8"));
const note = (/** @type {unknown[]} */ ...words) =>
  appendFileSync(join(folder, "log"), `${words.join(" ")}\n`);

/** @returns {never} */
function fail(/** @type {string} */ text) {
  process.stderr.write(text);
  process.exit(1);
}

if (name !== "osascript") note(name, ...args.map((arg) => arg.replace(/^\/.*\/([a-z-]+)-\d[^/]*$/, "$1")));
if (name === "screencapture" && state.picture)
  writeFileSync(args.at(-1) ?? "", Buffer.from(state.picture, "base64"));
const failure = state.failures?.[name];
if (failure !== undefined) fail(failure);
if (name === "osascript") osascript();

function osascript() {
  const options = { "-l": "AppleScript", "-e": "" };
  // Like the real one, it takes every leading argument with a dash for an option.
  while (args[0]?.startsWith("-")) {
    const [option, value = ""] = args.splice(0, 2);
    if (option !== "-l" && option !== "-e") fail(`osascript: illegal option ${option}`);
    options[option] = value;
  }
  if (options["-l"] !== "JavaScript") return note("AppleScript", options["-e"]);
  const globals = { ...automationGlobals(), argv: args };
  try {
    const value = runInNewContext(options["-e"], globals);
    process.stdout.write(`${("run" in globals ? runInNewContext("run(argv)", globals) : value) ?? ""}\n`);
  } catch (error) {
    fail(`execution error: ${error}`);
  }
}

function automationGlobals() {
  const refuse = (/** @type {unknown} */ what) => {
    if (what === state.refused) throw new Error("not allowed to send keystrokes");
  };
  /** @typedef {{ readonly forms: Record<string, string> }} Item */
  const item = (/** @type {Record<string, string>} */ forms) => ({
    forms,
    types: Object.keys(forms),
    dataForType: (/** @type {string} */ type) => ({ isNil: () => false, bytes: forms[type] }),
    setDataForType: (/** @type {{ bytes: string }} */ data, /** @type {string} */ type) =>
      Object.assign(forms, { [type]: data.bytes }),
  });
  const pasteboard = {
    pasteboardItems: state.pasteboard?.map((forms) => item({ ...forms })),
    get clearContents() {
      return note("pasteboard cleared");
    },
    setStringForType: (/** @type {string} */ text) => note("pasteboard", text),
    writeObjects: (/** @type {Item[]} */ items) =>
      note("pasteboard", JSON.stringify(items.map(({ forms }) => forms))),
  };
  let { microphoneStatus = 0 } = state;
  const captureDevice = {
    authorizationStatusForMediaType: () => microphoneStatus,
    requestAccessForMediaTypeCompletionHandler() {
      note("asked for the microphone");
      microphoneStatus = 3;
    },
  };
  /** @typedef {unknown[]} Event */
  const $ = Object.assign((/** @type {unknown} */ value) => value, {
    CGEventCreateMouseEvent(
      /** @type {[null, number, { x: number, y: number }, number]} */ ...[, type, { x, y }, button]
    ) {
      refuse(type);
      return [`mouse ${type} at ${x},${y} button ${button}`];
    },
    CGEventCreateScrollWheelEvent2: (/** @type {Event} */ ...[, , , dy, dx]) => [`scroll ${dy},${dx}`],
    CGEventCreateKeyboardEvent: (/** @type {Event} */ ...[, code, isDown]) => [
      `key ${code} ${isDown ? "down" : "up"}`,
    ],
    CGEventSetIntegerValueField: (/** @type {[Event, number, number]} */ ...[event, , count]) =>
      event.push(`click ${count}`),
    CGEventSetFlags: (/** @type {[Event, number]} */ ...[event, flags]) =>
      event.push(`flags ${flags.toString(16)}`),
    CGEventPost: (/** @type {[number, Event]} */ ...[, event]) => note(...event),
    AXIsProcessTrustedWithOptions(/** @type {{ AXTrustedCheckOptionPrompt: boolean }} */ options) {
      if (options.AXTrustedCheckOptionPrompt) note("asked for accessibility");
      return state.isTrusted === true;
    },
    CGPreflightScreenCaptureAccess: () => state.hasScreenAccess === true,
    CGRequestScreenCaptureAccess() {
      note("asked for the screen");
      return state.hasScreenAccess === true;
    },
    NSClassFromString: () => captureDevice,
    NSScreen: { screens: { objectAtIndex: () => ({ frame: { size: state.screenSize } }) } },
    NSPasteboard: { generalPasteboard: pasteboard },
    NSPasteboardItem: {
      get alloc() {
        return { init: item({}) };
      },
    },
  });
  const systemEvents = {
    keyCode: (/** @type {number} */ code) => note("key code", code),
    keystroke(/** @type {string} */ text, { using = "" } = {}) {
      refuse(text);
      note("keystroke", `${text} ${using}`.trim());
    },
  };
  const ObjC = { import() {}, bindFunction() {}, unwrap: (/** @type {unknown} */ value) => value };
  return { $, ObjC, Application: () => systemEvents, delay() {} };
}
