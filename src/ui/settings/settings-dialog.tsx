import { useEffect, useState } from "react";
import type { Model } from "../../shared/account/models.ts";
import type { PublicSettings } from "../../shared/settings/public-settings.ts";
import { ModalFrame } from "../base/controls/modal.tsx";
import { createConnectionForm } from "./connection-form.ts";
import { createPreferenceEdits } from "./preference-edits.ts";
import type { AccountState, SettingsContextValue } from "./settings-context.ts";
import styles from "./settings-dialog.module.css";
import { SettingsSections } from "./settings-sections.tsx";
import { SignInScreen } from "./sign-in-screen.tsx";

/** The window's callbacks for the dialog. The object stays the same while the dialog is open. */
export interface SettingsHost {
  preferencesChanged(settings: PublicSettings): void;
  /** Another address, key or account is in use, or none. */
  connectionChanged(settings: PublicSettings): void;
  /** Something else has changed. */
  settingsChanged(settings: PublicSettings): void;
  refreshAccount(): void;
  resetLayout(): void;
  openThread: SettingsContextValue["openThread"];
  openFile: SettingsContextValue["openFile"];
  toast: SettingsContextValue["toast"];
  close(): void;
}

export interface SettingsDialogProps {
  readonly settings: PublicSettings;
  readonly models: readonly Model[];
  readonly account: AccountState;
  /** Shown first, and again whenever another one is asked for. */
  readonly section: string;
  readonly host: SettingsHost;
}

const titleId = "settings-title";
const farewellMs = 700;

/** Shows the sign-in screen to a person without a key, and the settings to everybody else. */
export function SettingsDialog(props: SettingsDialogProps) {
  const { settings, host } = props;
  const services = useServices(settings, host);

  // After signing in, the person sees the confirmation and then the window, not the settings.
  const [isGreeting, setIsGreeting] = useState(!settings.hasKey);
  if (!settings.hasKey && !isGreeting) setIsGreeting(true);
  const isDone = isGreeting && settings.hasKey;
  useEffect(() => {
    if (!isDone) return;
    const timer = setTimeout(host.close, farewellMs);
    return () => clearTimeout(timer);
  }, [isDone, host]);

  if (!isGreeting) return <SettingsSections {...props} {...services} titleId={titleId} />;
  return (
    <ModalFrame titleId={titleId} className={styles.greeting}>
      <SignInScreen titleId={titleId} form={services.connection} profiles={settings.profiles} />
    </ModalFrame>
  );
}

/** Outlives a sign-out, after which the person connects again in the same dialog. */
function useServices(settings: PublicSettings, host: SettingsHost) {
  const [services] = useState(() => {
    const edits = createPreferenceEdits(settings, {
      setPreferences: (patch) => window.orvane.setPreferences(patch),
      onSaved: host.preferencesChanged,
    });
    const connection = createConnectionForm(settings, window.orvane, (connected, warning) => {
      // The sign-in screen closes before a warning there could be read.
      if (warning && !edits.store.get().settings.hasKey) host.toast("warn", warning);
      host.connectionChanged(connected);
    });
    return { edits, connection };
  });
  const { edits } = services;
  useEffect(() => edits.take(settings), [edits, settings]);
  useEffect(() => edits.dispose, [edits]);
  return services;
}
