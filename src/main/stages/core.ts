import { join } from "node:path";
import type { Desktop, DesktopWindow } from "../../desktop/desktop.ts";
import { Emitter } from "../../shared/emitter.ts";
import { onFolderReturned } from "../../shared/node/ask-folder.ts";
import { applyLocale } from "../core/apply-preferences.ts";
import { createUpdates } from "../core/broadcast.ts";
import { applicationVersion, defaultGatewayUrl, isPackaged } from "../core/build-settings.ts";
import { ErrorLog } from "../core/error-log.ts";
import { explainCrashes } from "../core/explain-crashes.ts";
import { GatewayModels } from "../core/gateway/gateway-models.ts";
import { PolicyClient } from "../core/policy/policy-client.ts";
import { Problems } from "../core/problems.ts";
import { rememberHangs } from "../core/remember-hangs.ts";
import { BrowserSignIn } from "../core/sign-in/browser-sign-in.ts";
import { StartupEvents } from "../core/startup-events.ts";
import type { StartupLog } from "../core/startup-log.ts";
import { openSettings } from "../core/store/settings-store.ts";
import type { SystemNotice } from "../core/system/notices.ts";
import { Windows } from "../core/windows.ts";
import { createConfirm } from "../handlers/support/confirm.ts";
import { createFileDialogs } from "../handlers/support/file-dialogs.ts";
import { QuitSteps } from "./quit-steps.ts";
import { startTelemetry } from "./telemetry.ts";

export type Core = Awaited<ReturnType<typeof startCore>>;

/** Settings, policy, windows and the connection to the gateway. */
export async function startCore(desktop: Desktop, log: StartupLog) {
  const { platform } = process;
  const { userData } = desktop.facts.folders;
  const logsFolder = join(userData, "logs");
  const quit = new QuitSteps();
  const startup = new StartupEvents();

  const errorLog = new ErrorLog(logsFolder);
  errorLog.followConsole();
  quit.add("files", () => errorLog.flush());

  const problems = new Problems();
  const settings = await openSettings({
    problems,
    userData,
    secrets: desktop.secrets,
    appVersion: applicationVersion,
    isPackaged,
    defaultGatewayUrl,
    platform,
  });
  quit.add("files", () => settings.save());
  errorLog.mask(settings.apiKey);
  log.mark("settings read");

  const policy = await PolicyClient.open({
    userData,
    appVersion: applicationVersion,
    platform,
    connection: settings,
  });
  const applyPolicy = () => {
    const current = policy.current();
    settings.setManagedPolicy(current, () => policy.status());
    policy.markApplied(current.revision);
  };
  applyPolicy();
  startup.onSettled(() => policy.start());
  quit.add("inputs", () => policy.dispose());
  await applyLocale(settings.prefs().locale, desktop.facts.locale);

  const pageEnds = new Emitter<[DesktopWindow]>();
  const watchHangs = rememberHangs(userData, problems);
  const pageServer = isPackaged ? undefined : process.env.TAVRINO_PAGE_SERVER || undefined;
  const windows = new Windows({
    desktop,
    pageServer,
    zoom: () => settings.prefs().uiZoom / 100,
    isDark: () => {
      const { theme } = settings.prefs();
      return theme === "system" ? desktop.colourScheme.isDark : theme === "dark";
    },
    onMainWindow: (window) => {
      logWindowStart(window, log, logsFolder);
      watchHangs(window);
    },
    onPageEnd: pageEnds.emit,
  });
  desktop.colourScheme.onChange(() => windows.refreshQuickWindowBackground());
  desktop.onSecondStart(() => windows.showAnyWindow());
  desktop.onAllWindowsClosed(() => {
    if (platform !== "darwin") void desktop.quit();
  });
  const mainWindow = () => windows.main;

  const { broadcast, onUpdate } = createUpdates(desktop, windows);
  policy.onChange(() => {
    applyPolicy();
    broadcast({ type: "command", name: "policy-changed" });
  });

  // Another key can have other models, even if a window sees the same address and account.
  settings.onConnection(() => broadcast({ type: "command", name: "models-changed" }));

  problems.onChange(() => broadcast({ type: "command", name: "prefs-changed" }));
  // Its project was shown as missing.
  onFolderReturned(() => broadcast({ type: "command", name: "prefs-changed" }));
  explainCrashes(desktop, problems);

  const notices = new Emitter<[notice: SystemNotice, isForced?: boolean]>();
  const models = new GatewayModels(settings);
  const signIn = new BrowserSignIn({ openAddress: desktop.openAddress });
  quit.add("inputs", () => signIn.cancel());
  const telemetry = startTelemetry({ desktop, settings, startup, mainWindow }, quit);

  return {
    desktop,
    log,
    logsFolder,
    startup,
    settings,
    policy,
    windows,
    pageServer,
    mainWindow,
    onPageEnd: pageEnds.subscribe,
    confirm: createConfirm(desktop, mainWindow),
    dialogs: createFileDialogs(desktop, mainWindow),
    broadcast,
    onUpdate,
    notify: notices.emit,
    onNotice: notices.subscribe,
    models,
    signIn,
    telemetry,
    dispose: quit.dispose,
  };
}

function logWindowStart(window: DesktopWindow, log: StartupLog, logsFolder: string): void {
  log.mark("create window");
  if (log.markCount >= 20) return;
  window.on("started-loading", () => log.mark("page loading"));
  window.on("document-ready", () => log.mark("page ready"));
  const stop = window.on("shown", () => {
    stop();
    log.mark("window shown");
    void log.write(logsFolder);
  });
}
