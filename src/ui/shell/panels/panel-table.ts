import { createEditorPanel } from "../../panels/editor/editor-panel.tsx";
import type { OpenFiles } from "../../panels/editor/open-files.ts";
import { createFilesPanel } from "../../panels/files/files-panel.tsx";
import type { Panel, PanelHost } from "../../panels/panel.ts";
import { createSearchPanel } from "../../panels/search/search-panel.tsx";
import { createTerminalPanel } from "../../panels/terminal/terminal-panel.tsx";

/** Every panel of a window. Top-bar buttons and side views stand in this order. */
export const createPanels = (host: PanelHost, openFiles: OpenFiles): readonly Panel[] => [
  createEditorPanel(host, openFiles),
  createFilesPanel(host),
  createSearchPanel(host),
  // One row for each panel.
  createTerminalPanel(host),
];
