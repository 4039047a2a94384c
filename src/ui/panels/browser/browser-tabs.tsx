/*
 * Draws the strip of browser tabs with a close button for each and a button for a new one. It
 * holds no state: selecting and closing go straight to the bridge, and the strip changes when new
 * `tabs` and `activeId` come in as props.
 */
import type { Orvane } from "../../../bridge/orvane.ts";
import type { BrowserState } from "../../../shared/system/browser.ts";
import { IconButton } from "../../base/controls/button.tsx";
import { CloseIcon, GlobeIcon, PlusIcon } from "../../base/controls/icons.tsx";
import { keepInView } from "../../base/controls/keep-in-view.ts";
import { OneLine } from "../../base/controls/one-line.tsx";
import { scrollSideways } from "../../base/controls/scroll-sideways.ts";
import { Spinner } from "../../base/controls/spinner.tsx";
import { onTabListKeyDown } from "../../base/controls/tab-list-keys.ts";
import { useLocale } from "../../base/state/locale.tsx";
import styles from "./browser-view.module.css";

/**
 * Tab ids double as DOM ids and are joined with spaces for `aria-owns`: ids `a` and `b` give "a
 * b". They must therefore be unique in the document and contain no spaces.
 */
export interface BrowserTabsProps extends Pick<BrowserState, "tabs" | "activeId"> {
  readonly orvane: Orvane;
  /**
   * Left to the parent, which also handles a failure and moves the focus.
   */
  onNewTab(): void;
}

/**
 * The active tab and its close button have `tabIndex` 0 and the others -1, so the Tab key does not
 * stop at every tab. `keepInView` is the ref of the active tab only, so React calls it with the
 * new element when `activeId` moves.
 */
export function BrowserTabs({ tabs, activeId, orvane, onNewTab }: BrowserTabsProps) {
  const { t } = useLocale();
  return (
    <div className={styles.strip}>
      {/* A tab list may hold only tabs, so it owns them without their close buttons. */}
      {tabs.length > 0 && (
        <div
          role="tablist"
          aria-label={t("panel.browser.tabsAria")}
          aria-owns={tabs.map(({ id }) => id).join(" ")}
        />
      )}
      <div role="none" className={styles.tabs} onKeyDown={onTabListKeyDown} onWheel={scrollSideways}>
        {tabs.map(({ id, title, url, loading }) => (
          <div key={id} ref={id === activeId ? keepInView : undefined} className={styles.tab}>
            <button
              type="button"
              role="tab"
              id={id}
              aria-selected={id === activeId}
              tabIndex={id === activeId ? 0 : -1}
              title={url}
              onClick={() => orvane.browserSelectTab(id)}
            >
              {loading ? (
                <span role="img" aria-label={t("panel.browser.loadingAria")} className={styles.loading}>
                  <Spinner size={13} />
                </span>
              ) : (
                <GlobeIcon size={13} />
              )}
              <OneLine kind="name">{title || t("panel.browser.newTab")}</OneLine>
            </button>
            <IconButton
              isSmall
              label={title ? t("panel.browser.closeNamedTabAria", { title }) : t("panel.browser.closeTab")}
              hint={t("panel.browser.closeTab")}
              tabIndex={id === activeId ? 0 : -1}
              onClick={() => orvane.browserCloseTab(id)}
            >
              <CloseIcon size={12} />
            </IconButton>
          </div>
        ))}
      </div>
      <IconButton label={t("panel.browser.newTab")} onClick={onNewTab}>
        <PlusIcon />
      </IconButton>
    </div>
  );
}
