/*
 * Lists the saved connections and lets the user switch to, save, rename or remove one.
 * `ConnectionProfiles` holds the local state: which dialog is open and which switch is running.
 * Rows only report clicks to it, and `ProfileDialog` draws the dialog that fits. The work is done
 * through `window.orvane`; the settings after a switch go to `connectionChanged`, and the answers
 * to the other actions go to `take`.
 */
import { useState } from "react";
import type { PublicProfile } from "../../../shared/settings/public-settings.ts";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { ConfirmDialog } from "../../base/controls/confirm-dialog.tsx";
import { CheckIcon, PencilIcon, PlusIcon, TrashIcon } from "../../base/controls/icons.tsx";
import { Dot } from "../../base/controls/marks.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { PromptDialog } from "../../base/controls/prompt-dialog.tsx";
import { hostOf } from "../../base/format/host-of.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import styles from "./connection.module.css";

/**
 * Saving has no profile to refer to yet, while renaming and removing need one. The union therefore
 * gives access to `profile` only after `kind` has been narrowed.
 */
type OpenDialog =
  { readonly kind: "save" } | { readonly kind: "rename" | "remove"; readonly profile: PublicProfile };

/** Saved connections, among which one click switches. */
export function ConnectionProfiles() {
  const { t } = useLocale();
  const { connectionChanged, toast } = useSettings();
  const profiles = useSetting("profiles");
  // The current connection can be saved as a profile only while it has a key; otherwise the button
  // is disabled.
  const hasKey = useSetting("hasKey");
  const [dialog, setDialog] = useState<OpenDialog>();
  // The id of the profile being switched to. It is shared by the whole list: while it is set, the
  // switch button of each inactive row is disabled, but only the matching one looks busy.
  const [switchingTo, setSwitchingTo] = useState<string>();

  // Calls the bridge directly instead of the connection form's own `switchTo`, and tells the
  // outcome in a toast.
  const switchTo = async (id: string) => {
    setSwitchingTo(id);
    const answer = await window.orvane.switchProfile(id);
    // Cleared before the answer is examined, so the buttons work again after a refusal too.
    setSwitchingTo(undefined);
    if (!answer.ok) return toast("error", answer.error);
    connectionChanged(answer.settings);
    // A warning takes the place of the success toast, so one switch never shows both.
    if (answer.warning) toast("warn", answer.warning);
    else toast("ok", t("settings.connection.profiles.switchedToast"));
  };

  return (
    <div className={styles.profiles}>
      {profiles.length === 0 ? (
        <p className={styles.hint}>{t("settings.connection.profiles.empty")}</p>
      ) : (
        <ul>
          {profiles.map((profile) => (
            <ProfileRow
              key={profile.id}
              profile={profile}
              switchingTo={switchingTo}
              onSwitch={() => void switchTo(profile.id)}
              onOpen={(kind) => setDialog({ kind, profile })}
            />
          ))}
        </ul>
      )}
      <Button
        look="add"
        icon={<PlusIcon size={13} />}
        disabled={!hasKey}
        onClick={() => setDialog({ kind: "save" })}
      >
        {t("settings.connection.profiles.saveCurrent")}
      </Button>
      {dialog && <ProfileDialog dialog={dialog} onClose={() => setDialog(undefined)} />}
    </div>
  );
}

interface ProfileRowProps {
  readonly profile: PublicProfile;
  readonly switchingTo: string | undefined;
  onSwitch(): void;
  /**
   * These are the kinds of dialog that need a profile. The row passes only the kind, and the list
   * adds the profile.
   */
  onOpen(kind: "rename" | "remove"): void;
}

function ProfileRow({ profile, switchingTo, onSwitch, onOpen }: ProfileRowProps) {
  const { t } = useLocale();
  // The active row shows a mark where the others have their switch button, so the current
  // connection cannot be switched to again.
  const isActive = useSetting("activeProfileId") === profile.id;
  const { name } = profile;
  return (
    <li>
      <Dot state={isActive ? "on" : "off"} />
      <div className={styles.lines}>
        <OneLine kind="name">{name}</OneLine>
        <small>
          {hostOf(profile.gatewayUrl)}
          {!profile.hasKey && t("settings.connection.profiles.noKeySuffix")}
        </small>
      </div>
      {isActive ? (
        <span className={styles.active}>
          <CheckIcon size={13} />
          {t("settings.connection.profiles.active")}
        </span>
      ) : (
        <Button
          isSmall
          isBusy={switchingTo === profile.id}
          disabled={switchingTo !== undefined}
          onClick={onSwitch}
        >
          {t("settings.connection.profiles.switch")}
        </Button>
      )}
      <IconButton
        label={t("settings.connection.profiles.renameAria", { name })}
        hint={t("settings.connection.profiles.renameTitle")}
        onClick={() => onOpen("rename")}
      >
        <PencilIcon size={14} />
      </IconButton>
      <IconButton
        label={t("settings.connection.profiles.removeAria", { name })}
        hint={t("settings.connection.profiles.removeTitle")}
        onClick={() => onOpen("remove")}
      >
        <TrashIcon size={14} />
      </IconButton>
    </li>
  );
}

/**
 * Each kind of dialog sends its change through the bridge and hands the answer to `take`. The
 * order of closing and waiting differs between them.
 */
function ProfileDialog({ dialog, onClose }: { readonly dialog: OpenDialog; onClose(): void }) {
  const { t } = useLocale();
  const { take, toast } = useSettings();
  const gatewayUrl = useSetting("gatewayUrl");
  // Shared by the two prompts that ask for a name, so saving and renaming have the same limit of
  // 60 characters. The removal dialog asks for no name and does not use it.
  const naming = { label: t("settings.connection.profiles.nameLabel"), maxLength: 60, onCancel: onClose };

  switch (dialog.kind) {
    // Suggests the host of the current gateway as the name. Only this prompt sets
    // `acceptsInitial`; when renaming, the initial text is the name the profile already has.
    case "save":
      return (
        <PromptDialog
          {...naming}
          title={t("settings.connection.profiles.saveDialogTitle")}
          initial={hostOf(gatewayUrl)}
          acceptsInitial
          confirmLabel={t("settings.connection.profiles.saveConfirm")}
          onSubmit={async (name) => {
            // Closes the prompt before the bridge is asked, so it is already gone when the toast
            // reports the saved profile.
            onClose();
            take(await window.orvane.saveProfile(name));
            toast("ok", t("settings.connection.profiles.savedToast"));
          }}
        />
      );
    case "rename":
      return (
        <PromptDialog
          {...naming}
          title={t("settings.connection.profiles.renameDialogTitle")}
          initial={dialog.profile.name}
          onSubmit={async (name) => {
            // Closing clears the dialog state in the parent, but this function still holds its own
            // `dialog`, so the profile's id remains available on the next line.
            onClose();
            take(await window.orvane.renameProfile(dialog.profile.id, name));
          }}
        />
      );
    case "remove":
      return (
        <ConfirmDialog
          danger
          title={t("settings.connection.profiles.removeDialogTitle")}
          confirmLabel={t("settings.connection.profiles.removeConfirm")}
          body={
            <>
              <p>{t("settings.connection.profiles.removeBody1")}</p>
              <p>{t("settings.connection.profiles.removeBody2")}</p>
            </>
          }
          onCancel={onClose}
          onConfirm={async () => {
            // Here the dialog closes last, unlike the two prompts, so it stays on screen until the
            // removal has been answered.
            take(await window.orvane.removeProfile(dialog.profile.id));
            onClose();
          }}
        />
      );
  }
}
