import { mkdir, readFile } from "node:fs/promises";
import { dirname, join } from "node:path";
import { errorCode } from "../../../shared/errors.ts";
import { isRecord } from "../../../shared/is-record.ts";
import { writeFileAtomic } from "../../../shared/node/write-file.ts";
import type { Size } from "../../web-pages.ts";
import { type BrowserOptions, commonFlags, type Machine } from "../browser-flags.ts";

/** The person's screen, which the headless browser reports to pages as its own. */
export interface Display extends Size {
  readonly scale: number;
}

export function webFlags(
  options: BrowserOptions,
  machine: Machine,
  userAgent: string,
  { width, height, scale }: Display,
): string[] {
  return [
    // A page that comes back from this cache is not requested, so no guard would see it.
    ...commonFlags(options, machine, ["BackForwardCache"]),
    "--headless",
    // Unbranded builds otherwise switch on every experiment, which slows their start.
    "--disable-field-trial-config",
    // The first: a screenshot waits for one new frame, instead of forcing a redraw first. The second: without it a
    // frame that redirects to a blocked scheme crashes all of Chromium 150.
    "--enable-features=CDPScreenshotNewSurface,IsolateSubframeErrorPages",
    `--screen-info={${Math.round(width * scale)}x${Math.round(height * scale)}}`,
    // An emulated scale factor does not make pictures any sharper; only this one does.
    `--force-device-scale-factor=${scale}`,
    // As a flag, because the protocol's override drops the client hints in Chromium 150.
    `--user-agent=${userAgent}`,
    "--disable-blink-features=AutomationControlled",
    // Without a mouse of its own the browser would tell pages that nobody can hover.
    "--blink-settings=primaryHoverType=2,availableHoverTypes=2,primaryPointerType=4,availablePointerTypes=4",
    "--disable-background-timer-throttling",
    "--disable-renderer-backgrounding",
    // The application decides about pop-ups, and about when a failed page is tried again.
    "--disable-popup-blocking",
    "--disable-auto-reload",
  ];
}

const platformTokens: Partial<Record<NodeJS.Platform, string>> = {
  darwin: "Macintosh; Intel Mac OS X 10_15_7",
  win32: "Windows NT 10.0; Win64; x64",
};

/** What Chrome sends when it is not headless: https://www.chromium.org/updates/ua-reduction/ */
export function desktopUserAgent(chromeVersion: string, platform: NodeJS.Platform): string {
  const token = platformTokens[platform] ?? "X11; Linux x86_64";
  return `Mozilla/5.0 (${token}) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/${chromeVersion} Safari/537.36`;
}

const pageSchemes = ["http", "https", "file", "about", "data", "blob"];
const browserSchemes = ["devtools", "chrome-extension"];

/** Settings for which the browser has no flag. */
const preferences = {
  // Prerendered and prefetched pages would be requested without passing a guard.
  net: { network_prediction_options: 2 },
  // Any other scheme, in a link, frame or redirect, could start a program of the desktop.
  policy: {
    url_blocklist: ["*"],
    url_allowlist: [...[...pageSchemes, ...browserSchemes].map((name) => `${name}:*`), "chrome://resources"],
  },
  // What the person types in a page must not be offered to whoever uses the page next.
  credentials_enable_service: false,
  autofill: { enabled: false, profile_enabled: false, credit_card_enabled: false },
  // The browser's own dialogs are invisible here, and would block all input to their page.
  printing: { enabled: false },
  hardware: { screen_capture_enabled: false },
  browser: { enable_spellchecking: false },
};

/** The same for HTTP authentication, which is a setting of the whole browser. */
const localState = { auth: { schemes: "none" } };

/** Call it only while the browser is not running. */
export async function writePreferences(profileFolder: string): Promise<void> {
  await Promise.all([
    update(join(profileFolder, "Default", "Preferences"), preferences),
    update(join(profileFolder, "Local State"), localState),
  ]);
}

async function update(path: string, settings: object): Promise<void> {
  await mkdir(dirname(path), { recursive: true, mode: 0o700 });
  await writeFileAtomic(path, JSON.stringify(merge(await readPreferences(path), settings)));
}

async function readPreferences(path: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(path, "utf8"));
  } catch (error) {
    // The browser, too, starts afresh when the file is damaged.
    if (error instanceof SyntaxError || errorCode(error) === "ENOENT") return {};
    throw error;
  }
}

function merge(stored: unknown, wanted: unknown): unknown {
  if (!isRecord(stored) || !isRecord(wanted)) return wanted;
  const merged = Object.entries(wanted).map(([key, value]) => [key, merge(stored[key], value)]);
  return { ...stored, ...Object.fromEntries(merged) };
}
