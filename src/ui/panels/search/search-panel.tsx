import { Emitter } from "../../../shared/emitter.ts";
import { translate } from "../../../shared/texts/translate.ts";
import { SearchIcon } from "../../base/controls/icons.tsx";
import type { Panel, PanelHost } from "../panel.ts";
import { ProjectSearch } from "./project-search.tsx";

/** Its view is not loaded lazily: what is typed right after the shortcut must reach the field. */
export function createSearchPanel(host: PanelHost): Panel {
  const focusRequests = new Emitter();
  return {
    commands: {
      "project-search": {
        isAvailable: () => host.state.get().folder !== undefined,
        run() {
          host.showSideView("search");
          focusRequests.emit();
        },
      },
    },
    sideView: {
      id: "search",
      icon: <SearchIcon size={13} />,
      label: () => translate("wb.sidebar.tabSearch"),
      hint: () => translate("wb.sidebar.tabSearchTitle"),
      view: <ProjectSearch host={host} onFocusRequest={focusRequests.subscribe} />,
    },
  };
}
