export interface BrowserOptions {
  /** Names the application to task bars, which look up its icon by it. */
  readonly applicationName: string;
  /** The browser's profile. Only one browser may use it at a time. */
  readonly profileFolder: string;
  /** A tag such as "pt-BR"; pages see it as their preferred language. */
  readonly locale: string;
  /** Opens a DevTools port on the loopback address as well, through which any local program could drive the windows. */
  readonly hasTestPort?: boolean;
}

export interface Machine {
  readonly platform: NodeJS.Platform;
  readonly isRoot: boolean;
  readonly hasX11: boolean;
  /** Containers often have too little shared memory for the browser. */
  readonly sharedMemoryBytes: number;
}

const minSharedMemoryBytes = 512 * 1024 * 1024;

/** Turn off the browser's own interface and its background network traffic. */
const always = [
  "--remote-debugging-pipe=cbor",
  "--no-startup-window",
  "--no-first-run",
  "--no-default-browser-check",
  "--no-pings",
  "--no-service-autorun",
  "--disable-background-networking",
  "--disable-breakpad",
  "--disable-client-side-phishing-detection",
  "--disable-component-extensions-with-background-pages",
  "--disable-component-update",
  "--disable-default-apps",
  "--disable-domain-reliability",
  "--disable-extensions",
  "--disable-pinch",
  "--disable-search-engine-choice-screen",
  "--disable-sync",
  "--hide-crash-restore-bubble",
  "--password-store=basic",
  "--use-mock-keychain",
  // Covered windows go on drawing, so that they are up to date when they come forward.
  "--disable-backgrounding-occluded-windows",
  // Otherwise keys pressed before the first frame bypass the page and trigger the browser's own shortcuts.
  "--allow-pre-commit-input",
];

const disabledFeatures = [
  "AutofillServerCommunication",
  "DropInputEventsWhilePaintHolding",
  "MediaRouter",
  "OptimizationHints",
  "Translate",
];

/** Flags shared by the browser for the windows and the one for web pages. */
export function commonFlags(
  options: BrowserOptions,
  machine: Machine,
  alsoDisabled: readonly string[] = [],
): string[] {
  const flags = [
    ...always,
    `--disable-features=${[...disabledFeatures, ...alsoDisabled].join()}`,
    `--user-data-dir=${options.profileFolder}`,
    `--lang=${options.locale}`,
    `--accept-lang=${options.locale}`,
  ];
  if (machine.platform === "linux") {
    if (machine.sharedMemoryBytes < minSharedMemoryBytes) flags.push("--disable-dev-shm-usage");
    if (machine.isRoot) flags.push("--no-sandbox");
  }
  return flags;
}

/** For the browser that draws the application's windows. */
export function browserFlags(options: BrowserOptions, machine: Machine): string[] {
  const flags = [
    // Most of the time there is one window. A renderer kept ready for another costs memory and start-up time.
    ...commonFlags(options, machine, ["SpareRendererForSitePerProcess"]),
    `--class=${options.applicationName}`,
    // Pages load only what we serve. A separate network process would slow start-up by 5%.
    "--enable-features=NetworkServiceInProcess2",
    // Despite the other flags, Chromium 150 resolves its vendor's hosts while idle. Loopback stays open for
    // the development server.
    "--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1, EXCLUDE ::1",
  ];
  // The shell's Linux layer uses X11, which Wayland desktops offer too.
  if (machine.platform === "linux" && machine.hasX11) flags.push("--ozone-platform=x11");
  if (options.hasTestPort) flags.push("--remote-debugging-port=0", "--remote-debugging-address=127.0.0.1");
  return flags;
}

/** Flags for a second launch of the browser, which makes the running one open a window. */
export function windowFlags(address: string, profileFolder: string, machine: Machine): string[] {
  // Without "--test-type" the window gets a warning bar about "--host-resolver-rules" or "--no-sandbox".
  const flags = ["--test-type", `--user-data-dir=${profileFolder}`, `--app=${address}`];
  return machine.isRoot ? ["--no-sandbox", ...flags] : flags;
}
