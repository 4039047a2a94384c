import { StrictMode } from "react";
import { createRoot } from "react-dom/client";
import { detectPlatform } from "../shared/system/platform.ts";
import { ErrorBoundary } from "./base/controls/error-boundary.tsx";
import "./base/theme.css";
import { forgetDraft, hasDraft, keepDraftsOverReloads } from "./conversation/composer/drafts.ts";
import { MainWindow } from "./shell/main-window.tsx";
import { createShownTasks } from "./shell/workbench/shown-tasks.ts";
import { createWorkbench } from "./shell/workbench/workbench.ts";

const root = document.getElementById("root");
if (!root) throw new Error("The page has no place for the interface.");
if (detectPlatform() === "darwin") document.documentElement.classList.add("platform-mac");

keepDraftsOverReloads();
const query = new URLSearchParams(location.search);
const workbench = createWorkbench(window.orvane, {
  shownTasks: createShownTasks(navigator.locks),
  drafts: { has: hasDraft, forget: forgetDraft },
});
workbench.open(query.get("thread"));
createRoot(root).render(
  <StrictMode>
    <ErrorBoundary>
      <MainWindow workbench={workbench} />
    </ErrorBoundary>
  </StrictMode>,
);
