/*
 * Loads the settings dialog separately from the window and connects it to the workbench. The outer
 * component decides when to load and when to show; the inner one, mounted on opening, passes on
 * the state and has old data fetched again. The dialog reaches the window only through a host
 * object, which turns its requests into calls on the workbench's services.
 */
import { useEffect, useMemo, useState } from "react";
import type { SettingsDialog, SettingsHost } from "../../settings/settings-dialog.tsx";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import type { Workbench } from "../workbench/workbench.ts";

/** The settings dialog, or the greeting of a person who is not connected. */
export function WindowSettings() {
  const isOpen = useWorkbenchState(({ settingsOpen, settings }) => settingsOpen && settings !== undefined);
  const [Dialog, setDialog] = useState<typeof SettingsDialog>();

  // The pages stay out of the window's start, yet are there by the time somebody opens them.
  useEffect(() => {
    const load = async () => {
      const loaded = await import("../../settings/settings-dialog.tsx");
      // React calls a function that is given to a state setter, so the component is wrapped in
      // another function to be stored and not run.
      setDialog(() => loaded.SettingsDialog);
    };
    // Opening loads at once. Otherwise the load waits for an idle moment, and the cleanup cancels
    // that wait if the dialog opens first.
    if (isOpen) return void load();
    const idle = requestIdleCallback(() => void load());
    return () => cancelIdleCallback(idle);
  }, [isOpen]);

  // If the dialog is opened before its module has arrived, nothing is drawn until it has.
  return isOpen && Dialog && <OpenSettings Dialog={Dialog} />;
}

function OpenSettings({ Dialog }: { readonly Dialog: typeof SettingsDialog }) {
  const workbench = useWorkbench();
  const settings = useWorkbenchState((state) => state.settings);
  const models = useWorkbenchState((state) => state.models);
  const section = useWorkbenchState((state) => state.settingsSection);
  const account = useWorkbenchState((state) => state.account);
  const error = useWorkbenchState((state) => state.accountError);
  const isRefreshing = useWorkbenchState((state) => state.refreshingAccount);
  // Keeps the same host object between renders for as long as the workbench is the same.
  const host = useMemo(() => hostOfWindow(workbench), [workbench]);

  // The figures may be old, and a project's folder may have gone.
  useEffect(() => {
    // The settings are read from the store here and are not a dependency; otherwise reloading them
    // could run this effect again. The account is refreshed only if there is a key.
    const { startup, store } = workbench;
    void startup.reloadSettings();
    if (store.get().settings?.hasKey) void startup.refreshAccount();
  }, [workbench]);

  if (!settings) return null;
  return (
    <Dialog
      settings={settings}
      models={models}
      account={{ account, error, isRefreshing }}
      section={section}
      host={host}
    />
  );
}

const hostOfWindow = ({ choice, layout, startup, store, tabs, toast }: Workbench): SettingsHost => ({
  preferencesChanged: startup.changePreferences,
  connectionChanged: (settings) => void startup.changeConnection(settings),
  settingsChanged: startup.applySettings,
  refreshAccount: () => void startup.refreshAccount(),
  resetLayout: layout.reset,
  // The settings close first, as the thread opens in the workspace behind them.
  openThread(threadId) {
    store.set({ settingsOpen: false });
    tabs.openThread(threadId);
  },
  // The file's root is selected before its tab opens.
  openFile(root, path) {
    store.set({ settingsOpen: false });
    choice.select(root);
    tabs.openEditor({ kind: "file", root, path });
  },
  toast,
  close: () => store.set({ settingsOpen: false }),
});
