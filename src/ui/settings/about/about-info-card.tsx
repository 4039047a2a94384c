/*
 * Lists facts about the installed app, such as its version, system and data folder, and offers to
 * copy a diagnostic text or open the logs. The facts come from one `aboutInfo` query; until it
 * answers, missing values show as "…" and copying is disabled.
 */
import { Fragment } from "react";
import { Button } from "../../base/controls/button.tsx";
import { CopyIcon, ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { OneLine } from "../../base/controls/one-line.tsx";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { ButtonRow, FinePrint, Stack } from "../lists/list-page.tsx";
import { ActionButton } from "../rows/action-button.tsx";
import { useSettings } from "../settings-context.ts";
import { useQuery } from "../use-query.ts";
import styles from "./about.module.css";
import { componentVersions, describeInstallation, versionText } from "./diagnostics.ts";

export function AboutInfoCard() {
  const { t } = useLocale();
  const { store, models, toast } = useSettings();
  const { value: info } = useQuery(window.orvane.aboutInfo);
  // While `info` is undefined, `info && …` passes undefined on, which the list shows as "…". The
  // labels double as React keys, so they must differ from one another, including those from
  // `componentVersions`.
  const pairs = [
    [t("settings.about.version"), info && versionText(info)],
    ...componentVersions(info),
    [t("settings.about.system"), info && `${info.platform} ${info.arch} · ${info.osRelease}`],
    [t("settings.about.dataFolder"), info?.userData],
  ] as const;

  const copyDiagnostics = async () => {
    // The button is disabled in this state too; the check also narrows `info` for
    // `describeInstallation`.
    if (!info) return;
    // Fetched on demand, since the list serves only for its length. The settings are likewise read
    // from the store when the text is built, so the copy reflects their values at that moment and
    // not at the last render.
    const threads = await window.orvane.listThreads();
    const counts = { models: models.length, threads: threads.length };
    const isCopied = await copyToClipboard(describeInstallation(info, store.get().settings, counts));
    if (isCopied) toast("ok", t("settings.about.diagCopied"));
    else toast("error", t("settings.about.diagCopyFailed"));
  };

  return (
    <Stack>
      <dl className={styles.facts}>
        {pairs.map(([label, value]) => (
          <Fragment key={label}>
            <dt>{label}</dt>
            <dd className="selectable">
              <OneLine kind="name" title={value}>
                {value ?? "…"}
              </OneLine>
            </dd>
          </Fragment>
        ))}
      </dl>
      <ButtonRow>
        <ActionButton icon={<CopyIcon size={13} />} disabled={!info} action={copyDiagnostics}>
          {t("settings.about.copyDiagnostics")}
        </ActionButton>
        <Button isSmall icon={<ExternalLinkIcon size={13} />} onClick={() => void window.orvane.openLogs()}>
          {t("settings.about.openLogs")}
        </Button>
      </ButtonRow>
      <FinePrint>{t("settings.about.diagnosticsNote")}</FinePrint>
    </Stack>
  );
}
