import type { Panel, PanelHost } from "../../panels/panel.ts";
import { createTerminalPanel } from "../../panels/terminal/terminal-panel.tsx";

/** Every panel of a window. Top-bar buttons stand in this order. */
export const createPanels = (host: PanelHost): readonly Panel[] => [
  // One row for each panel.
  createTerminalPanel(host),
];
