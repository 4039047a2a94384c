/*
 * Describes the files side view and the command that opens it. The two share a small store: the
 * command raises a flag in it, and the view lowers the flag after moving the focus.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { FilesIcon } from "../../base/controls/icons.tsx";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import { createStore } from "../../base/state/store.ts";
import type { Panel, PanelHost } from "../panel.ts";

const FilesView = lazyView(async () => (await import("./file-tree.tsx")).FilesView);

export function createFilesPanel(host: PanelHost): Panel {
  const focus = createStore({ isRequested: false });
  return {
    commands: {
      "file-explorer": {
        isAvailable: () => host.state.get().folder !== undefined,
        run() {
          host.showSideView("files");
          // The view's code is imported on demand and may not be mounted yet, so the request is
          // kept as state that it can read later.
          focus.set({ isRequested: true });
        },
      },
    },
    sideView: {
      id: "files",
      icon: <FilesIcon size={13} />,
      label: () => translate("wb.sidebar.tabFiles"),
      hint: () => translate("wb.sidebar.tabFilesTitle"),
      view: <FilesView host={host} focus={focus} />,
    },
  };
}
