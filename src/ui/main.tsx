/*
 * Starts the interface: it prepares the page, then renders one of two views into the root element,
 * inside a shared error boundary. The query string decides which. `quick=1` loads the quick chat,
 * and anything else builds a workbench and the main window around it.
 */
import { type ReactNode, StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { detectPlatform } from "../shared/system/platform.ts";
import { ErrorBoundary } from "./base/controls/error-boundary.tsx";
import "./base/theme.css";
import { undoTypingTogether } from "./base/undo-typing.ts";
import { forgetDraft, hasDraft, keepDraftsOverReloads } from "./conversation/composer/drafts.ts";
import { MainWindow } from "./shell/main-window.tsx";
import { createShownTasks } from "./shell/workbench/shown-tasks.ts";
import { createWorkbench } from "./shell/workbench/workbench.ts";

const root = document.getElementById("root");
if (!root) throw new Error("The page has no place for the interface.");
if (detectPlatform() === "darwin") document.documentElement.classList.add("platform-mac");
undoTypingTogether();

const render = (view: ReactNode) =>
  createRoot(root).render(
    <StrictMode>
      <ErrorBoundary>{view}</ErrorBoundary>
    </StrictMode>,
  );

function openMainWindow(threadId: string | null): ReactNode {
  keepDraftsOverReloads();
  const workbench = createWorkbench(window.orvane, {
    shownTasks: createShownTasks(navigator.locks),
    drafts: { has: hasDraft, forget: forgetDraft },
  });
  // The `thread` parameter reaches this as a string, or as null when the address has none.
  workbench.open(threadId);
  return <MainWindow workbench={workbench} />;
}

const query = new URLSearchParams(location.search);
if (query.get("quick") === "1") {
  // Imported on demand, so that a main window does not load this module from here.
  void import("./shell/quick-chat/quick-chat-root.tsx").then(({ openQuickChat }) => render(openQuickChat()));
} else {
  render(openMainWindow(query.get("thread")));
}
