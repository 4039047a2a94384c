/*
 * Offers the usage view as a detail tab, with the view's module behind a dynamic import.
 */
import { translate } from "../../../shared/texts/translate.ts";
import { lazyView } from "../../base/controls/lazy-view.tsx";
import type { Panel, PanelHost } from "../panel.ts";

const UsageView = lazyView(async () => (await import("./usage-view.tsx")).UsageView);

export const createUsagePanel = (host: PanelHost): Panel => ({
  detailTab: {
    id: "usage",
    // A function, so the text is translated at each call, not once at creation.
    label: () => translate("panel.right.tabUsage"),
    view: <UsageView host={host} />,
  },
});
