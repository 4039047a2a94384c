/*
 * Renders a local agent's job: a status line with a cancel button while its phase is "running",
 * and afterwards an error notice or nothing. The job comes in through props and the actions go out
 * through the page object, so local state covers just a pressed cancel, the typed code and a send
 * under way. The code form is mounted while the job asks for a code, and its text is gone once
 * that stops.
 */
import { type FormEvent, useState } from "react";
import type { LocalAgentJob } from "../../../shared/system/local-agents.ts";
import { Button } from "../../base/controls/button.tsx";
import { ExternalLinkIcon } from "../../base/controls/icons.tsx";
import { Notice } from "../../base/controls/notice.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { ButtonRow } from "../lists/list-page.tsx";
import type { AgentProps } from "./agent-dialogs.tsx";
import { describeJobEnd, describeRunningJob } from "./agent-texts.ts";
import type { AgentsPage } from "./agents-page.ts";
import styles from "./local-agents.module.css";

interface JobProps {
  readonly page: AgentsPage;
  readonly job: LocalAgentJob;
}

export function LocalAgentJobRow({ page, job }: JobProps) {
  const { t } = useLocale();
  if (job.phase === "running") return <RunningJob page={page} job={job} />;
  // The end of a job is drawn here only when its tone is "error"; for other tones the row renders
  // nothing.
  const { tone, text } = describeJobEnd(job);
  if (tone !== "error") return null;
  return (
    <Notice tone="error">
      {text}
      {job.detail && (
        <span className={styles.detail}>{t("settings.localAgents.jobDetail", { detail: job.detail })}</span>
      )}
    </Notice>
  );
}

function RunningJob({ page, job }: JobProps) {
  const { t } = useLocale();
  const [isCancelling, setIsCancelling] = useState(false);
  // Progress is compared with undefined further down because 0 is a real value that must still
  // draw an empty bar.
  const { agent, url, progress, needsCode } = job;
  const text = describeRunningJob(job);
  const cancel = () => {
    // Set before the request goes out, so that the disabled button can't start a second cancel. It
    // lasts until this component unmounts, for instance when the phase changes.
    setIsCancelling(true);
    void page.cancelJob(agent);
  };
  return (
    <>
      <div className={styles.line}>
        <Spinner />
        <span role="status" className={styles.words}>
          {text}
        </span>
        <ButtonRow>
          {url && (
            <Button isSmall icon={<ExternalLinkIcon size={13} />} onClick={() => page.openLink(url)}>
              {t("settings.localAgents.openSignInPage")}
            </Button>
          )}
          <Button isSmall isBusy={isCancelling} disabled={isCancelling} onClick={cancel}>
            {t(isCancelling ? "settings.localAgents.cancelling" : "wb.common.cancel")}
          </Button>
        </ButtonRow>
      </div>
      {progress !== undefined && (
        <progress aria-label={text} max={100} value={progress} className={styles.progress} />
      )}
      {needsCode && <CodeForm page={page} agent={agent} />}
    </>
  );
}

function CodeForm({ page, agent }: AgentProps) {
  const { t } = useLocale();
  const [code, setCode] = useState("");
  const [isSending, setIsSending] = useState(false);
  // Blank text can't be sent: "  " trims to "" and keeps the button disabled.
  const canSend = code.trim() !== "" && !isSending;
  const send = async (event: FormEvent) => {
    // Without this the browser would submit the form itself and load a page.
    event.preventDefault();
    if (!canSend) return;
    setIsSending(true);
    // The field is emptied only when sendCode reports success; otherwise the typed code stays
    // there to be corrected.
    if (await page.sendCode(agent, code.trim())) setCode("");
    setIsSending(false);
  };
  return (
    <form className={styles.line} onSubmit={send}>
      <TextField
        value={code}
        aria-label={t("settings.localAgents.codeLabel")}
        placeholder={t("settings.localAgents.codePlaceholder")}
        autoComplete="off"
        spellCheck={false}
        disabled={isSending}
        className={styles.field}
        onChange={(event) => setCode(event.currentTarget.value)}
      />
      <Button type="submit" look="primary" isBusy={isSending} disabled={!canSend}>
        {t(isSending ? "settings.localAgents.sendingCode" : "settings.localAgents.sendCode")}
      </Button>
    </form>
  );
}
