import { type KeyboardEvent, useLayoutEffect, useRef } from "react";
import { CountBadge } from "../base/controls/marks.tsx";
import { useLocale } from "../base/state/locale.tsx";
import type { SectionEntries } from "./find-entries.ts";
import { type SectionId, sectionIcons } from "./sections.ts";
import styles from "./settings-dialog.module.css";

export interface SectionListProps {
  readonly sections: readonly SectionEntries[];
  readonly current: SectionId | undefined;
  /** Each section then shows its number of matches. */
  readonly isSearching: boolean;
  onOpen(section: SectionId): void;
}

export function SectionList({ sections, current, isSearching, onOpen }: SectionListProps) {
  const { t } = useLocale();
  const list = useRef<HTMLDivElement>(null);
  // The dialog may open on a section that is further down than the list is high.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the selected tab follows the section
  useLayoutEffect(() => {
    list.current?.querySelector('[aria-selected="true"]')?.scrollIntoView({ block: "nearest" });
  }, [current]);
  return (
    <div
      ref={list}
      role="tablist"
      aria-orientation="vertical"
      aria-label={t("settings.navAria")}
      className={styles.sections}
      onKeyDown={moveThroughTabs}
    >
      {sections.map(({ section, entries }) => {
        const Icon = sectionIcons[section];
        return (
          <button
            key={section}
            type="button"
            role="tab"
            className={isSearching && entries.length === 0 ? styles.bare : undefined}
            aria-selected={!isSearching && section === current}
            tabIndex={section === current ? 0 : -1}
            onClick={() => onOpen(section)}
            // While searching, a section opens only when it is chosen, since that ends the search.
            onFocus={() => !isSearching && section !== current && onOpen(section)}
          >
            <Icon size={15} />
            <span>{t(`settings.sections.${section}`)}</span>
            {isSearching && <CountBadge count={entries.length} />}
          </button>
        );
      })}
    </div>
  );
}

function moveThroughTabs(event: KeyboardEvent<HTMLElement>): void {
  const tabs = [...event.currentTarget.querySelectorAll<HTMLElement>('[role="tab"]')];
  const index = tabs.indexOf(document.activeElement as HTMLElement);
  const target = { ArrowDown: index + 1, ArrowUp: index - 1, Home: 0, End: tabs.length - 1 }[event.key];
  if (target === undefined) return;
  event.preventDefault();
  tabs[(target + tabs.length) % tabs.length]?.focus();
}
