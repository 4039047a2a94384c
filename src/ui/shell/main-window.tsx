/*
 * Builds a whole window around one workbench. The locale and the workbench are provided on the
 * outside, so that everything within can read them through hooks. The frame holds the sidebar and
 * the main column, while dialogs and palettes are its siblings and not part of its grid. Several
 * parts have an error boundary of their own, so that one failing to render does not take the
 * others with it.
 */
import { useEffect } from "react";
import { ErrorBoundary } from "../base/controls/error-boundary.tsx";
import { useAppearance } from "../base/state/appearance.ts";
import { LocaleProvider } from "../base/state/locale.tsx";
import { useStore } from "../base/state/store.ts";
import { WindowBanners } from "./banners/window-banners.tsx";
import { FullAccessDialog } from "./dialogs/full-access-dialog.tsx";
import { SuggestedInstructions } from "./dialogs/suggested-instructions.tsx";
import { WorkbenchDialogs } from "./dialogs/workbench-dialogs.tsx";
import { Frame } from "./frame/frame.tsx";
import { rescueLostFocus } from "./frame/rescue-focus.ts";
import { ToastBox } from "./frame/toast.tsx";
import { CommandPalette } from "./palette/command-palette.tsx";
import { QuickOpen } from "./palette/quick-open.tsx";
import { PanelSlot } from "./panels/panel-slot.tsx";
import { Sidebar } from "./sidebar/sidebar.tsx";
import { WindowTabs } from "./tab-bar/window-tabs.tsx";
import { TopBar } from "./top-bar/top-bar.tsx";
import { CurrentWorkbench } from "./workbench/use-workbench.ts";
import type { Workbench } from "./workbench/workbench.ts";
import { SessionView } from "./workspace/session-view.tsx";

/** The main window, and every window that was opened for one task. */
export function MainWindow({ workbench }: { readonly workbench: Workbench }) {
  // Reads the store from the prop, because the context that the other components use is only
  // provided in the tree returned below.
  const settings = useStore(workbench.store, (state) => state.settings);
  useAppearance(settings);
  // Given to React as the effect itself: the function it returns, which stops the listening,
  // becomes the cleanup when the window's tree unmounts.
  useEffect(rescueLostFocus, []);

  // Until there are settings, `localeChoice` is left out altogether, not passed as undefined.
  return (
    <LocaleProvider {...(settings && { localeChoice: settings.locale })}>
      <CurrentWorkbench value={workbench}>
        <Frame
          sidebar={(hideButton) => (
            <ErrorBoundary>
              <Sidebar hideButton={hideButton} />
            </ErrorBoundary>
          )}
        >
          <ErrorBoundary>
            <TopBar />
          </ErrorBoundary>
          <WindowTabs />
          <ErrorBoundary>
            <WindowBanners />
          </ErrorBoundary>
          <SessionView />
          <PanelSlot name="workspace" />
          <PanelSlot name="bottom" />
          <ToastBox />
        </Frame>
        <PanelSlot name="overlay" />
        <FullAccessDialog />
        <ErrorBoundary>
          <WorkbenchDialogs />
        </ErrorBoundary>
        <SuggestedInstructions />
        <CommandPalette />
        <QuickOpen />
      </CurrentWorkbench>
    </LocaleProvider>
  );
}
