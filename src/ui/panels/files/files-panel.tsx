import { translate } from "../../../shared/texts/translate.ts";
import { FilesIcon } from "../../base/controls/icons.tsx";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import type { Panel, PanelHost } from "../panel.ts";

const FilesView = lazyView(async () => (await import("./file-tree.tsx")).FilesView);

export const createFilesPanel = (host: PanelHost): Panel => ({
  commands: {
    "file-explorer": {
      isAvailable: () => host.state.get().folder !== undefined,
      run: () => host.showSideView("files"),
    },
  },
  sideView: {
    id: "files",
    icon: <FilesIcon size={13} />,
    label: () => translate("wb.sidebar.tabFiles"),
    hint: () => translate("wb.sidebar.tabFilesTitle"),
    view: <FilesView host={host} />,
  },
});
