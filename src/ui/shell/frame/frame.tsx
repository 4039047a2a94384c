import { type CSSProperties, type ReactNode, useEffect, useLayoutEffect, useRef } from "react";
import { IconButton } from "../../base/controls/button.tsx";
import { SidebarIcon } from "../../base/controls/icons.tsx";
import { joinClasses } from "../../base/join-classes.ts";
import { useLocale } from "../../base/state/locale.tsx";
import { hideSidebarId, showSidebarId } from "../workbench/layout.ts";
import type { WorkbenchState } from "../workbench/state.ts";
import { useWorkbench, useWorkbenchState } from "../workbench/use-workbench.ts";
import styles from "./frame.module.css";
import { PanelResizer, SidebarResizer } from "./resizers.tsx";
import { useWithShortcut } from "../../base/state/use-with-shortcut.ts";

/** The conversation keeps at least this much beside the browser. */
const columnBesideBrowser = 420;
const narrowestBrowser = 320;

export interface FrameProps {
  /** Gets the button that hides it. */
  readonly sidebar: (hideButton: ReactNode) => ReactNode;
  readonly panel?: ReactNode;
  readonly children: ReactNode;
}

/** Sidebar, main column and, while it is open, the panel: one grid over the whole window. */
export function Frame({ sidebar, panel, children }: FrameProps) {
  const { layout } = useWorkbench();
  const widths = useWorkbenchState((state) => state.widths);
  const sidebarShown = useWorkbenchState((state) => state.sidebarShown);
  const panelTab = useWorkbenchState((state) => state.panelTab);
  const isFullScreen = useWorkbenchState((state) => state.isFullScreen);
  const shell = useFocusAcrossSidebar(sidebarShown);

  useEffect(() => {
    const onReset = () => layout.reset();
    window.addEventListener("orvane:reset-layout", onReset);
    return () => window.removeEventListener("orvane:reset-layout", onReset);
  }, [layout]);

  const sidebarWidth = sidebarShown ? widths.sidebar : 0;
  const room = `calc(100vw - ${sidebarWidth + columnBesideBrowser}px)`;
  const panelWidth =
    panelTab === "browser"
      ? `max(${narrowestBrowser}px, min(${widths.browser}px, ${room}))`
      : `${widths.panel}px`;

  return (
    <div
      className={joinClasses(
        styles.frame,
        !sidebarShown && styles.sidebarHidden,
        isFullScreen && styles.fullScreen,
      )}
      style={
        {
          gridTemplateColumns: `${sidebarWidth}px minmax(0, 1fr)${panel ? ` ${panelWidth}` : ""}`,
          "--sidebar-width": `${widths.sidebar}px`,
        } as CSSProperties
      }
    >
      {sidebarShown && <SidebarResizer />}
      {panel && <PanelResizer column={panelTab === "browser" ? "browser" : "panel"} width={panelWidth} />}
      <div ref={shell} className={styles.sidebarShell} inert={!sidebarShown} aria-hidden={!sidebarShown}>
        <div className={styles.sidebar}>{sidebar(<HideSidebarButton />)}</div>
      </div>
      <main className={styles.column}>{children}</main>
      {panel && <aside className={styles.panel}>{panel}</aside>}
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
