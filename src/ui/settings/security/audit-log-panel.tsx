/*
 * Shows how much the audit log holds and offers to reveal, export or clear it. The main process
 * does the work through `window.orvane`; the panel keeps only the last info that it read. That
 * info feeds the summary and decides whether the buttons are enabled, so it is read again after
 * clearing and when the log is switched on or off.
 */
import { useCallback } from "react";
import { DownloadIcon, ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { formatByteSize } from "../format-size.ts";
import { ButtonRow, Stack } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { ConfirmButton } from "../rows/confirm-button.tsx";
import { useSetting, useSettings } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";
import { FileSummary } from "./file-summary.tsx";

export function AuditLogPanel() {
  const { t } = useLocale();
  const { toast } = useSettings();
  const isLogging = useSetting("auditLog");
  // biome-ignore lint/correctness/useExhaustiveDependencies: switching the log on or off reads it again
  const { value: log, reload } = useQuery(useCallback(() => window.orvane.auditInfo(), [isLogging]));
  // True for zero entries and also before the first read has finished, so the buttons stay
  // disabled until there is known to be something to act on.
  const isEmpty = !log?.entries;

  // The order matters: `isEmpty` is also true while `log` is undefined, so the loading case has to
  // be told apart first.
  const summary = () => {
    if (!log) return "…";
    if (isEmpty) return t("settings.security.audit.empty");
    return t("settings.security.audit.summary", { count: log.entries, size: formatByteSize(log.bytes) });
  };

  const exportLog = async () => {
    const result = await window.orvane.auditExport();
    // A successful export with a count of 0 shows no message at all.
    if (!result.ok) toast("error", result.error);
    else if (result.count > 0)
      toast("ok", t("settings.security.audit.exportedToast", { count: result.count }));
  };

  const clearLog = async () => {
    const result = await window.orvane.auditClear();
    if (!result.ok) toast("error", result.error);
    // Runs after a failure too, so the summary shows what the log holds now instead of what was
    // expected.
    await reload();
  };

  return (
    <Stack>
      <FileSummary path={log?.path}>{summary()}</FileSummary>
      <ButtonRow>
        <ActionButton
          icon={<ExternalLinkIcon size={13} />}
          disabled={isEmpty}
          action={() => window.orvane.auditReveal()}
        >
          {t("settings.security.audit.reveal")}
        </ActionButton>
        <ActionButton icon={<DownloadIcon size={13} />} disabled={isEmpty} action={exportLog}>
          {t("settings.security.audit.export")}
        </ActionButton>
        <ConfirmButton
          danger
          disabled={isEmpty}
          title={t("settings.security.audit.confirmTitle")}
          paragraphs={[t("settings.security.audit.confirmBody1"), t("settings.security.audit.confirmBody2")]}
          confirmLabel={t("settings.security.audit.confirmAction")}
          onConfirm={clearLog}
        >
          {t("settings.security.audit.clear")}
        </ConfirmButton>
      </ButtonRow>
    </Stack>
  );
}
