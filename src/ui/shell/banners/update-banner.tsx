/*
 * Tells the person about a new version through its stages, from the offer to the restart. A hook
 * gathers two sources: offers, which this window asks for on a timer, and the status, which is
 * fetched once and then pushed by messages. From these, the banner for a finished download is
 * chosen first, then the one for an offer or a running download. An offer can be dismissed for its
 * version; a finished download has no dismiss button.
 */
import { useEffect, useState } from "react";
import type { UpdateOffer, UpdateStatus } from "../../../shared/system/updates.ts";
import { Button } from "../../base/controls/button.tsx";
import { DownloadIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { usePolicy } from "../../base/state/policy.ts";
import { readStored, writeStored } from "../../base/state/stored-text.ts";
import { Banner, type BannerAction } from "./banner.tsx";

const dismissedKey = "tavrino.update.dismissedVersion";
const firstCheckMs = 5_000;
/**
 * 6 × 3,600,000 ms is 21,600,000 ms, or six hours.
 */
const updateCheckIntervalMs = 6 * 3_600_000;

/** A new version: offered, being downloaded, or ready to install. */
export function UpdateBanner({ setupUrl }: { readonly setupUrl: string }) {
  const { offer, status } = useUpdate();
  const { block } = usePolicy();
  // Comes before the policy and the offer are looked at, so an update that is ready shows even if
  // its offer was dismissed or the policy requires an update.
  if (status.phase === "ready") return <ReadyBanner status={status} />;
  // A check from the menu can start a download that this window has not been offered.
  const isUnknown = status.phase !== "idle" && !offer;
  // Without an offer, the version is taken from the status and the download link leads to the
  // setup page. With notesUrl at null, the link to the notes is left out.
  const shown = isUnknown
    ? { version: status.version, downloadUrl: setupUrl, notesUrl: null, feedUrl: null }
    : offer;
  // An organisation that requires an update has its own banner.
  return shown && block?.kind !== "update" ? <OfferBanner offer={shown} status={status} /> : null;
}

function useUpdate() {
  const [offer, setOffer] = useState<UpdateOffer | null>(null);
  const [status, setStatus] = useState<UpdateStatus>({ phase: "idle" });
  // Both timers start on mounting, so checks come after five seconds, then at six hours, twelve
  // hours and so on.
  useEffect(() => {
    const { orvane } = window;
    const check = () => void orvane.availableUpdate().then(setOffer, console.error);
    const firstCheck = setTimeout(check, firstCheckMs);
    const laterChecks = setInterval(check, updateCheckIntervalMs);
    // A download may already be under way when this window opens, so the present status is fetched
    // and not only awaited as a message.
    orvane.updateStatus().then(setStatus, console.error);
    const unsubscribe = orvane.onUpdate((message) => {
      if (message.type !== "app-update") return;
      setStatus(message.status);
      // The offered version has been withdrawn.
      if (message.status.phase === "idle") setOffer(null);
    });
    // Without this, the timers and the subscription would go on after the banner has been
    // unmounted.
    return () => {
      clearTimeout(firstCheck);
      clearInterval(laterChecks);
      unsubscribe();
    };
  }, []);
  return { offer, status };
}

function OfferBanner({ offer, status }: { readonly offer: UpdateOffer; readonly status: UpdateStatus }) {
  const { t } = useLocale();
  // Holds a version, not a yes or no: dismissing 2.1 hides 2.1, its download progress included,
  // and 2.2 shows again.
  const [dismissed, setDismissed] = useState(() => readStored(dismissedKey));
  const { version, downloadUrl, notesUrl } = offer;
  if (version === dismissed) return null;
  // The status may be about another version than the offer. If 2.1 is offered while 2.0 is
  // downloading, 2.1 is shown as available, without progress.
  const progress = status.phase !== "idle" && status.version === version ? status : undefined;
  const actions: BannerAction[] = [];
  // The link is left out while the download runs and is there again after a failure.
  if (progress?.phase !== "downloading")
    actions.push({ label: t("wb.policy.download"), address: downloadUrl });
  if (notesUrl) actions.push({ label: t("wb.update.notes"), address: notesUrl });
  return (
    <Banner
      icon={<DownloadIcon size={14} />}
      actions={actions}
      dismiss={{
        label: t("wb.update.dismiss"),
        run() {
          writeStored(dismissedKey, version);
          setDismissed(version);
        },
      }}
    >
      {progress?.phase === "downloading"
        ? t("wb.update.downloading", { version, percent: progress.percent })
        : t("wb.update.available", { version })}
      {progress?.phase === "failed" && ` ${t("wb.update.downloadFailed")}`}
    </Banner>
  );
}

function ReadyBanner({ status }: { readonly status: Extract<UpdateStatus, { phase: "ready" }> }) {
  const { t } = useLocale();
  const { version, waitingFor } = status;
  // A restart that is put off or cancelled pushes a new status.
  const [installedFrom, setInstalledFrom] = useState<UpdateStatus>();
  // Compares the objects themselves, not their content, so any newly pushed status ends the busy
  // look, even one with the same version.
  const isInstalling = installedFrom === status;
  // Compared with undefined, so a count of 0 still means waiting.
  const isWaiting = waitingFor !== undefined;
  // A failed call is logged and gives undefined, which frees the button as any answer but
  // "restarting" does. With "restarting", the button stays busy.
  const install = async () => {
    setInstalledFrom(status);
    const answer = await window.orvane.installUpdate(isWaiting).catch(console.error);
    if (answer !== "restarting") setInstalledFrom(undefined);
  };
  const restartLabel = t(isWaiting ? "wb.update.restartNow" : "wb.update.restart");
  return (
    <Banner
      icon={isWaiting ? <Spinner size={12} /> : <DownloadIcon size={14} />}
      buttons={
        <>
          <Button
            isSmall
            look={isWaiting ? "plain" : "primary"}
            isBusy={isInstalling}
            disabled={isInstalling}
            onClick={install}
          >
            {isInstalling ? t("wb.update.restarting") : restartLabel}
          </Button>
          {isWaiting && (
            <Button
              isSmall
              look="quiet"
              disabled={isInstalling}
              onClick={() => void window.orvane.cancelUpdateInstall()}
            >
              {t("wb.update.restartLater")}
            </Button>
          )}
        </>
      }
    >
      {isWaiting ? t("wb.update.waiting", { version, count: waitingFor }) : t("wb.update.ready", { version })}
    </Banner>
  );
}
