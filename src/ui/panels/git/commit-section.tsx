/*
 * Draws the staged files of the shown repository and the form that commits them. The file list and
 * the counts come from the status that is passed in, while the running action, the shown folder
 * and the message text are read from the repository's stores. The buttons don't change anything
 * themselves: they call the repository, and its stores then bring the result back into these
 * components.
 */
import { useMemo } from "react";
import type { FileChange } from "../../../shared/projects/changes.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { CloseIcon, CommitIcon, SparkIcon } from "../../base/controls/icons.tsx";
import { LongList } from "../../base/controls/long-list.tsx";
import { Spinner } from "../../base/controls/spinner.tsx";
import { TextArea } from "../../base/controls/text-area.tsx";
import { useLocale } from "../../base/state/locale.tsx";
import { usePreference } from "../../base/state/preferences.ts";
import { useStore } from "../../base/state/store.ts";
import { ChangedFile } from "../details/changed-file.tsx";
import details from "../details/details.module.css";
import { ActionButton } from "../details/folder-tab.tsx";
import styles from "./git.module.css";
import type { Repository, RepositoryProps } from "./repository.ts";

/**
 * In pixels. LongList is told this height for each row, so a change to the row's look that alters
 * its height needs a change here too.
 */
const stagedRowPx = 26;

export function CommitSection({ repository, status }: RepositoryProps) {
  const { t } = useLocale();
  const { lastCommit, staged, unstagedCount } = status;
  // The entries stay the same array until a new status brings another list of staged files. The
  // path is the key, so a row keeps its identity when files before it come or go.
  const entries = useMemo(
    () =>
      staged.map((file) => ({
        key: file.path,
        height: stagedRowPx,
        draw: () => <StagedFile repository={repository} file={file} />,
      })),
    [repository, staged],
  );
  return (
    <>
      {lastCommit && (
        <p className={details.note}>
          {t("panel.git.lastCommit")}: <code className={details.code}>{lastCommit}</code>
        </p>
      )}
      <section className={details.section}>
        <h2 className={details.heading}>{t("panel.git.stagedHeading", { count: staged.length })}</h2>
        {staged.length > 0 ? (
          <div className={styles.staged}>
            <LongList entries={entries} />
          </div>
        ) : (
          <p className={details.note}>{t("panel.git.noStagedFiles")}</p>
        )}
        {unstagedCount > 0 && (
          <p className={details.note}>{t("panel.git.unstagedWaiting", { count: unstagedCount })}</p>
        )}
        <CommitForm repository={repository} hasStaged={staged.length > 0} />
      </section>
    </>
  );
}

function StagedFile({ repository, file }: { readonly repository: Repository; readonly file: FileChange }) {
  const { t } = useLocale();
  // Any running action disables the button, but only `unstage:` with this row's own path shows the
  // spinner. While busy is "unstage:a.txt", the row of a.txt spins and the row of b.txt is merely
  // disabled. The text has to match the action name in Repository.unstage.
  const busy = useStore(repository.activity.store, (state) => state.busy);
  const { path } = file;
  return (
    <div className={styles.stagedFile}>
      <ChangedFile file={file} />
      <IconButton
        isSmall
        label={t("panel.git.unstageFileAria", { path })}
        hint={t("panel.git.unstageTitle")}
        disabled={busy !== undefined}
        onClick={() => repository.unstage(path)}
      >
        {busy === `unstage:${path}` ? <Spinner size={11} /> : <CloseIcon size={12} />}
      </IconButton>
    </div>
  );
}

/**
 * Committing needs a staged file and a message that isn't blank. A suggestion needs only the
 * staged file, since it supplies the message. commit() takes no argument and reads the message
 * from the store, so the field has to write every edit there.
 */
function CommitForm({
  repository,
  hasStaged,
}: {
  readonly repository: Repository;
  readonly hasStaged: boolean;
}) {
  const { t } = useLocale();
  const { activity, store } = repository;
  const root = useStore(activity.store, ({ place }) => place?.root ?? "");
  // Looked up by the shown folder's root, so a change of folder swaps the text in the field too. A
  // folder without an entry gets an empty field.
  const message = useStore(store, ({ commitMessages }) => commitMessages.get(root) ?? "");
  const offersSuggestion = usePreference("commitMessageSuggestion");
  return (
    <>
      <TextArea
        rows={3}
        aria-label={t("panel.git.commitMessagePlaceholder")}
        placeholder={t("panel.git.commitMessagePlaceholder")}
        value={message}
        onChange={({ target }) => repository.writeMessage(root, target.value)}
      />
      <div className={details.buttons}>
        <ActionButton
          activity={activity}
          action="commit"
          look="primary"
          icon={<CommitIcon size={13} />}
          disabled={!hasStaged || message.trim() === ""}
          busyText={t("panel.git.committingEllipsis")}
          onClick={() => repository.commit()}
        >
          {t("panel.git.commitButton")}
        </ActionButton>
        {offersSuggestion && (
          <ActionButton
            activity={activity}
            action="suggest"
            look="quiet"
            icon={<SparkIcon size={13} />}
            disabled={!hasStaged}
            title={t(hasStaged ? "panel.git.suggestEnabledTitle" : "panel.git.suggestDisabledTitle")}
            busyText={t("panel.git.suggestingEllipsis")}
            onClick={() => repository.suggestMessage()}
          >
            {t("panel.git.suggestMessage")}
          </ActionButton>
        )}
      </div>
    </>
  );
}
