export interface BrowserOptions {
  /** Names the application to task bars, which look up its icon by it. */
  readonly applicationName: string;
  /** The browser keeps what pages store here. Nobody else may use it at the same time. */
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
  /** Containers often have too little of it for the browser. */
  readonly sharedMemoryBytes: number;
}

const minSharedMemoryBytes = 512 * 1024 * 1024;

/** The browser shows nothing of its own, and calls nobody by itself. */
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
  // Else keys pressed before the first picture go past the page, and the browser's own shortcuts act on them.
  "--allow-pre-commit-input",
];

const disabledFeatures = [
  "AutofillServerCommunication",
  "DropInputEventsWhilePaintHolding",
  "MediaRouter",
  "OptimizationHints",
  "Translate",
];

/** What the browser of the windows and the one for web pages share. */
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
    ...commonFlags(options, machine),
    `--class=${options.applicationName}`,
    // Pages load nothing but what we answer. A process for the network would cost the start a twentieth.
    "--enable-features=NetworkServiceInProcess2",
    // Despite all other flags it looks up its maker's hosts while idle. A page server runs on loopback.
    "--host-resolver-rules=MAP * ~NOTFOUND, EXCLUDE localhost, EXCLUDE 127.0.0.1, EXCLUDE ::1",
  ];
  // The system's part of the shell speaks X11, which Wayland desktops offer too.
  if (machine.platform === "linux" && machine.hasX11) flags.push("--ozone-platform=x11");
  if (options.hasTestPort) flags.push("--remote-debugging-port=0", "--remote-debugging-address=127.0.0.1");
  return flags;
}

/** What a further start of the program is given, which makes the running browser open a window. */
export function windowFlags(address: string, profileFolder: string, machine: Machine): string[] {
  // Without "--test-type" the window gets a warning bar about "--host-resolver-rules" or "--no-sandbox".
  const flags = ["--test-type", `--user-data-dir=${profileFolder}`, `--app=${address}`];
  return machine.isRoot ? ["--no-sandbox", ...flags] : flags;
}
