/*
 * Measures the application's data folders and shows the total, a bar for each folder and, when
 * there are screenshots, a confirmed way to delete them. The figures come from one query: the
 * refresh button reloads it, and so does a clean-up once it has answered. Failures of either call
 * are reported as toasts.
 */
import { useCallback } from "react";
import type { DataFolder } from "../../../shared/system/data-usage.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { ExternalLinkIcon, RefreshIcon } from "../../base/controls/icons.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { formatStorageSize } from "../format-size.ts";
import { ButtonRow, FinePrint, Stack } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { ConfirmButton } from "../rows/confirm-button.tsx";
import { useSettings } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";
import styles from "./disk-usage.module.css";

export function DiskUsage() {
  const { t, locale } = useLocale();
  const { toast } = useSettings();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the folders' names come in the language of the time
  const load = useCallback(async () => {
    // A reported failure becomes a toast and an undefined value instead of a rejection, so the
    // parts below that need `usage` must cope without it.
    const result = await window.orvane.dataUsage();
    if (result.ok) return result;
    toast("error", result.error);
    return undefined;
  }, [toast, locale]);
  const { value: usage, isLoading, reload } = useQuery(load);
  // Zero before the first result and when no folder has the key `screens`. The clean-up button
  // needs more than zero bytes, so it stays hidden in both cases.
  const screenshotBytes = usage?.folders.find(({ key }) => key === "screens")?.bytes ?? 0;

  const clearScreenshots = async () => {
    const result = await window.orvane.cleanScreens();
    if (result.ok) toast("ok", t("settings.data.disk.cleanedToast", { count: result.count }));
    else toast("error", result.error);
    // Runs after a failed clean-up too, so the sizes are measured again whatever the outcome. It
    // is awaited, which keeps the promise given to `ConfirmButton` pending until the reload has
    // finished.
    await reload();
  };

  return (
    <Stack>
      <div className={styles.head}>
        <p>
          <strong dir="ltr">{usage ? formatStorageSize(usage.totalBytes) : "…"}</strong>{" "}
          {t("settings.data.disk.total")}
        </p>
        <IconButton
          label={t("settings.data.disk.refreshAria")}
          hint={t("settings.data.disk.refreshTitle")}
          // Not `disabled`, which would take the keyboard focus away.
          aria-disabled={isLoading}
          onClick={() => !isLoading && void reload()}
        >
          {isLoading ? <Spinner /> : <RefreshIcon size={14} />}
        </IconButton>
        <ActionButton icon={<ExternalLinkIcon size={13} />} action={() => window.orvane.dataReveal()}>
          {t("settings.data.disk.reveal")}
        </ActionButton>
      </div>
      {usage && <FolderBars folders={usage.folders} />}
      <FinePrint>{t("settings.data.disk.note")}</FinePrint>
      {screenshotBytes > 0 && (
        <ButtonRow>
          <ConfirmButton
            title={t("settings.data.disk.cleanTitle")}
            paragraphs={[t("settings.data.disk.cleanBody1"), t("settings.data.disk.cleanBody2")]}
            confirmLabel={t("settings.data.disk.cleanConfirm")}
            onConfirm={clearScreenshots}
          >
            {t("settings.data.disk.cleanScreens", { size: formatStorageSize(screenshotBytes) })}
          </ConfirmButton>
        </ButtonRow>
      )}
    </Stack>
  );
}

/**
 * Draws the folders in the order given, with the full path as the tooltip.
 */
function FolderBars({ folders }: { readonly folders: readonly DataFolder[] }) {
  // Bars are scaled to the largest folder, not to the total: folders of 300 and 75 bytes get
  // widths of 100% and 25%. The floor of 1 prevents a division of zero by zero when every folder
  // is empty; 0 / 1 gives a width of 0%.
  const largest = Math.max(1, ...folders.map(({ bytes }) => bytes));
  return (
    <ul className={styles.folders}>
      {folders.map(({ key, label, path, bytes }) => (
        <li key={key} title={path}>
          <span className={styles.bar} style={{ width: `${(bytes / largest) * 100}%` }} />
          <span className={styles.label}>{label}</span>
          <strong dir="ltr">{formatStorageSize(bytes)}</strong>
        </li>
      ))}
    </ul>
  );
}
