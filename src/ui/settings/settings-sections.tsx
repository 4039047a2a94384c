/*
 * Draws the settings dialog and decides which rows it shows. The pages and the current state are
 * gathered into sections, the query narrows those, and the outcome feeds both the list at the side
 * and the main pane, which shows one section or, during a search, the results as they are handed
 * out in steps. Rows take their data and actions from a context built here rather than from props.
 * Since a field saves when it loses the focus, closing the dialog or unloading the window first
 * takes the focus from the active field.
 */
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from "react";
import { flushSync } from "react-dom";
import type { Account } from "../../shared/account/account.ts";
import { IconButton } from "../base/controls/button.tsx";
import { CloseIcon, SearchIcon } from "../base/controls/icons.tsx";
import { ModalFrame } from "../base/controls/modal.tsx";
import { useLocale } from "../base/state/locale.tsx";
import { useStore } from "../base/state/store.ts";
import { UnsavedConnection } from "./connection/unsaved-connection.tsx";
import type { ConnectionForm } from "./connection-form.ts";
import { findEntries, gatherEntries, isSearch, type SectionEntries } from "./find-entries.ts";
import { settingsPages } from "./pages.ts";
import type { PreferenceEdits } from "./preference-edits.ts";
import { ResetPreferences } from "./reset-preferences.tsx";
import { SectionList } from "./section-list.tsx";
import { type SectionId, sectionIcons } from "./sections.ts";
import { SettingsContext, type SettingsContextValue } from "./settings-context.ts";
import styles from "./settings-dialog.module.css";
import type { SettingsDialogProps } from "./settings-dialog.tsx";
import type { SettingsEntry } from "./settings-page.ts";
import { useQuery } from "./use-query.ts";
import { useRowsInSteps } from "./use-rows-in-steps.ts";

export interface SettingsSectionsProps extends SettingsDialogProps {
  readonly titleId: string;
  readonly edits: PreferenceEdits;
  readonly connection: ConnectionForm;
}

/** The list of sections, the search over all of them, and the rows of one section or those found. */
export function SettingsSections(props: SettingsSectionsProps) {
  const { titleId, host, edits, connection } = props;
  const { t, locale } = useLocale();
  const settings = useStore(edits.store, (state) => state.settings);
  const isAdvancedOpen = useStore(connection.store, (state) => state.isAdvancedOpen);
  const { models } = props;
  const { account } = props.account;
  const isAdmin = useIsAdmin(account);
  const { value: facilities } = useQuery(window.orvane.systemFacilities);
  const [query, setQuery] = useState("");
  const [requested, setRequested] = useRequestedSection(props.section);
  const isSearching = isSearch(query);

  // Typing changes neither the rows nor their context, so that it renders no row which is there already.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the texts of the rows follow the language
  const sections = useMemo(
    () => gatherEntries(settingsPages, { settings, models, account, isAdmin, isAdvancedOpen, facilities }),
    [settings, models, account, isAdmin, isAdvancedOpen, facilities, locale],
  );
  // The query is cleared as well, because while a search is on the pane shows results and would
  // ignore the requested section. The callback keeps its identity, so the row context does not
  // change on its account.
  const openSection = useCallback(
    (section: SectionId) => {
      setQuery("");
      setRequested(section);
    },
    [setRequested],
  );
  // Lets titleOf keep one identity and still read the newest titles. If it depended on the
  // sections directly, each new gathering would change the context and render its readers again.
  const latestSections = useRef(sections);
  // Without a dependency list this runs after each commit, so the ref follows what is on screen.
  useLayoutEffect(() => {
    latestSections.current = sections;
  });
  const titleOf = useCallback((entryId: string) => {
    const entries = latestSections.current.flatMap((each) => each.entries);
    return entries.find(({ id }) => id === entryId)?.title;
  }, []);
  const context = useRowContext(props, openSection, titleOf);

  const found = findEntries(sections, query);
  // The requested section may be missing, either because the search left it out or because no such
  // section was gathered. The first one found then stands in, and with nothing found this is
  // undefined, which leads to the message about no matches.
  const current = found.find(({ section }) => section === requested) ?? found[0];
  const content = useRef<HTMLDivElement>(null);
  // Outside a search the hook is still called, as hooks must be, but with an empty list; its
  // result is then ignored.
  const results = useRowsInSteps(isSearching ? found : [], content);
  const shown = isSearching ? results : current ? [current] : [];

  // biome-ignore lint/correctness/useExhaustiveDependencies: other rows are read from their beginning
  useLayoutEffect(() => void content.current?.scrollTo(0, 0), [query.trim(), current?.section]);

  // A window that unloads gives the field no blur of its own to rely on, so an edit in progress is
  // pushed out here.
  useEffect(() => {
    window.addEventListener("beforeunload", saveField);
    return () => window.removeEventListener("beforeunload", saveField);
  }, []);

  const close = () => {
    // While a recorder button carries this attribute, a request to close is ignored. Otherwise
    // leaveField decides, and it must run before host.close so that the last edit is handed over
    // while the field still exists.
    const isRecordingKeys = document.querySelector('[data-shortcut-recording="true"]') !== null;
    if (!isRecordingKeys && leaveField()) host.close();
  };

  return (
    <SettingsContext value={context}>
      <ModalFrame titleId={titleId} className={styles.dialog} onCancel={close}>
        <div className={styles.side}>
          <h2 id={titleId}>{t("settings.title")}</h2>
          <SearchField query={query} onChange={setQuery} />
          <SectionList
            sections={found}
            current={current?.section}
            isSearching={isSearching}
            onOpen={openSection}
          />
          <ResetPreferences />
        </div>
        <div className={styles.main}>
          <header className={styles.header}>
            {!isSearching && current && <h3>{t(`settings.sections.${current.section}`)}</h3>}
            <IconButton label={t("settings.closeAria")} hint={t("settings.closeTitle")} onClick={close}>
              <CloseIcon />
            </IconButton>
          </header>
          <div ref={content} className={styles.content}>
            {shown.length === 0 && (
              <p role="status" className={styles.empty}>
                {t("settings.search.noMatches", { query })}
              </p>
            )}
            {shown.map((group) => (
              <SectionRows key={group.section} {...group} hasHeading={isSearching} />
            ))}
            <UnsavedConnection sections={isSearching ? found : shown} />
          </div>
        </div>
      </ModalFrame>
    </SettingsContext>
  );
}

