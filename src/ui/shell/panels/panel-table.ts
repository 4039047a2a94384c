import { createBrowserPanel } from "../../panels/browser/browser-panel.tsx";
import { createEditorPanel } from "../../panels/editor/editor-panel.tsx";
import type { OpenFiles } from "../../panels/editor/open-files.ts";
import { createFilesPanel } from "../../panels/files/files-panel.tsx";
import { createGitPanel } from "../../panels/git/git-panel.tsx";
import type { Panel, PanelHost } from "../../panels/panel.ts";
import { createReviewPanel } from "../../panels/review/review-panel.tsx";
import { createSearchPanel } from "../../panels/search/search-panel.tsx";
import { createStatisticsPanel } from "../../panels/statistics/statistics-panel.tsx";
import { createTerminalPanel } from "../../panels/terminal/terminal-panel.tsx";
import { createUsagePanel } from "../../panels/usage/usage-panel.tsx";

/** Every panel of a window. Top-bar buttons and side views stand in this order. */
export const createPanels = (host: PanelHost, openFiles: OpenFiles): readonly Panel[] => [
  createEditorPanel(host, openFiles),
  createFilesPanel(host),
  createSearchPanel(host),
  createReviewPanel(host),
  createGitPanel(host),
  createUsagePanel(host),
  createStatisticsPanel(host),
  createBrowserPanel(host),
  // One row for each panel.
  createTerminalPanel(host),
];
