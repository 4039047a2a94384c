/*
 * Describes the Git tab as a panel whose view is imported lazily and stays mounted, with a label
 * that is translated when asked for.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import type { Panel, PanelHost } from "../panel.ts";

const GitView = lazyView(async () => (await import("./git-view.tsx")).GitView);

export const createGitPanel = (host: PanelHost): Panel => ({
  detailTab: {
    id: "git",
    label: () => translate("panel.right.tabGit"),
    view: <GitView host={host} />,
    staysMounted: true,
  },
});
