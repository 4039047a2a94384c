/*
 * Shows the pull request part of the Git tab: a refresh button, the card of the current pull
 * request and the form for a new one. Without a remote a note takes the place of the card and
 * form, and when pull requests are reported as unavailable, a message does, with a command to copy
 * if there is one. The form's text lives in the pull requests' store and not in the components, so
 * it outlasts a remount. Clearing `form` there is what closes it, after a cancel, a reset or a
 * successful creation.
 */
import { useEffect, useState } from "react";
import { Button, IconButton } from "../../base/controls/button.tsx";
import { CheckIcon, CopyIcon } from "../../base/controls/icons.tsx";
import { useReturnFocus } from "../../base/controls/return-focus.ts";
import { TextArea } from "../../base/controls/text-area.tsx";
import { TextField } from "../../base/controls/text-field.tsx";
import { copyToClipboard } from "../../base/copy-to-clipboard.ts";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useStore } from "../../base/state/store.ts";
import details from "../details/details.module.css";
import { ActionButton, RefreshButton } from "../details/folder-tab.tsx";
import type { PanelHost } from "../panel.ts";
import { PullRequestCard } from "./pull-request-card.tsx";
import { prDraftFromThread } from "./pull-request-draft.ts";
import type { PullRequestForm } from "./pull-requests.ts";
import type { Repository, RepositoryProps } from "./repository.ts";

const copiedMs = 2_000;

type SectionProps = RepositoryProps & { readonly host: PanelHost };

export function PullRequestSection(props: SectionProps) {
  const { t } = useLocale();
  const { pullRequests, activity } = props.repository;
  // Two flags from two stores: this one drives the button's label and loading state, while a
  // running action of the tab is what disables it.
  const isRefreshing = useStore(pullRequests.store, (state) => state.isRefreshing);
  const isBusy = useStore(activity.store, (state) => state.busy !== undefined);
  const hasRemote = props.status.remotes.length > 0;
  return (
    <section className={details.section} aria-label={t("panel.git.prSectionTitle")}>
      <div className={details.row}>
        <h2 className={details.heading}>{t("panel.git.prSectionTitle")}</h2>
        {hasRemote && (
          <RefreshButton
            label={t(isRefreshing ? "panel.git.refreshingPrAria" : "panel.git.refreshPrTitle")}
            isLoading={isRefreshing}
            disabled={isBusy}
            onRefresh={() => pullRequests.refresh()}
          />
        )}
      </div>
      {hasRemote ? <Content {...props} /> : <p className={details.note}>{t("panel.git.prNeedsRemote")}</p>}
    </section>
  );
}

function Content({ host, repository, status }: SectionProps) {
  const { t } = useLocale();
  const { pullRequests } = repository;
  const { availability, loaded, form } = useStore(pullRequests.store, (state) => state);
  const stored = useStore(host.state, ({ thread }) => thread?.summary.pr);
  const isBusy = useStore(repository.activity.store, (state) => state.busy !== undefined);
  // Compared with false because availability is undefined until the first read has answered. Until
  // then the card and the form's button are shown as usual.
  if (availability?.available === false) {
    return (
      <div className={details.card}>
        <p className={details.prose}>{availability.message}</p>
        {availability.commandHint && <CommandHint command={availability.commandHint} />}
      </div>
    );
  }
  // What was read or changed in this tab goes before what the task remembers. The remembered one
  // shows while the first read is pending, and also after a read that found none, since that
  // leaves `loaded` undefined.
  const pr = loaded ?? stored;
  // The thread is fetched at the click, so the draft has its latest answer although this component
  // follows only the thread's pull request. The base starts empty, which create() sends as
  // undefined.
  const openForm = () =>
    pullRequests.store.set({ form: { ...prDraftFromThread(host.state.get().thread, status), base: "" } });
  return (
    <>
      {/* The key keeps one pull request's comments from showing under another. */}
      {pr && <PullRequestCard key={`${pr.number} ${pr.url}`} host={host} repository={repository} pr={pr} />}
      {form ? (
        <Form repository={repository} form={form} />
      ) : (
        <div className={details.buttons}>
          <Button isSmall disabled={isBusy || !status.branch || !status.lastCommit} onClick={openForm}>
            {t(pr ? "panel.git.createNewPr" : "panel.git.createPrEllipsis")}
          </Button>
        </div>
      )}
    </>
  );
}

function CommandHint({ command }: { readonly command: string }) {
  const { t } = useLocale();
  const [isCopied, setIsCopied] = useState(false);
  // Turns the check mark back into the copy icon after two seconds, and the cleanup stops the
  // timer on unmount. Copying again within that time sets the same value, so the effect doesn't
  // run anew and the first timer still decides.
  useEffect(() => {
    if (!isCopied) return;
    const timer = setTimeout(() => setIsCopied(false), copiedMs);
    return () => clearTimeout(timer);
  }, [isCopied]);
  return (
    <div className={details.row}>
      <code className={joinClasses(details.code, details.fill)}>{command}</code>
      <IconButton
        isSmall
        label={t("panel.git.copyCommand")}
        onClick={async () => setIsCopied(await copyToClipboard(command))}
      >
        {isCopied ? <CheckIcon size={13} /> : <CopyIcon size={13} />}
      </IconButton>
    </div>
  );
}

/**
 * The two create buttons come from one list and differ in `isDraft`. Their action names,
 * "pr-draft" and "pr-create", have to match those that create() passes to run(), so that each
 * button can be told apart while busy.
 */
function Form({ repository, form }: { readonly repository: Repository; readonly form: PullRequestForm }) {
  const { t } = useLocale();
  const { pullRequests, activity } = repository;
  // Cancel is disabled during an action, so the form can't be closed under a creation that may yet
  // fail and need its text for another try.
  const isBusy = useStore(activity.store, (state) => state.busy !== undefined);
  // The store holds the form as one object, so the changed field is merged into the fields as last
  // drawn. Passing the change alone would lose the others: editing the title has to keep the body
  // and the base.
  const edit = (change: Partial<PullRequestForm>) => pullRequests.store.set({ form: { ...form, ...change } });
  useReturnFocus();
  return (
    <>
      <TextField
        autoFocus
        aria-label={t("panel.git.prTitlePlaceholder")}
        placeholder={t("panel.git.prTitlePlaceholder")}
        value={form.title}
        onChange={({ target }) => edit({ title: target.value })}
      />
      <TextArea
        rows={5}
        aria-label={t("panel.git.prBodyAria")}
        placeholder={t("panel.git.prBodyPlaceholder")}
        value={form.body}
        onChange={({ target }) => edit({ body: target.value })}
      />
      <TextField
        spellCheck={false}
        aria-label={t("panel.git.prBaseAria")}
        placeholder={t("panel.git.prBasePlaceholder")}
        value={form.base}
        onChange={({ target }) => edit({ base: target.value })}
      />
      <div className={details.buttons}>
        {[false, true].map((isDraft) => (
          <ActionButton
            key={String(isDraft)}
            activity={activity}
            action={isDraft ? "pr-draft" : "pr-create"}
            look={isDraft ? "plain" : "primary"}
            disabled={form.title.trim() === ""}
            busyText={t("panel.git.openingPrEllipsis")}
            onClick={() => pullRequests.create(form, isDraft)}
          >
            {t(isDraft ? "panel.git.createDraftPr" : "panel.git.createPr")}
          </ActionButton>
        ))}
        <Button
          isSmall
          look="quiet"
          disabled={isBusy}
          onClick={() => pullRequests.store.set({ form: undefined })}
        >
          {t("panel.queue.cancel")}
        </Button>
      </div>
    </>
  );
}