function useRowContext(
  { host, edits, connection, models, account }: SettingsSectionsProps,
  openSection: SettingsContextValue["openSection"],
  titleOf: SettingsContextValue["titleOf"],
): SettingsContextValue {
  // The value changes only when one of the listed dependencies does. Typing in the search changes
  // none of them, so the rows are not rendered again through the context.
  return useMemo(
    () => ({
      ...edits,
      connection,
      models,
      account,
      refreshAccount: host.refreshAccount,
      resetLayout: host.resetLayout,
      openThread: host.openThread,
      openFile: host.openFile,
      toast: host.toast,
      openSection,
      titleOf,
      take: host.settingsChanged,
      // Fetches the settings afresh and passes them on the same way as take does.
      reload: async () => host.settingsChanged(await window.orvane.getSettings()),
      connectionChanged(changed) {
        connection.reset(changed);
        host.connectionChanged(changed);
      },
    }),
    [host, edits, connection, models, account, openSection, titleOf],
  );
}

/**
 * Keeps its last value while no account can be read: an administrator who has switched to a server that is
 * down needs the profiles to switch back.
 */
function useIsAdmin(account: Account | undefined): boolean {
  const [isAdmin, setIsAdmin] = useState(false);
  // Setting state during rendering makes React repeat the render at once, and the comparison ends
  // the loop. An account with isAdmin true, then undefined, then false gives true, true, false.
  // Before any account is read the answer is false.
  if (account && account.isAdmin !== isAdmin) setIsAdmin(account.isAdmin);
  return isAdmin;
}

/** The section that the person chose last, or that the window has requested since. */
function useRequestedSection(asked: string) {
  const [requested, setRequested] = useState(asked);
  const [lastAsked, setLastAsked] = useState(asked);
  // Only a change of the prop counts. If the window asked for A and the person then chose B,
  // further renders with A keep B; a request for C moves to C. Asking for A twice in a row does
  // not return to A.
  if (asked !== lastAsked) {
    setLastAsked(asked);
    setRequested(asked);
  }
  return [requested, setRequested] as const;
}

/** Fields save on blur. The focus returns, because the window may stay open after all. */
function saveField(): void {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement)) return;
  field.blur();
  field.focus();
}

/**
 * Fields save on blur. Returns false when that has just failed validation: the person sees why, and can leave
 * anyway with a second try.
 */
function leaveField(): boolean {
  const field = document.activeElement;
  if (!(field instanceof HTMLElement)) return true;
  // Read before the blur, to tell a new failure from one the person has already seen. On the first
  // try this is false and the field turns invalid, so the result is false and the focus goes back.
  // On the second try it is true, so the result is true even though the field is still invalid.
  const wasWrong = field.ariaInvalid === "true";
  // Without flushSync, React could render the validation result later, and the next line would
  // read the old attribute.
  flushSync(() => field.blur());
  const isWrong = field.ariaInvalid === "true" && !wasWrong;
  if (isWrong) field.focus();
  return !isWrong;
}

function SearchField({ query, onChange }: { readonly query: string; onChange(query: string): void }) {
  const { t } = useLocale();
  const field = useRef<HTMLInputElement>(null);
  const clear = () => {
    onChange("");
    field.current?.focus();
  };
  return (
    <div className={styles.search}>
      <SearchIcon size={14} />
      <input
        ref={field}
        data-autofocus=""
        value={query}
        spellCheck={false}
        aria-label={t("settings.search.aria")}
        placeholder={t("settings.search.placeholder")}
        onChange={(event) => onChange(event.currentTarget.value)}
        onKeyDown={(event) => {
          // Escape is used up only while there is text to clear. On an empty field the key press
          // goes on untouched.
          if (event.key !== "Escape" || query === "") return;
          event.preventDefault();
          clear();
        }}
      />
      {query && (
        <IconButton isSmall label={t("settings.search.clearAria")} onClick={clear}>
          <CloseIcon size={13} />
        </IconButton>
      )}
    </div>
  );
}

/**
 * The heading is needed only among search results, where several sections follow each other; a
 * single section has its title in the dialog header. The label for assistive technology is set in
 * both cases.
 */
function SectionRows({ section, entries, hasHeading }: SectionEntries & { readonly hasHeading: boolean }) {
  const { t } = useLocale();
  const Icon = sectionIcons[section];
  const label = t(`settings.sections.${section}`);
  return (
    <section aria-label={label} className={styles.rows}>
      {hasHeading && (
        <h3>
          <Icon size={15} />
          {label}
        </h3>
      )}
      {entries.map((entry) => (
        <Entry key={entry.id} {...entry} />
      ))}
    </section>
  );
}

/**
 * A self-titled entry shows its node alone, so its description is not drawn here either.
 */
function Entry({ title, description, isSelfTitled, node }: SettingsEntry) {
  return (
    <div className={styles.entry}>
      {!isSelfTitled && (
        <div className={styles.words}>
          <h4>{title}</h4>
          {description && <p>{description}</p>}
        </div>
      )}
      {node}
    </div>
  );
}
