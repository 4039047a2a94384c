import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { SidebarIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { useWithShortcut } from "../../base/state/use-with-shortcut.ts";
import { shownDetailTab } from "../panels/detail-tabs.ts";
import { RightPanel } from "../panels/right-panel.tsx";
import { hideSidebarId, showSidebarId, widthLimits } from "../workbench/layout.ts";
import type { WorkbenchState } from "../workbench/state.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./frame.module.css";
import { PanelResizer, SidebarResizer } from "./resizers.tsx";

/** The conversation keeps at least this much beside the browser. */
const columnBesideBrowser = 420;
const narrowestBrowser = 320;

/**
 * What the main column keeps in a small or zoomed window: the panel and then the sidebar give way to it, as far
 * as their own limits allow.
 */
const narrowestColumn = 300;

export interface FrameProps {
  /** Gets the button that hides it. */
  readonly sidebar: (hideButton: ReactNode) => ReactNode;
  readonly children: ReactNode;
}

/** Sidebar, main column and, while it is open, the panel: one grid over the whole window. */
export function Frame({ sidebar, children }: FrameProps) {
  const { detailTabs } = useWorkbench();
  const widths = useWorkbenchState((state) => state.widths);
  const sidebarShown = useWorkbenchState((state) => state.sidebarShown);
  const panel = useWorkbenchState((state) => shownDetailTab(detailTabs, state));
  const isFullScreen = useWorkbenchState((state) => state.isFullScreen);
  const shell = useFocusAcrossSidebar(sidebarShown);

  const narrowestPanel = panel?.isWide ? narrowestBrowser : widthLimits.panel.min;
  const kept = narrowestColumn + (panel ? narrowestPanel : 0);
  const shownSidebar = `max(${widthLimits.sidebar.min}px, min(${widths.sidebar}px, 100vw - ${kept}px))`;
  const sidebarWidth = sidebarShown ? shownSidebar : "0px";
  const wanted = panel?.isWide ? widths.browser : widths.panel;
  const room = `100vw - ${sidebarWidth} - ${panel?.isWide ? columnBesideBrowser : narrowestColumn}px`;
  const panelWidth = `max(${narrowestPanel}px, min(${wanted}px, ${room}))`;

  return (
    <div
      className={joinClasses(
        styles.frame,
        !sidebarShown && styles.sidebarHidden,
        isFullScreen && styles.fullScreen,
      )}
      style={
        {
          gridTemplateColumns: `${sidebarWidth} minmax(0, 1fr)${panel ? ` ${panelWidth}` : ""}`,
          "--sidebar-width": shownSidebar,
        } as CSSProperties
      }
    >
      {sidebarShown && <SidebarResizer width={shownSidebar} />}
      {panel && <PanelResizer column={panel.isWide ? "browser" : "panel"} width={panelWidth} />}
      <div ref={shell} className={styles.sidebarShell} inert={!sidebarShown} aria-hidden={!sidebarShown}>
        <div className={styles.sidebar}>{sidebar(<HideSidebarButton />)}</div>
      </div>
      <main className={styles.column}>{children}</main>
      {panel && <RightPanel selected={panel} />}
    </div>
  );
}

function HideSidebarButton() {
  const { t } = useLocale();
  const { layout } = useWorkbench();
  const hint = useWithShortcut(t("wb.app.hideSidebar"), "toggle-sidebar");
  return (
    <IconButton
      id={hideSidebarId}
      label={t("wb.app.hideSidebar")}
      hint={hint}
      aria-expanded
      onClick={() => layout.setSidebarShown(false)}
    >
      <SidebarIcon className="mirrored" />
    </IconButton>
  );
}

/** The focus never stays on a control that has just disappeared: it goes to the one that brings it back. */
function useFocusAcrossSidebar(sidebarShown: boolean) {
  const { store } = useWorkbench();
  const shell = useRef<HTMLDivElement>(null);
  const target = useRef<string>(undefined);

  useEffect(() => {
    let wasShown = store.get().sidebarShown;
    // Before React hides the sidebar, and with it the focus.
    return store.subscribe(() => {
      const { sidebarShown }: WorkbenchState = store.get();
      if (sidebarShown === wasShown) return;
      wasShown = sidebarShown;
      const focused = document.activeElement;
      if (!sidebarShown && shell.current?.contains(focused)) target.current = showSidebarId;
      if (sidebarShown && focused?.id === showSidebarId) target.current = hideSidebarId;
    });
  }, [store]);

  // biome-ignore lint/correctness/useExhaustiveDependencies: it runs once the change is on the page
  useLayoutEffect(() => {
    if (target.current) document.getElementById(target.current)?.focus();
    target.current = undefined;
  }, [sidebarShown]);
  return shell;
}
