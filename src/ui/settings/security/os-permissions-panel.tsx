/*
 * Shows whether the two permissions are granted and leads to the system settings where they can be
 * changed. One query supplies both cards. It is repeated when the window regains focus and when
 * the person presses the recheck button, so a change made elsewhere shows up here without
 * reopening the dialog.
 */
import { useEffect } from "react";
import type { ComputerPermissionKind } from "../../../shared/system/computer.ts";
import { Button } from "../../base/controls/button.tsx";
import { ExternalLinkIcon, RefreshIcon } from "../../base/controls/icons.tsx";
import { Dot } from "../../base/controls/marks.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { Card, CardDetail, CardList } from "../lists/card-list.tsx";
import { ButtonRow, FinePrint, Stack } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";

/** The macOS privacy permissions that computer use needs. */
export function OsPermissionsPanel() {
  const { t } = useLocale();
  const { take } = useSettings();
  const { value: status, isLoading, reload } = useQuery(window.orvane.computerPermissions);

  // People grant permissions in another application and then come back.
  useEffect(() => {
    // The same function has to be passed to both calls, or the listener wouldn't be removed. When
    // `reload` changes, the effect swaps the old listener for the new one.
    window.addEventListener("focus", reload);
    return () => window.removeEventListener("focus", reload);
  }, [reload]);

  // Marks the permission setup as not done and applies the settings that come back, so the rest of
  // the window works with the changed preference.
  const reviewAll = async () => take(await window.orvane.setPreferences({ permissionsSetupDone: false }));
  const recheck = t("settings.security.permissions.recheck");

  // The screen permission is reported as a word, and every word except "granted" counts as not
  // granted. The `status &&` passes on undefined before the first answer, so the card shows an
  // unknown state rather than a refusal.
  return (
    <Stack>
      <CardList>
        <PermissionCard kind="accessibility" isGranted={status?.accessibility} />
        <PermissionCard kind="screen" isGranted={status && status.screen === "granted"} />
      </CardList>
      <ButtonRow>
        <ActionButton action={reviewAll}>{t("settings.security.permissions.reviewAll")}</ActionButton>
        <ActionButton
          look="quiet"
          icon={<RefreshIcon size={13} />}
          aria-label={recheck}
          title={recheck}
          isBusy={isLoading}
          disabled={isLoading}
          action={reload}
        >
          {isLoading ? t("settings.security.permissions.checking") : recheck}
        </ActionButton>
      </ButtonRow>
    </Stack>
  );
}

interface PermissionCardProps {
  readonly kind: ComputerPermissionKind;
  /** Undefined until the first check has finished. */
  readonly isGranted: boolean | undefined;
}

/**
 * Has three states: undefined gives an "off" dot and "…", true gives "on", and false gives
 * "error". The button tests `!isGranted`, so it is also there while the state is unknown and
 * disappears only once the permission is granted.
 */
function PermissionCard({ kind, isGranted }: PermissionCardProps) {
  const { t } = useLocale();
  const isKnown = isGranted !== undefined;
  return (
    <Card
      icon={<Dot state={isKnown ? (isGranted ? "on" : "error") : "off"} />}
      title={t(`settings.security.permissions.${kind}`)}
      details={<CardDetail>{t(`settings.security.permissions.${kind}Note`)}</CardDetail>}
      actions={
        <>
          <FinePrint>
            {isKnown ? t(`settings.security.permissions.${isGranted ? "granted" : "notGranted"}`) : "…"}
          </FinePrint>
          {!isGranted && (
            <Button
              isSmall
              icon={<ExternalLinkIcon size={13} />}
              onClick={() => void window.orvane.computerOpenPermission(kind)}
            >
              {t("settings.security.permissions.openSystemSettings")}
            </Button>
          )}
        </>
      }
    />
  );
}
